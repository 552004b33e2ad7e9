#include "SettingsDialogController.h"

#include "BfConfiguration.h"
#include "BfDocumentController.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "OpenDialog.h"
#include "ScratchFolder.h"
#include "XpFileQueries.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>
#include <QTest>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace {

class Preferences : public testing::Test
{
protected:
    Preferences() { EXPECT_EQ(m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK); }

    static void Choose(const QWidget& window, const QString& text)
    {
        for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
            if (button->text() == text)
                return button->click();
        ADD_FAILURE() << text.toStdString();
    }
    static QPushButton& Find(const QWidget& window, const QString& text)
    {
        for (QPushButton* button : window.findChildren<QPushButton*>())
            if (button->text() == text)
                return *button;
        std::abort();
    }

    BfStringsManager m_strings;
    BfConfiguration m_configuration;
    BfDocumentController m_controller;
};

// Fills in the window that opens when an application is added or edited.
void WriteApplication(const QString& name, const QString& type, const QString& button)
{
    WhenOpen([=](QDialog& dialog) {
        const auto fields = dialog.findChildren<QLineEdit*>();
        fields[0]->setText(name);
        fields[1]->setText("true");
        auto* types = dialog.findChildren<QComboBox*>()[0];
        types->setCurrentText(type);
        emit types->activated(types->currentIndex());
        Press(dialog, button);
    });
}

} // namespace

TEST_F(Preferences, StoreWhatWasChangedWhenConfirmed)
{
    m_configuration.SetMonitorProfilePath("/screen.icc");
    for (const bool isConfirmed : {false, true}) {
        SettingsDialogController dialog;
        Choose(dialog, "Adobe RGB");
        Choose(dialog, "Show only the finished picture");
        Choose(dialog, "Free its memory");
        if (isConfirmed)
            Choose(dialog, "OK");
        else
            dialog.reject();
        EXPECT_EQ(m_configuration.GetWorkingColorSpace(), isConfirmed ? 2 : 0);
        EXPECT_EQ(m_configuration.GetUsePreDevelopment(), !isConfirmed);
        EXPECT_EQ(m_configuration.GetUseMemoryCache(), !isConfirmed);
    }
    EXPECT_EQ(m_configuration.GetMonitorProfilePath(), "/screen.icc");
    m_configuration.SetUseMemoryCache(true);
}

TEST_F(Preferences, TakeOnlyFoldersThatExist)
{
    const ScratchFolder home;
    const QByteArray homeBefore = qgetenv("HOME");
    qputenv("HOME", home.GetPath().c_str());
    const XpString before = m_configuration.GetExportDirPath();
    SettingsDialogController dialog;
    dialog.show();
    auto* const folder = dialog.findChild<QLineEdit*>();
    folder->selectAll();
    QTest::keyClicks(folder, "Web"); // in the user's pictures
    for (const int answer : {BF_PROMPT_CANCEL, BF_PROMPT_OK}) {
        BfSetMessageDialog([answer](int, const XpString&) { return answer; });
        Choose(dialog, "OK");
        const bool isCreated = answer == BF_PROMPT_OK;
        EXPECT_EQ(dialog.isVisible(), !isCreated);
        EXPECT_EQ(m_configuration.GetExportDirPath(), isCreated ? home / "Pictures/Web" : before);
        EXPECT_EQ(XpIsDirectory(home / "Pictures/Web"), isCreated);
    }
    BfSetMessageDialog({});
    qputenv("HOME", homeBefore);
}

TEST_F(Preferences, KeepUpToThreeApplications)
{
    SettingsDialogController dialog;
    QTreeWidget& table = *dialog.findChild<QTreeWidget*>();
    for (const char* name : {"A", "B", "C"}) {
        WriteApplication(name, "JPEG", "OK");
        Find(dialog, "Add…").setFocus();
        Choose(dialog, "Add…");
        EXPECT_EQ(dialog.focusWidget(), &table) << "where Return confirms all";
    }
    EXPECT_FALSE(Find(dialog, "Add…").isEnabled());

    table.setCurrentItem(table.topLevelItem(1));
    WriteApplication("Print", "TIFF", "Cancel");
    Choose(dialog, "Edit…");
    EXPECT_EQ(table.topLevelItem(1)->text(0), "B");
    WriteApplication("Print", "TIFF", "OK");
    Choose(dialog, "Edit…");
    EXPECT_EQ(table.topLevelItem(1)->text(1), "TIFF, 8 bits, sRGB");
    table.setCurrentItem(table.topLevelItem(0));
    QPushButton& remove = Find(dialog, "Delete");
    remove.setFocus();
    QTest::mouseClick(&remove, Qt::LeftButton);
    EXPECT_EQ(dialog.focusWidget(), &table) << "and not the folder, which the next key would replace";
    QTest::mouseDClick(&remove, Qt::LeftButton); // a double click deletes only one
    QTest::mouseRelease(&remove, Qt::LeftButton);
    EXPECT_TRUE(Find(dialog, "Add…").isEnabled());

    EXPECT_EQ(m_configuration.GetRegisteredApplicationCount(), 0);
    Choose(dialog, "OK");
    ASSERT_EQ(m_configuration.GetRegisteredApplicationCount(), 2);
    const BfExportParameters& application = *m_configuration.GetRegisteredApplication(0);
    EXPECT_EQ(application.GetName(), "Print");
    EXPECT_TRUE(application.GetPath().GetView().ends_with("/bin/true")) << application.GetPath();
    EXPECT_EQ(application.GetType(), 3);

    SettingsDialogController again; // the keys alone can delete all
    Choose(again, "Delete");
    Choose(again, "Delete");
    Choose(again, "OK");
    EXPECT_EQ(m_configuration.GetRegisteredApplicationCount(), 0);
}
