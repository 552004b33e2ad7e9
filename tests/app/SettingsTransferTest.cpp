#include "SettingsTransfer.h"

#include "BfShell.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "XpPasteboard.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

class SettingsTransfer : public testing::Test
{
protected:
    SettingsTransfer()
    {
        XpGetPasteboard() = {[this](const XpString& type, XpMemoryFile& data) {
                                 m_type = type;
                                 m_content.assign(data.GetBuffer(), size_t(data.GetSize()));
                             },
                             [this](const XpString& type, XpMemoryFile& data) {
                                 return type == m_type &&
                                        data.Write(m_content.data(), int64_t(m_content.size())) == XpOK &&
                                        data.Seek(0) == XpOK;
                             }};
        BfSetMessageDialog([this](int, const XpString&) {
            EXPECT_TRUE(BfIsMainThread());
            return ++m_messages;
        });
        BfSetSlowWork([](const XpString&, const auto& work) { std::jthread{work}; });
    }
    ~SettingsTransfer() override
    {
        BfSetMessageDialog({});
        BfSetSlowWork({});
        XpGetPasteboard() = {[](const XpString&, XpMemoryFile&) {},
                             [](const XpString&, XpMemoryFile&) { return false; }};
    }

    XpString m_type;
    std::string m_content;
    int m_messages = 0;
};

} // namespace

TEST_F(SettingsTransfer, GoesOverTheClipboard)
{
    EXPECT_FALSE(GetCopiedSettings());
    EXPECT_EQ(m_messages, 0);

    BfDevelopmentParameters settings;
    settings.GetUserParameter()->Exposure = 120;
    ASSERT_EQ(CopySettings(settings), XpOK);
    const auto copied = GetCopiedSettings();
    ASSERT_TRUE(copied);
    EXPECT_EQ(copied->GetUserParameter()->Exposure, 120);

    const std::string whole = m_content;
    for (const std::string& damaged : {whole.substr(0, whole.size() / 2), std::string("text")}) {
        m_content = damaged;
        m_messages = 0;
        EXPECT_FALSE(GetCopiedSettings());
        EXPECT_EQ(m_messages, 1);
    }
}

TEST_F(SettingsTransfer, ReadsThoseOfARawFile)
{
    const ScratchFolder folder;
    const XpString path = folder / "ZOR02841.PNX";
    RawFile file{RawFileOptions()};
    file.MakeRewritable();
    ASSERT_TRUE(file.Save(path.c_str()));
    const auto settings = ReadStoredSettings(path);
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->GetName(), "ZOR02841");
    EXPECT_EQ(m_messages, 0);

    EXPECT_FALSE(ReadStoredSettings(folder.Write("damaged.PNX", "raw")));
    EXPECT_FALSE(ReadStoredSettings(folder / "missing.PNX"));
    EXPECT_FALSE(LoadSettingsFile(folder.Write("a.xml", "text")));
    EXPECT_EQ(m_messages, 3);
}
