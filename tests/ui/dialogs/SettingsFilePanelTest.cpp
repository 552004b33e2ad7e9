#include "RunSettingsFilePanel.h"

#include "BfStringsManager.h"
#include "OpenDialog.h"
#include "ScratchFolder.h"

#include <QLineEdit>
#include <gtest/gtest.h>

TEST(SettingsFilePanel, AsksBeforeItReplacesAFile)
{
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
    const ScratchFolder home;
    const QByteArray homeBefore = qgetenv("HOME");
    qputenv("HOME", home.GetPath().c_str());
    home.Write("Luvara/Settings/Portrait v1.2.xml", "");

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
    XpString path;
    EXPECT_TRUE(RunSettingsFilePanel(&path, true, "Portrait v1.2"));
    EXPECT_EQ(path, home / "Luvara/Settings/Portrait v1.3.xml");
    qputenv("HOME", homeBefore);
}
