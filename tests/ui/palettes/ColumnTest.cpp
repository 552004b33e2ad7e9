#include "BmEditPanelView.h"
#include "BmMainSplitView.h"
#include "BmSidePanelView.h"
#include "BmWidgetView.h"
#include "BmWidgetWindow.h"
#include "DevContrastPaletteView.h"
#include "DevelopedDocument.h"
#include "IconButton.h"
#include "NumberField.h"
#include "PaletteHeader.h"
#include "WaitWithWindows.h"

#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QMenu>
#include <QTest>
#include <QVBoxLayout>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr QPoint onTitle(100, 12);

// A palette in its frame, in a window at the right of the screen.
class PaletteFrame : public testing::Test
{
protected:
    PaletteFrame()
    {
        palette->_initialize(picture.model);
        auto* layout = new QVBoxLayout(&window);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(&frame);
        layout->addStretch();
        window.setGeometry(450, 100, 312, 300);
        window.show();
    }
    ~PaletteFrame() override { frame.setParent(nullptr); }

    QWidget* GetHeader() { return frame.findChild<PaletteHeader*>(); }
    QWidget* GetFloating() { return frame.floatingWindow(); }
    std::vector<QString> GetMenu(QWidget* widget)
    {
        QContextMenuEvent event(QContextMenuEvent::Mouse, onTitle, widget->mapToGlobal(onTitle));
        QApplication::sendEvent(widget, &event);
        std::vector<QString> texts;
        for (const QAction* action : widget->findChild<QMenu*>({}, Qt::FindDirectChildrenOnly)->actions())
            texts.push_back(action->text());
        delete widget->findChild<QMenu*>({}, Qt::FindDirectChildrenOnly);
        return texts;
    }

    DevelopedDocument picture;
    DevContrastPaletteView* palette = new DevContrastPaletteView;
    QWidget window;
    BmWidgetView frame{"Contrast", palette};
};

} // namespace

TEST_F(PaletteFrame, OpensAndCloses)
{
    EXPECT_TRUE(frame.isClose() && !palette->isVisible());
    EXPECT_EQ(frame.sizeHint().height(), 25);
    QTest::mouseClick(GetHeader(), Qt::LeftButton, {}, onTitle);
    EXPECT_TRUE(frame.isClose()); // it may become a double click
    EXPECT_TRUE(WaitWithWindows([&] { return palette->isVisible(); }));
    EXPECT_EQ(GetMenu(&frame), (std::vector<QString>{"Close", "", "Float"}));
    GetHeader()->findChild<IconButton*>()->click();
    EXPECT_TRUE(frame.isClose());
    EXPECT_EQ(GetMenu(&frame), (std::vector<QString>{"Open", "", "Float"}));
}

TEST_F(PaletteFrame, TakesNoClickThatWasMeantForTheNextHeader)
{
    frame.closePanel(); // opens it
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    const QPoint next(100, 37);
    EXPECT_EQ(window.childAt(next), &frame);
    EXPECT_TRUE(WaitWithWindows([&] { return palette->isAncestorOf(window.childAt(next)); }));
}

TEST_F(PaletteFrame, LeavesTheKeysToNoOtherPaletteWhenItCloses)
{
    frame.closePanel(); // opens it
    window.activateWindow();
    auto* const field = palette->findChild<NumberField*>();
    field->setFocus();
    EXPECT_TRUE(WaitWithWindows([&] { return field->hasFocus(); }));
    frame.closePanel();
    EXPECT_EQ(QApplication::focusWidget(), nullptr); // the picture takes them
}

TEST_F(PaletteFrame, FloatsAndComesBackClosed)
{
    frame.closePanel();
    QTest::mouseClick(GetHeader(), Qt::LeftButton, {}, onTitle);
    QTest::mouseDClick(GetHeader(), Qt::LeftButton, {}, onTitle);
    EXPECT_TRUE(frame.isFloat() && GetFloating()->isVisible() && palette->isVisible());
    EXPECT_EQ(palette->window(), GetFloating());
    EXPECT_EQ(frame.sizeHint().height(), 25);
    EXPECT_EQ(GetMenu(&frame), std::vector<QString>{"Dock"});
    EXPECT_EQ(GetMenu(GetFloating()), std::vector<QString>{"Dock"});
    frame.closePanel(); // has no meaning now
    EXPECT_TRUE(palette->isVisible());

    GetFloating()->close(); // by the desktop
    EXPECT_TRUE(!frame.isFloat() && frame.isClose() && !palette->isVisible());
    frame.closePanel();
    EXPECT_EQ(palette->window(), &window);
    EXPECT_TRUE(palette->isVisible());
}

TEST_F(PaletteFrame, SendsNothingWhenItMoves)
{
    frame.closePanel();
    auto* field = palette->findChild<NumberField*>();
    for (int i = 0; i < 2; ++i) { // into the window, and back
        field->window()->activateWindow();
        field->setFocus();
        EXPECT_TRUE(WaitWithWindows([&] { return field->hasFocus(); }));
        field->selectAll();
        QTest::keyClicks(field, "70");
        frame.floatPanel();
        EXPECT_EQ(picture.GetSettings().Contrast, 0);
        EXPECT_EQ(field->text(), "0");
    }
}

TEST_F(PaletteFrame, FloatsWhereTheUserLeftIt)
{
    frame.floatPanel();
    QWidget& floating = *GetFloating();
    const QPoint beside(450 - 16 - floating.width(), 100);
    EXPECT_EQ(floating.pos(), beside);
    QTest::mousePress(&floating, Qt::LeftButton, {}, onTitle);
    QCoreApplication::processEvents(); // the desktop is asked first
    QTest::mouseMove(&floating, onTitle + QPoint(-30, 50));
    QTest::mouseRelease(&floating, Qt::LeftButton, {}, onTitle);
    const QPoint place = floating.pos();
    EXPECT_EQ(place, beside + QPoint(-30, 50));
    const QPoint atEdge(floating.screen()->geometry().right() - 30, place.y());
    floating.move(atEdge);
    floating.hide(); // as in the other layouts
    floating.show();
    EXPECT_EQ(floating.pos(), atEdge);
    frame.floatPanel(); // the old place may be on a screen that was unplugged since
    frame.floatPanel();
    EXPECT_EQ(floating.geometry().right(), floating.screen()->geometry().right());
    floating.move(place);
    QTest::mousePress(&floating, Qt::LeftButton, {}, QPoint(5, 60)); // below the title
    QTest::mouseMove(&floating, QPoint(50, 90));
    EXPECT_EQ(floating.pos(), place);

    frame.floatPanel();
    frame.floatPanel();
    EXPECT_EQ(floating.pos(), place);
    frame.resetPalette();
    EXPECT_TRUE(!frame.isFloat() && frame.isClose());
    frame.floatPanel();
    EXPECT_EQ(floating.pos(), beside);
    frame.resetPalette();
}

namespace {

class Column : public testing::Test
{
protected:
    Column()
    {
        panel.resize(325, 900);
        panel.show();
        panel._enable(true);
        panel._reinitialize(BF_FILE_KIND_RAW);
    }

    int CountFrames() const { return int(std::ranges::count_if(frames, &QWidget::isVisible)); }
    int CountWindows() const
    {
        return int(
            std::ranges::count_if(frames, [](auto* frame) { return frame->floatingWindow()->isVisible(); }));
    }

    DevelopedDocument picture;
    QWidget* information = new QWidget;
    BmSidePanelView panel{new QWidget, new DevContrastPaletteView, information};
    BmEditPanelView& column = *panel.GetColumn();
    const std::vector<BmWidgetView*> frames = column.GetFrames();
};

} // namespace

TEST_F(Column, ShowsWhatADocumentCanUse)
{
    const int all = int(frames.size());
    EXPECT_EQ(CountFrames(), all);
    for (BmWidgetView* frame : frames)
        frame->floatPanel();
    EXPECT_EQ(CountWindows(), all);

    panel._reinitialize(BF_FILE_KIND_JPEG);
    const int few = CountFrames();
    EXPECT_TRUE(frames[7]->isVisible() && frames.back()->isVisible()); // shading and display
    EXPECT_LE(few, 3);
    EXPECT_EQ(CountWindows(), few);
    panel._setHiddenPalettes(true);
    EXPECT_EQ(CountWindows(), 0);
    panel._setHiddenPalettes(false);
    EXPECT_EQ(CountWindows(), few); // those of raw files stay away

    panel._reinitialize(BF_FILE_KIND_RAW);
    EXPECT_EQ(CountFrames(), all);
    EXPECT_EQ(CountWindows(), all);
    panel.hide(); // for another layout
    EXPECT_EQ(CountWindows(), 0);
    panel.show();
    EXPECT_EQ(CountWindows(), all);

    panel._resetPalettes();
    EXPECT_EQ(CountWindows(), 0);
    EXPECT_TRUE(std::ranges::all_of(frames, &BmWidgetView::isClose));
}

TEST_F(Column, LocksTheVersionAsShot)
{
    picture.Prepare([](quor_velmic::VmUserParameter& values) {
        values.WhiteBalanceMode = 1;
        values.enableKVD = 2; // whose rows are enabled by each refresh
        values.DistortionCorrection = 1;
    });
    for (BmWidgetView* frame : frames) {
        frame->getView()->_initialize(picture.model);
        frame->closePanel();
    }
    frames.front()->floatPanel();
    panel._enableByAsShot(true);
    for (BmWidgetView* frame : frames)
        frame->getView()->_updateControls();
    for (BmWidgetView* frame : frames)
        for (const QWidget* control : frame->getView()->findChildren<QWidget*>())
            EXPECT_FALSE(control->isEnabled());
    EXPECT_EQ(CountWindows(), 0);

    panel._enableByAsShot(false);
    EXPECT_EQ(CountWindows(), 1);
    EXPECT_TRUE(frames[4]->getView()->findChild<PaletteRow*>()->isEnabled());  // dynamic range
    EXPECT_FALSE(frames[1]->getView()->findChild<PaletteRow*>()->isEnabled()); // temperature
    panel._enable(false);
    EXPECT_FALSE(frames[4]->getView()->findChild<PaletteRow*>()->isEnabled());
}

TEST_F(Column, LetsTheTabKeyFollowTheEye)
{
    for (BmWidgetView* frame : frames)
        frame->closePanel(); // opens it
    panel.resize(325, 3000);
    QApplication::processEvents();
    QPoint former(0, -100);
    int count = 0;
    for (QWidget* control = column.nextInFocusChain(); control != &column;
         control = control->nextInFocusChain()) {
        if (!column.isAncestorOf(control) || !control->isVisible() ||
            !(control->focusPolicy() & Qt::TabFocus))
            continue;
        const QPoint place = control->mapTo(&column, control->rect().center());
        constexpr int lineHeight = 12;
        const bool isBelow = place.y() > former.y() + lineHeight;
        const bool isBeside = std::abs(place.y() - former.y()) < lineHeight && place.x() > former.x();
        EXPECT_TRUE(isBelow || isBeside) << control->accessibleName().toStdString();
        former = place;
        ++count;
    }
    EXPECT_GT(count, 100);
}

TEST_F(Column, BeginsEachPictureWithItsLuminance)
{
    auto* menu = frames[11]->getView()->findChild<QComboBox*>();
    menu->setCurrentIndex(1);
    panel._reinitialize(BF_FILE_KIND_RAW);
    EXPECT_EQ(menu->currentIndex(), 0);
}

TEST_F(Column, TakesNoClickWhereAnotherPaletteHasJustBeen)
{
    const auto takesClicks = [&](size_t i) {
        const QWidget& palette = *frames[i]->getView();
        return palette.isAncestorOf(column.childAt(palette.mapTo(&column, QPoint(2, 2))));
    };
    panel.resize(325, 3000);
    for (const size_t i : {0, 1, 2})
        frames[i]->closePanel(); // opens it
    EXPECT_TRUE(WaitWithWindows([&] { return takesClicks(0) && takesClicks(1) && takesClicks(2); }));
    const int place = frames[2]->y();
    frames[1]->closePanel();
    while (frames[2]->y() == place)
        QCoreApplication::sendPostedEvents(); // but no timer
    EXPECT_TRUE(takesClicks(0));
    EXPECT_FALSE(takesClicks(2));
    EXPECT_TRUE(WaitWithWindows([&] { return takesClicks(2); }));

    panel.resize(325, 700);
    frames[11]->closePanel(); // opens the tone curve, and the column scrolls
    EXPECT_FALSE(takesClicks(0));
    EXPECT_TRUE(WaitWithWindows([&] { return takesClicks(0); }));
    frames[11]->closePanel();
    EXPECT_FALSE(takesClicks(0));
}

TEST_F(Column, TakesClicksForTheVersionsWhenOnlyTheirSplitterMoves)
{
    auto* split = panel.findChild<BmMainSplitView*>();
    const QWidget& versions = *static_cast<BmWidgetView*>(split->widget(1))->getView();
    const auto takesClicks = [&] {
        return versions.isAncestorOf(panel.childAt(versions.mapTo(&panel, QPoint(2, 2))));
    };
    EXPECT_TRUE(WaitWithWindows(takesClicks));
    for (const bool isAsShot : {true, false}) {
        const int place = split->y();
        panel._enableByAsShot(isAsShot); // with a notice
        while (split->y() == place)
            QCoreApplication::sendPostedEvents(); // but no timer
        EXPECT_TRUE(takesClicks()) << isAsShot;
    }
    panel.resize(325, 1000);
    EXPECT_FALSE(takesClicks()); // they have moved
}

TEST_F(Column, ShowsWhatTheUserOpens)
{
    panel.resize(325, 700);
    QApplication::processEvents();
    for (const size_t i : {12, 7, 11, 1}) { // from the end to the top
        frames[i]->closePanel();
        EXPECT_EQ(frames[i]->visibleRegion().boundingRect().top(), 0) << i;
        EXPECT_GE(frames[i]->visibleRegion().boundingRect().height(), std::min(frames[i]->height(), 200))
            << i;
    }
}

TEST_F(Column, LeavesTheVersionsTheirHeight)
{
    auto* split = panel.findChild<BmMainSplitView*>();
    auto* versions = static_cast<BmWidgetView*>(split->widget(1));
    EXPECT_FALSE(versions->isClose());
    split->setSizes({split->height() - 306, 300});
    panel.resize(325, 1000);
    QApplication::processEvents();
    EXPECT_EQ(versions->height(), 300);
    split->setSizes({split->height(), 0});
    EXPECT_EQ(versions->height(), 140);
    split->setSizes({split->height() - 306, 300});

    versions->closePanel();
    QApplication::processEvents();
    EXPECT_EQ(versions->height(), 25);
    split->setSizes({0, split->height()});
    EXPECT_EQ(versions->height(), 25);
    versions->closePanel();
    QApplication::processEvents();
    EXPECT_EQ(versions->height(), 300);

    versions->floatPanel();
    versions->floatPanel(); // and docks, closed
    versions->closePanel();
    EXPECT_EQ(versions->height(), 300);
    versions->floatPanel();
    for (const char* state : {"floating", "docked"}) {
        panel._resetPalettes();
        EXPECT_EQ(versions->height(), 300) << state;
    }

    EXPECT_FALSE(panel._informationStatus());
    panel._toggleInformationVisible();
    EXPECT_TRUE(panel._informationStatus() && information->isWindow());
}

TEST_F(Column, LetsPalettesFloatBesideEachOther)
{
    panel.move(panel.screen()->geometry().right() - panel.width(), 0);
    QRegion taken(panel.geometry());
    for (const size_t i : {0, 1, 3, 6}) {
        frames[i]->floatPanel();
        const QRect place = frames[i]->floatingWindow()->geometry();
        EXPECT_FALSE(taken.intersects(place)) << i;
        EXPECT_TRUE(panel.screen()->geometry().contains(place)) << i;
        taken += place;
    }
    panel._resetPalettes();
}

// The dispatch threads of the program tell the column.
TEST(ColumnThreads, FollowsTheDocument)
{
    DevelopedDocument picture;
    BfNotificationManager notifications;
    BmEditPanelView column;
    column.show();
    picture.GetSettings().Exposure = 100;
    BfPostEvent(picture.document, BF_NOTIFY_DOCUMENT_LOADED);
    const auto* exposure = column.GetFrames().front()->getView()->findChild<PaletteRow*>();
    EXPECT_TRUE(WaitWithWindows([&] { return exposure->GetValue() == 100; }));
    exposure->plus->click();
    EXPECT_EQ(picture.GetSettings().Exposure, 200);
    notifications.Stop();
}
