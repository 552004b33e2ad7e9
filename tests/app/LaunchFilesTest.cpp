#include "LaunchFiles.h"

#include "BfDocumentManager.h"
#include "BfDocumentReader.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class LaunchFilesTest : public testing::Test
{
protected:
    LaunchFilesTest() { setenv("XDG_CACHE_HOME", m_folder / "cache", 1); }
    ~LaunchFilesTest() override { gRequestedVersionByPath.clear(); }

    XpString WriteLaunchFile(const std::string& text) const { return m_folder.Write("open.lbx", text); }

    const ScratchFolder m_folder;
    const XpString m_picture = m_folder.Write("a?b.PNX", "raw");
    BfDocumentManager m_manager;
    LaunchFiles m_files;
};

} // namespace

TEST_F(LaunchFilesTest, NameAPictureAndItsVersion)
{
    m_folder.Write("notes.txt", "");
    const std::string picture(m_picture);
    struct Case
    {
        std::string text;
        bool isUsable;
        int version = -1;
    };
    const Case cases[] = {
        {"QMXLB:" + picture, true},
        {"QMXLB:" + picture + "?Command=1&Version=2\r\n", true, 2},
        {"QMXLB:" + picture + "?Version=0", true, 0},
        {"QMXLB:" + picture + "?Version=-1&Other", true},
        {"QMXLB:" + picture + "?Version=2x", true},
        {"QMXLB:" + picture + "?Version=99999999999", true},
        {picture, false},
        {"QMXLB:a?b.PNX", false},
        {"QMXLB:" + picture + ".gone.PNX", false},
        {"QMXLB:" + std::string(m_folder / "notes.txt"), false},
        {"QMXLB:" + std::string(9000, ' ') + picture, false},
        {"", false},
    };
    for (const Case& c : cases) {
        gRequestedVersionByPath.clear();
        const XpString launchFile = WriteLaunchFile(c.text);
        EXPECT_EQ(m_files.Resolve(launchFile), c.isUsable ? m_picture : launchFile) << c.text;
        const auto requested = gRequestedVersionByPath.find(m_picture);
        EXPECT_EQ(requested == gRequestedVersionByPath.end() ? -1 : requested->second, c.version) << c.text;
    }
    EXPECT_EQ(m_files.Resolve("/b.PNX"), "/b.PNX");

    const XpString pipe = m_folder / "pipe.lbx"; // nobody ever writes into it
    ASSERT_EQ(mkfifo(pipe, 0600), 0);
    EXPECT_EQ(m_files.Resolve(pipe), pipe);
}

TEST_F(LaunchFilesTest, TellTheOtherProgramOfEachSave)
{
    const XpString pipe = m_folder / "cache/luvara/tmp/quorRawApp_Pipe";
    m_files.ReportSaved(m_picture); // there is no pipe
    m_folder.Write("cache/luvara/tmp/quorRawApp_Pipe", "a file");
    (void)m_files.Resolve(WriteLaunchFile("QMXLB:" + std::string(m_picture)));
    m_files.ReportSaved(m_picture);
    EXPECT_EQ(ReadWholeFile(pipe), "a file");

    ASSERT_EQ(unlink(pipe), 0);
    ASSERT_EQ(mkfifo(pipe, 0600), 0);
    m_files.ReportSaved(m_picture); // nobody reads
    const int reader = open(pipe, O_RDONLY | O_NONBLOCK);
    m_files.ReportSaved("/another.PNX");
    m_files.ReportSaved(m_picture);
    std::string received(4096, '\0');
    received.resize(size_t(std::max<ssize_t>(read(reader, received.data(), received.size()), 0)));
    EXPECT_EQ(received, "QMXLB:" + std::string(m_picture) + "?Command=2&Version=-1");
    close(reader);
}
