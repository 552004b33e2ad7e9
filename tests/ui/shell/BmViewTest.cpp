#include "BmView.h"
#include "BfOperationSettings.h"
#include "BfPixelInformation.h"
#include "EventLog.h"
#include "Program.h"

#include <QWheelEvent>

namespace {

// A picture that is larger than its view.
class PictureView : public Program
{
protected:
    PictureView()
    {
        RawFileOptions options;
        options.width = 3200;
        options.height = 2400;
        RawFile raw(options);
        raw.AddWhiteBalancePresets();
        EXPECT_TRUE(raw.Save((m_folder / "a.PNX").c_str()));
        m_parts.makeNavigator = BmMakeParts().makeNavigator;
        Start({ToQString(m_folder / "a.PNX")});
        m_view = BmGetWindow().findChild<BmView*>();
        m_settings = BmDocumentController::current_doc()->GetViewSettings();
        WaitFor([this] { return m_settings->GetZoomMode() == BF_ZOOM_FIT; });
    }
    ~PictureView() override { (void)Files().CloseAll(); }

    XpRect GetVisible() const { return m_settings->GetVisibleRect(); }
    XpSize GetSize() const { return {m_view->width(), m_view->height()}; }
    static XpPoint GetMiddle(const XpRect& rect)
    {
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }

    void TriggerAndWait(BmCommand command, int zoomMode)
    {
        BmApplication::Get().GetActions().Refresh();
        BmApplication::Get().GetCommandAction(command)->trigger();
        WaitFor([&] { return m_settings->GetZoomMode() == zoomMode; });
    }
    void Drag(const QPoint& from, const QPoint& to) const
    {
        QTest::mousePress(m_view, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, m_view->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(m_view, &move);
        QTest::mouseRelease(m_view, Qt::LeftButton, {}, to);
    }
    void MovePointer(const QPoint& to) const
    {
        QMouseEvent move(QEvent::MouseMove, to, m_view->mapToGlobal(to), Qt::NoButton, Qt::NoButton, {});
        QApplication::sendEvent(m_view, &move);
    }
    void TurnWheel(int delta, const QPoint& at = {50, 50}) const
    {
        QWidget* const child = m_view->childAt(at);
        QWidget* const target = child ? child : m_view;
        QWheelEvent event(target->mapFrom(m_view, at), m_view->mapToGlobal(at), {}, {0, delta}, {}, {},
                          Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&event); // else it goes no further than to the target
        qApp->notify(target, &event);
    }

    BmView* m_view = nullptr;
    BfViewSettings* m_settings = nullptr;
};

TEST_F(PictureView, ShowsWhatFitsIntoIt)
{
    const XpRect whole = GetVisible();
    EXPECT_EQ(whole, BmDocumentController::current_doc()->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY,
                                                                                     BF_RESOLUTION_FULL));
    BmGetWindow().resize(1300, 700);
    WaitFor([this] { return int(m_settings->GetScale() * 2400 + 0.5) <= m_view->height(); });
    EXPECT_EQ(GetVisible(), whole);

    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const XpPoint middle = GetMiddle(GetVisible());
    BmGetWindow().resize(1200, 600);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    EXPECT_NEAR(GetMiddle(GetVisible()).x, middle.x, 1);
    EXPECT_NEAR(GetMiddle(GetVisible()).y, middle.y, 1);

    TriggerAndWait(BmCommand::ZoomFit, BF_ZOOM_FIT);
    WaitFor([&] { return GetVisible() == whole; });
}

TEST_F(PictureView, KeepsItsMiddleWhenThePictureIsTurned)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    Drag({300, 300}, {700, 200});
    const XpPoint middle = GetMiddle(GetVisible());
    const XpPoint turned{middle.y, 3200 - middle.x};
    for (const auto& [command, expected] :
         {std::pair(BmCommand::RotateLeft, turned), {BmCommand::Undo, middle}}) {
        BmApplication::Get().GetActions().Refresh();
        BmApplication::Get().GetCommandAction(command)->trigger();
        WaitFor([this] { return GetVisible().Size() == GetSize(); });
        EXPECT_NEAR(GetMiddle(GetVisible()).x, expected.x, 1) << int(command);
        EXPECT_NEAR(GetMiddle(GetVisible()).y, expected.y, 1) << int(command);
    }
    // Closing would ask whether to save.
    WaitFor([] { return !File(0)->m_bModified; });
}

TEST_F(PictureView, FollowsHandAndMagnifier)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const XpRect before = GetVisible();
    Drag({300, 300}, {260, 330});
    EXPECT_EQ(GetVisible(), XpRect(before.left + 40, before.top - 30, before.right + 40, before.bottom - 30));
    Drag({0, 0}, {5000, 5000}); // only up to the corner
    EXPECT_EQ(GetVisible().Size(), before.Size());
    EXPECT_EQ(GetVisible().left, BmDocumentController::current_doc()
                                     ->GetImage(0)
                                     ->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)
                                     .left);

    for (const int delta : {40, 40, 39})
        TurnWheel(delta);
    EXPECT_EQ(m_settings->GetScale(), 1);
    TurnWheel(1);
    EXPECT_EQ(m_settings->GetScale(), 2);
    TurnWheel(-240);
    EXPECT_EQ(m_settings->GetScale(), 0.5);

    BfGetOperationSettings()->SetTool(BF_TOOL_ZOOM);
    QTest::mouseClick(m_view, Qt::LeftButton, {}, {300, 300});
    EXPECT_EQ(m_settings->GetScale(), 1);
    QTest::mouseClick(m_view, Qt::LeftButton, Qt::ControlModifier, {300, 300});
    EXPECT_EQ(m_settings->GetScale(), 0.5);
    WaitFor([this] { return GetVisible().Width() == std::min(2 * GetSize().w, 3200); });
    Drag({100, 100}, {100 + m_view->width() / 4, 110});
    EXPECT_NEAR(m_settings->GetScale(), 2, 0.05);
    BfGetOperationSettings()->SetTool(BF_TOOL_HAND);
}

TEST_F(PictureView, KeepsThePixelBelowThePointerWhileItZooms)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const QPoint onNavigator(m_view->width() - 30, 30);
    WaitFor([&] { return m_view->childAt(onNavigator) != nullptr; });
    for (const QPoint& pointer : {QPoint(m_view->width() / 4, m_view->height() / 3), onNavigator}) {
        const XpPoint pixel{GetVisible().left + pointer.x(), GetVisible().top + pointer.y()};
        for (const int delta : {120, 240, -240, -240, 120}) {
            const double oldScale = m_settings->GetScale();
            TurnWheel(delta, pointer);
            const double scale = m_settings->GetScale();
            EXPECT_EQ(scale > oldScale, delta > 0);
            const XpRect visible = GetVisible();
            EXPECT_NEAR((pixel.x - visible.left) * scale, pointer.x(), 4) << scale;
            EXPECT_NEAR((pixel.y - visible.top) * scale, pointer.y(), 4) << scale;
            QTest::qWait(20);
            EXPECT_EQ(GetVisible(), visible) << "the view sees to its size";
        }
    }
}

TEST_F(PictureView, GoesOnWithTheHandFromWhereItWasZoomedTo)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const auto pull = [this](const QPoint& to) {
        QMouseEvent move(QEvent::MouseMove, to, m_view->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(m_view, &move);
    };
    QTest::mousePress(m_view, Qt::LeftButton, {}, {300, 300});
    pull({260, 330});
    for (const int delta : {120, -120}) {
        TurnWheel(delta, {260, 330});
        QTest::qWait(20);
        const XpRect before = GetVisible();
        pull({260, 330});
        EXPECT_EQ(GetVisible(), before);
        pull({240, 330});
        EXPECT_EQ(GetVisible().left, before.left + int(20 / m_settings->GetScale()));
        pull({260, 330});
        EXPECT_EQ(GetVisible(), before);
    }
    QTest::mouseRelease(m_view, Qt::LeftButton, {}, {260, 330});
}

TEST_F(PictureView, KnowsThePointerThatNeverEntered)
{
    const QPoint middle = m_view->rect().center();
    MovePointer(middle);
    EXPECT_TRUE(m_view->IsPointerOnPicture()) << "the layout was changed below it";
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(m_view, &leave);
    EXPECT_FALSE(m_view->IsPointerOnPicture());
    QEnterEvent enter(middle, middle, m_view->mapToGlobal(middle));
    QApplication::sendEvent(m_view, &enter);
    EXPECT_FALSE(m_view->IsPointerOnPicture()) << "it may be elsewhere than before";
}

TEST_F(PictureView, TellsWhichPixelComesBelowThePointer)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const QPoint pointer(300, 200);
    MovePointer(pointer);
    const PassingEventLog log;
    WaitFor([&] { return !BmDocumentController::current_doc()->IsRendering() && log->Take().empty(); });
    QTest::keyClick(m_view, Qt::Key_Left);
    WaitFor([&] {
        return std::ranges::any_of(log->Take(), [&](const EventLog::Notification& event) {
            const auto* const pixel = dynamic_cast<const BfPixelInformation*>(event->GetData().get());
            return pixel &&
                   pixel->point == XpPoint{GetVisible().left + pointer.x(), GetVisible().top + pointer.y()};
        });
    });
}

TEST_F(PictureView, EndsADragWhoseReleaseWentToADialog)
{
    TriggerAndWait(BmCommand::ActualPixels, BF_ZOOM_ACTUAL_PIXELS);
    WaitFor([this] { return GetVisible().Size() == GetSize(); });
    const XpRect before = GetVisible();
    QTest::mousePress(m_view, Qt::LeftButton, {}, {300, 300});
    MovePointer({200, 200});
    EXPECT_EQ(GetVisible(), before);
}

TEST_F(PictureView, LeavesAGreyAreaWhosePickingHasEnded)
{
    const double scale = m_settings->GetScale();
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
    model.StartGrayPick(true);
    QTest::mousePress(m_view, Qt::LeftButton, {}, {300, 300});
    QTest::keyClick(&BmGetWindow(), Qt::Key_Escape);
    QTest::mouseRelease(m_view, Qt::LeftButton, {}, {350, 350});
    EXPECT_EQ(m_settings->GetScale(), scale);
    EXPECT_FALSE(BmDocumentController::current_doc()->GetCommandHistory()->CanUndo());
}

TEST_F(PictureView, PicksGreyPoints)
{
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    WaitFor([&] { return model.GetDocument() == BmDocumentController::current_doc(); });
    model.StartGrayPick(false);
    QTest::keyClick(&BmGetWindow(), Qt::Key_Escape); // wherever the focus is
    EXPECT_EQ(model.GetGrayPickMode(), BF_PICK_NONE);
    // The first zoom may still be on its way, and would end the picking.
    WaitFor([&] {
        model.StartGrayPick(false);
        QTest::mouseClick(m_view, Qt::LeftButton, {}, {m_view->width() / 2, m_view->height() / 2});
        return model.GetWhiteBalanceType() == BF_WHITE_BALANCE_GRAY_POINT;
    });
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().CloseAll());
}

} // namespace
