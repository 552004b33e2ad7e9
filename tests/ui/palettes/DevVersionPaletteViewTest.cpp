#include "DevVersionPaletteView.h"

#include "BfCommandDevelopment.h"
#include "ShownPicture.h"
#include "VersionStackView.h"
#include "WindowController.h"

#include <QPushButton>
#include <QTest>
#include <QToolButton>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class VersionPaletteThreads : public ShownPicture
{
protected:
    VersionPaletteThreads()
    {
        for (int id = 0; id < 3; ++id)
            versions.Insert(BfVersionData(), true);
        versions.SetCurrentId(1);
        versions.SetEditedId(2);
        palette.resize(324, 300);
        palette.show();
        Refresh(BF_NOTIFY_DOCUMENT_LOADED);
    }

    void Refresh(bfNotificationCode code = BF_NOTIFY_VERSION_STACK_CHANGED)
    {
        Post(code, m_document);
        QTest::qWait(0);
    }
    void Click(int row)
    {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualItemRect(list.item(row)).center());
    }
    void Press(const char* text)
    {
        for (QAbstractButton* button : palette.findChildren<QAbstractButton*>())
            if (button->text() == text || button->toolTip() == text)
                button->click();
    }
    // The lines below the date, with a "*" for changes.
    QStringList GetMarks() const
    {
        QStringList marks;
        for (int row = 0; row < list.count(); ++row)
            marks << (list.item(row)->data(Qt::UserRole + 1).toBool() ? "*" : "") +
                         list.item(row)->text().section('\n', 1);
        return marks;
    }
    // New, Set as current, Delete.
    std::vector<bool> GetEnabled() const
    {
        std::vector<bool> enabled;
        for (const QAbstractButton* button : palette.findChildren<QAbstractButton*>())
            enabled.push_back(button->isEnabled());
        return enabled;
    }

    BfVersionStack& versions = *m_document->GetVersionStack();
    BfCommandHistory& history = *m_document->GetCommandHistory();
    WindowController window;
    DevVersionPaletteView palette;
    VersionStackView& list = *palette.findChild<VersionStackView*>();
};

} // namespace

TEST_F(VersionPaletteThreads, ShowTheVersionsAndWhatCanBeDoneWithThem)
{
    EXPECT_THAT(GetMarks(), ElementsAre("As shot", "Current", ""));
    EXPECT_EQ(list.currentRow(), 2);
    EXPECT_THAT(GetEnabled(), ElementsAre(true, true, true));
    EXPECT_FALSE(window.isAsShot);
    BfExecuteCommand(std::make_shared<BfCommandDevelopment>(
        m_document, BF_COMMAND_DEVELOP_EXPOSURE, m_document->GetImage(0)->GetDevelopmentParameters()));
    Refresh();
    EXPECT_THAT(GetMarks(), ElementsAre("As shot", "Current", "*"));
    history.Clear(); // it was saved

    Click(1);
    EXPECT_THAT(GetEnabled(), ElementsAre(true, false, true));
    Click(0);
    EXPECT_THAT(GetEnabled(), ElementsAre(true, true, false));
    EXPECT_TRUE(window.isAsShot);
    EXPECT_THAT(GetMarks(), ElementsAre("As shot", "Current", "")); // looking at a version changes none

    versions.SetCurrentId(0);
    while (versions.GetCount() < 10)
        versions.Insert(BfVersionData(), true);
    Refresh();
    EXPECT_EQ(GetMarks()[0], "As shot\nCurrent");
    EXPECT_THAT(GetEnabled(), ElementsAre(false, false, false));

    Refresh(BF_NOTIFY_DOCUMENT_CLOSED);
    EXPECT_EQ(list.count(), 0);
    EXPECT_THAT(GetEnabled(), ElementsAre(false, false, false));
}

TEST_F(VersionPaletteThreads, TurnThumbnailsLikeThePicture)
{
    XpPixmapNSImageRGBA8 picture; // as the sensor lay, black at the left
    ASSERT_EQ(picture.Create(48, 32), XpOK);
    for (int y = 0; y < 32; ++y)
        std::fill_n(picture.Row(y), 24 * 4, xpint8u(0));
    versions.GetAt(0)->MakeThumbnail(&picture);
    m_document->GetImageInformation()->SetOrientation(1); // a quarter turn to the left
    Refresh();
    const QImage thumbnail = list.item(0)->data(Qt::DecorationRole).value<QImage>();
    EXPECT_EQ(thumbnail.size(), QSize(32, 48));
    EXPECT_EQ(thumbnail.pixelColor(5, 5), QColor(Qt::white));
    EXPECT_EQ(thumbnail.pixelColor(5, 42), QColor(Qt::black));
}

TEST_F(VersionPaletteThreads, EditTheSelectedVersion)
{
    Click(1);
    EXPECT_EQ(versions.GetEditedId(), 1);
    QTest::keyClick(&list, Qt::Key_Up);
    EXPECT_EQ(versions.GetEditedId(), 0);
    EXPECT_EQ(history.GetUndoCount(), 2);
    (void)m_program.controller.Undo(m_document);
    Refresh();
    EXPECT_EQ(list.currentRow(), 1);

    // What is selected already takes nothing from the steps to redo.
    (void)m_program.log.Take();
    Click(1);
    EXPECT_EQ(history.GetRedoCount(), 1);
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_VERSION_STACK_CHANGED));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {20, list.viewport()->height() - 5});
    EXPECT_EQ(list.currentRow(), 1);

    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, {20, 60});
    QTest::mouseMove(list.viewport(), {20, 10});
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, {20, 10});
    EXPECT_EQ(list.currentRow(), 1);
    (void)m_program.log.Take();

    // Refreshes tell nobody, or they would go on for ever.
    QTest::qWait(0);
    EXPECT_THAT(m_program.log.TakeCodes(), IsEmpty());
}

// “Set as current” is disabled as soon as it has been used, and Qt gives the focus to the next button, which
// deletes the version.
TEST_F(VersionPaletteThreads, DeleteNothingWithTheKeyThatHasChosenTheCurrentOne)
{
    Click(2);
    QWidget* const current = palette.findChild<QPushButton*>();
    current->setFocus();
    QTest::keyClick(current, Qt::Key_Space);
    EXPECT_EQ(versions.GetCurrentId(), 2);
    QTest::keyClick(palette.focusWidget(), Qt::Key_Space);
    EXPECT_EQ(versions.GetCount(), 3u);
}

TEST_F(VersionPaletteThreads, MakeAndDeleteVersions)
{
    Click(1);
    Press("New version");
    EXPECT_EQ(versions.GetEditedId(), 3);
    EXPECT_EQ(list.currentRow(), 3);
    Press("Set as current");
    EXPECT_THAT(GetMarks(), ElementsAre("As shot", "", "", "Current"));
    Press("Delete version");
    EXPECT_EQ(versions.GetCount(), 3u);
    EXPECT_EQ(history.GetUndoCount(), 4);
}

TEST_F(VersionPaletteThreads, DeleteOneVersionWithADoubleClick)
{
    Click(2);
    QToolButton* const button = palette.findChildren<QToolButton*>().back();
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::mouseDClick(button, Qt::LeftButton);
    QTest::mouseRelease(button, Qt::LeftButton);
    EXPECT_EQ(versions.GetCount(), 2u);
}
