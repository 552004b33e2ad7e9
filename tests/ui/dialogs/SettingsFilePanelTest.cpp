#include "RunSettingsFilePanel.h"

#include "BfStringsManager.h"
#include "OpenDialog.h"
#include "ScratchFolder.h"

#include <QLineEdit>
#include <gtest/gtest.h>

#include <unistd.h>

namespace {

class SettingsFilePanel : public testing::Test
{
protected:
    SettingsFilePanel()
    {
        EXPECT_EQ(m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
        qputenv("HOME", m_home.GetPath().c_str());
    }
    ~SettingsFilePanel() override { qputenv("HOME", m_homeBefore); }

    BfStringsManager m_strings;
    const ScratchFolder m_home;
    const QByteArray m_homeBefore = qgetenv("HOME");
    XpString m_path;
};

TEST_F(SettingsFilePanel, AsksBeforeItReplacesAFile)
{
    m_home.Write("Luvara/Settings/Portrait v1.2.xml", "");
    WhenOpen([](QDialog& panel) {
        WhenOpen([](QDialog& question) {
            WhenOpen([](QDialog& panelAgain) {
                panelAgain.findChild<QLineEdit*>()->setText("Portrait v1.3");
                panelAgain.accept();
            });
            Press(question, "Cancel");
        });
        panel.accept();
    });
    EXPECT_TRUE(RunSettingsFilePanel(&m_path, true, "Portrait v1.2"));
    EXPECT_EQ(m_path, m_home / "Luvara/Settings/Portrait v1.3.xml");
}

TEST_F(SettingsFilePanel, ReplacesNoOtherFileThroughALink)
{
    m_home.Write("Luvara/Settings/letter.txt", "");
    ASSERT_EQ(symlink("letter.txt", m_home / "Luvara/Settings/Portrait.xml"), 0);
    WhenOpen([](QDialog& panel) {
        WhenOpen([](QDialog& message) {
            EXPECT_EQ(GetButtonTexts(message), QStringList("OK")) << "a question, and no refusal";
            WhenOpen([](QDialog& panelAgain) { panelAgain.reject(); });
            message.reject();
        });
        panel.accept();
    });
    EXPECT_FALSE(RunSettingsFilePanel(&m_path, true, "Portrait"));
}

TEST_F(SettingsFilePanel, OpensAFileByTheNameUnderWhichItWasSaved)
{
    m_home.Write("Luvara/Settings/Warm light 2.0.xml", "");
    for (const char* const name : {"Warm light 2.0", "../Settings/Warm light 2.0"}) {
        WhenOpen([name](QDialog& panel) {
            panel.findChild<QLineEdit*>()->setText(name);
            panel.accept();
            if (panel.isVisible())
                panel.reject();
        });
        EXPECT_TRUE(RunSettingsFilePanel(&m_path, false, ""));
        EXPECT_EQ(m_path, m_home / "Luvara/Settings/Warm light 2.0.xml");
    }
}

} // namespace
