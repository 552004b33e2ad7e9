#include "MessageDialogController.h"

#include "BfNotification.h"
#include "BfStringsManager.h"
#include "OpenDialog.h"
#include "Texts.h"

#include <QCheckBox>
#include <QLabel>
#include <QMenu>
#include <QTest>
#include <gtest/gtest.h>

namespace {

class MessageDialog : public testing::Test
{
protected:
    MessageDialog() { EXPECT_EQ(m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK); }

    BfStringsManager m_strings;
};

QStringList GetLines(const QWidget& window)
{
    QStringList lines;
    for (const QLabel* label : window.findChildren<QLabel*>())
        lines << label->text();
    return lines;
}

} // namespace

TEST_F(MessageDialog, AnswersWithTheBitOfTheButton)
{
    struct Case
    {
        int flags;
        QStringList buttons;
        int escape;
        int last; // the answer of the default button
    };
    const Case cases[] = {
        {BF_PROMPT_OK, {"OK"}, BF_PROMPT_OK, BF_PROMPT_OK},
        {BF_PROMPT_YES, {"OK"}, BF_PROMPT_YES, BF_PROMPT_YES},
        {0x2003, {"Cancel", "OK"}, BF_PROMPT_CANCEL, BF_PROMPT_OK},
        {BF_PROMPT_OK | BF_PROMPT_CANCEL | BF_PROMPT_RETURN_CANCELS,
         {"Cancel", "OK"},
         BF_PROMPT_CANCEL,
         BF_PROMPT_CANCEL},
        {12, {"No", "Yes"}, BF_PROMPT_NO, BF_PROMPT_YES},
        {12 | BF_PROMPT_RETURN_CANCELS, {"No", "Yes"}, BF_PROMPT_NO, BF_PROMPT_NO},
        {0x201E, {"Cancel", "No", "Yes to all", "Yes"}, BF_PROMPT_CANCEL, BF_PROMPT_YES},
    };
    for (const Case& c : cases) {
        WhenOpen([&](QDialog& dialog) {
            EXPECT_EQ(GetButtonTexts(dialog), c.buttons);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        EXPECT_EQ(MessageDialogController("Text", c.flags)._doModal(), c.escape) << c.flags;
        WhenOpen([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        EXPECT_EQ(MessageDialogController("Text", c.flags)._doModal(), c.last) << c.flags;
    }
}

// The menu goes as soon as it has closed, with all its children.
TEST_F(MessageDialog, IsNoChildOfAnOpenMenu)
{
    QWidget window;
    window.show();
    QMenu menu(&window);
    menu.addAction("Open");
    menu.popup({});
    QApplication::setActiveWindow(&menu); // as some desktops do
    EXPECT_EQ(MessageDialogController("Text", BF_PROMPT_OK).parentWidget(), &window);
}

TEST_F(MessageDialog, BeginsWithItsFirstSentence)
{
    struct Case
    {
        const char* message;
        QStringList lines;
    };
    const Case cases[] = {
        {"Replace “a. b? c.jpg”? It is lost. Really.", {"Replace “a. b? c.jpg”?", "It is lost. Really."}},
        {"Version 4.2 is here.", {"Version 4.2 is here"}},
        {"<b>Bold</b>", {"<b>Bold</b>"}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(GetLines(MessageDialogController(c.message, BF_PROMPT_OK)), c.lines) << c.message;
}

TEST_F(MessageDialog, SaysWhatItsButtonsDo)
{
    for (const XpString& question : {BfFormatString("Warnings/Contents/Remove", XpString("A.KT2")),
                                     BfFormatString("Warnings/Contents/RemoveSeveral", 500)}) {
        WhenOpen([](QDialog& dialog) {
            EXPECT_EQ(GetButtonTexts(dialog), (QStringList{"Cancel", "Move to Trash"}));
            Press(dialog, "Cancel");
        });
        EXPECT_EQ(MessageDialogController(ToQString(question), 12)._doModal(), BF_PROMPT_NO);
    }

    const XpString profile =
        BfFormatString("Warnings/DocumentRead/FoundEmbeddedColorProfile", "a.jpg", "Scanner “A”, 2nd");
    WhenOpen([](QDialog& dialog) { Press(dialog, "sRGB"); });
    EXPECT_EQ(MessageDialogController(ToQString(profile), 12)._doModal(), BF_PROMPT_NO);
    WhenOpen([](QDialog& dialog) { Press(dialog, "Adobe RGB"); });
    EXPECT_EQ(MessageDialogController(ToQString(profile), 12)._doModal(), BF_PROMPT_YES);

    const XpString newFile = BfFormatString("Warnings/DocumentWrite/NewFileBeside", "a.PNX", "a.KT2");
    WhenOpen([](QDialog& dialog) { Press(dialog, "Save"); });
    EXPECT_EQ(MessageDialogController(ToQString(newFile), 3)._doModal(), BF_PROMPT_OK);
    WhenOpen([](QDialog& dialog) { Press(dialog, "Save all"); });
    EXPECT_EQ(MessageDialogController("Text", 12, {{BF_PROMPT_YES, "Save all"}})._doModal(), BF_PROMPT_YES);
}

TEST_F(MessageDialog, ReplacesNothingByAKeyPressedInPassing)
{
    for (const char* key : {"Messages/Batch/OverWrite", "Messages/DocumentWrite/ChangedOutside",
                            "Warnings/DocumentWrite/ReplaceBeside", "Warnings/DocumentWrite/ReplaceOriginal"})
        for (const int buttons : {0x2003, 0x201E}) {
            WhenOpen([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
            const QString question = ToQString(BfFormatString(key, "a.JPG", "b.JPG"));
            EXPECT_EQ(MessageDialogController(question, buttons)._doModal(), BF_PROMPT_CANCEL) << key;
        }
}

TEST_F(MessageDialog, AsksNoMoreWhenTheUserWantsThat)
{
    BfNotificationInformation prompt(nullptr, bfNotificationCode(0), nullptr);
    prompt.SetMessage("Text");
    prompt.SetCheckMessage("Don’t show this again");
    prompt.SetCheckSignature("OpenJPEGFileAtFirst");
    for (const bool isTicked : {false, true}) {
        WhenOpen([=](QDialog& dialog) {
            dialog.findChild<QCheckBox*>()->setChecked(isTicked);
            Press(dialog, "OK");
        });
        EXPECT_EQ(MessageDialogController::Ask(prompt), BF_PROMPT_OK);
    }
    EXPECT_EQ(MessageDialogController::Ask(prompt), BF_PROMPT_OK); // there is nobody to press a button

    prompt.SetCheckSignature("OpenTIFFFileAtFirst");
    bool isAsked = false;
    WhenOpen([&](QDialog& dialog) {
        isAsked = true;
        dialog.reject();
    });
    (void)MessageDialogController::Ask(prompt);
    EXPECT_TRUE(isAsked);
}
