#include "ThumbnailView.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfThumbnailLayout.h"
#include "BrowserCore.h"
#include "CBcThumbnailBrowser.h"
#include "EmptyView.h"
#include "FilterBarView.h"
#include "IBmApplication.h"
#include "LightboxInforBar.h"
#include "Look.h"
#include "ThumbnailBrowserScrollView.h"

#include <QAccessible>
#include <QClipboard>
#include <QDialog>
#include <QDrag>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>
#include <QTimer>
#include <QUrl>

#include <filesystem>

namespace {

// What the view asks of the program.
class Application : public IBmApplication
{
public:
    void _checkCommandUI() override {}
    BfViewDevelopment* getBfViewDevelopment() override { return nullptr; }
    QByteArray getcolorspace() override { return {}; }
    QAction* GetCommandAction(BmCommand) override { return nullptr; }
    void changeViewMode(int viewMode, bool) override { m_viewMode = viewMode; }
    void OpenFiles(const QStringList&, const QString&) override {}

    int m_viewMode = 0;
};

// Ten pictures in rows of four, or as a strip. They are named a to j.
class GridThreads : public BrowserCore
{
protected:
    GridThreads()
    {
        for (char name = 'a'; name <= 'j'; ++name)
            (void)WritePicture((std::string("pictures/") + name + ".JPG").c_str(), 204, 152);
        BfSetMainThreadWaker([] { CallOnMainThread(qApp, BfRunWaitingCalls); });
        m_grid.setFilterBar(&m_filterBar);
        m_grid.setFullScreen(true);
        m_area.resize(1012, 612);
        m_area.show();
        Open(m_folder / "pictures");
    }
    ~GridThreads() override
    {
        BfSetMainThreadWaker({});
        BfSetThumbnailLayout(false);
    }

    // Opens a folder, and waits for the thumbnails of the first two rows.
    void Open(const XpString& folder)
    {
        m_browser.SetFolder(folder);
        WaitFor([&] {
            const auto items = m_browser.GetDisplayedItems();
            return items->size() == 10 &&
                   std::all_of(items->begin(), items->begin() + 8,
                               [](const auto& item) { return item->GetPreview() || item->m_bBroken; });
        });
        QTest::qWait(1);
    }

    std::string GetNames(const BcThumbnailItems& items) const
    {
        std::string names;
        for (const auto& item : items)
            names += std::string(item->GetFileName()).substr(0, 1);
        return names;
    }
    // The current picture, and the selected ones in their order.
    std::string GetState() const
    {
        return GetNames({m_browser.GetCurrentItem()}) + ":" + GetNames(m_browser.GetSelectedItems());
    }

    // Returns where the middle of this picture is in the view as long as nothing is scrolled.
    static QPoint GetMiddle(char name)
    {
        const int index = name - 'a';
        return BfGetThumbnailLayout().isStrip ? QPoint(111 + 192 * index, 101)
                                              : QPoint(132 + 242 * (index % 4), 106 + 302 * (index / 4));
    }
    void Click(char name, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(&m_grid, Qt::LeftButton, modifiers, GetMiddle(name));
    }
    static QPoint GetCaption(char name) { return GetMiddle(name) + QPoint(0, 100); }
    void Send(QEvent::Type type, const QPoint& point, Qt::KeyboardModifiers modifiers = {},
              const QPointingDevice& device = *QPointingDevice::primaryPointingDevice())
    {
        QMouseEvent event(type, point, m_grid.mapToGlobal(point), Qt::LeftButton, Qt::LeftButton, modifiers,
                          &device);
        QApplication::sendEvent(&m_grid, &event);
    }
    void Drag(const QPoint& from, const std::vector<QPoint>& way, Qt::KeyboardModifiers modifiers = {},
              const QPointingDevice& device = *QPointingDevice::primaryPointingDevice())
    {
        Send(QEvent::MouseButtonPress, from, modifiers, device);
        for (const QPoint& point : way)
            Send(QEvent::MouseMove, point, modifiers, device);
        QTest::qWait(1);
        Send(QEvent::MouseButtonRelease, way.back(), modifiers, device);
    }

    Application m_application;
    FilterBarView m_filterBar;
    ThumbnailBrowserScrollView m_area;
    ThumbnailView& m_grid = *m_area.getThumbnailView();
    CBcThumbnailBrowser& m_browser = *m_grid.browserController();
};

constexpr int up = 256;
constexpr int down = 257;
constexpr int left = 258;
constexpr int right = 259;
constexpr int shift = 8;

} // namespace

TEST_F(GridThreads, SelectsWhatIsClicked)
{
    struct Step
    {
        char name;
        Qt::KeyboardModifiers modifiers;
    };
    struct Case
    {
        const char* name;
        std::vector<Step> clicks;
        const char* expected;
    };
    const Case cases[] = {
        {"one", {{'b', {}}}, "b:b"},
        {"another", {{'b', {}}, {'f', {}}}, "f:f"},
        {"range", {{'b', {}}, {'h', Qt::ShiftModifier}}, "b:bcdefgh"},
        {"range backwards", {{'h', {}}, {'b', Qt::ShiftModifier}}, "h:hgfedcb"},
        {"other range", {{'d', {}}, {'h', Qt::ShiftModifier}, {'b', Qt::ShiftModifier}}, "d:dcb"},
        {"some", {{'d', {}}, {'h', Qt::ControlModifier}, {'b', Qt::ControlModifier}}, "d:dhb"},
        {"one less", {{'d', {}}, {'h', Qt::ShiftModifier}, {'f', Qt::ControlModifier}}, "d:degh"},
        {"current one stays", {{'d', {}}, {'h', Qt::ControlModifier}, {'d', Qt::ControlModifier}}, "d:dh"},
        {"one of several", {{'b', {}}, {'d', Qt::ShiftModifier}, {'c', {}}}, "c:c"},
        {"current one of several", {{'b', {}}, {'d', Qt::ShiftModifier}, {'b', {}}}, "b:b"},
    };
    for (const Case& each : cases) {
        for (const Step& click : each.clicks)
            Click(click.name, click.modifiers);
        EXPECT_EQ(GetState(), each.expected) << each.name;
    }
    Click('h', Qt::ShiftModifier);
    QTest::mousePress(&m_grid, Qt::LeftButton, Qt::ShiftModifier, GetMiddle('d'));
    QTest::mouseRelease(&m_grid, Qt::LeftButton, {}, GetMiddle('d')); // the key was let go first
    EXPECT_EQ(GetState(), "b:bcd");
    QTest::mouseClick(&m_grid, Qt::LeftButton, {}, {250, 100}); // between two
    EXPECT_EQ(GetState(), "b:b");
}

// Whoever clicks a name and presses a key means that picture.
TEST_F(GridThreads, SelectsWhoseCaptionIsClicked)
{
    struct Case
    {
        const char* name;
        Qt::MouseButton button;
        Qt::KeyboardModifiers modifiers;
        char picture;
        const char* expected;
    };
    const Case cases[] = {
        {"alone", Qt::LeftButton, {}, 'f', "f:f"},
        {"up to it", Qt::LeftButton, Qt::ShiftModifier, 'h', "f:fgh"},
        {"one less", Qt::LeftButton, Qt::ControlModifier, 'g', "f:fh"},
        {"one more", Qt::LeftButton, Qt::ControlModifier, 'b', "f:fhb"},
        {"menu for all", Qt::RightButton, {}, 'h', "f:fhb"},
        {"one of them", Qt::LeftButton, {}, 'h', "h:h"},
        {"menu for another", Qt::RightButton, {}, 'b', "b:b"},
    };
    for (const Case& each : cases) {
        QTest::mouseClick(&m_grid, each.button, each.modifiers, GetCaption(each.picture));
        EXPECT_EQ(GetState(), each.expected) << each.name;
    }
    Drag(GetCaption('d'), {GetCaption('d') + QPoint(3, -2)}); // by a hand that isn't quite still
    EXPECT_EQ(GetState(), "d:d");
    Drag(GetCaption('a'), {GetMiddle('b')});
    EXPECT_EQ(GetState(), "a:ab");
    QTest::mouseClick(&m_grid, Qt::LeftButton, {}, GetMiddle('f') - QPoint(0, 80)); // above its frame
    EXPECT_EQ(GetState(), "a:a");
}

TEST_F(GridThreads, MovesAndExtendsWithTheArrowKeys)
{
    struct Case
    {
        const char* name;
        char from;
        std::vector<int> codes;
        const char* grid;
        const char* strip;
    };
    const Case cases[] = {
        {"down and right", 'a', {down, right}, "f:f", "c:c"},
        {"up and left", 'f', {up, left}, "a:a", "d:d"},
        {"not beyond the end", 'j', {right, down}, "j:j", "j:j"},
        {"not into an empty place", 'g', {down}, "g:g", "h:h"},
        {"three more", 'b', {right + shift, right + shift, right + shift}, "b:bcde", "b:bcde"},
        {"and back", 'b', {right + shift, right + shift, left + shift, left + shift}, "b:b", "b:b"},
        {"back and beyond", 'b', {right + shift, left + shift, left + shift}, "b:ba", "b:ba"},
        {"a row more", 'b', {down + shift}, "b:bcdef", "b:ba"},
        {"and back by a row", 'b', {down + shift, up + shift}, "b:b", "b:b"},
        {"a row before", 'f', {up + shift}, "f:fedcb", "f:fg"},
        {"no row more", 'g', {down + shift}, "g:g", "g:gf"},
    };
    for (const bool isStrip : {false, true}) {
        m_grid.setFullScreen(!isStrip);
        for (const Case& each : cases) {
            m_browser.SetCurrentItem(each.from - 'a');
            for (const int code : each.codes)
                m_grid.receiveKeyDown(code);
            EXPECT_EQ(GetState(), isStrip ? each.strip : each.grid) << each.name;
        }
    }
}

// Shift with an arrow takes away what it passes, also when others were clicked meanwhile.
TEST_F(GridThreads, ShrinksWhereTheUserLooks)
{
    Click('a');
    m_grid.receiveKeyDown(down + shift);
    Click('g', Qt::ControlModifier);
    Click('f', Qt::ControlModifier);
    EXPECT_EQ(GetState(), "a:abcdegf");
    m_grid.receiveKeyDown(up + shift);
    EXPECT_EQ(GetState(), "a:abg");
    for (const auto& item : *m_browser.GetDisplayedItems())
        EXPECT_EQ(item->m_bSelected, std::string("abg").find(GetNames({item})) != std::string::npos);
}

TEST_F(GridThreads, SelectsWithARubberBand)
{
    const QPoint corner(5, 5);
    m_browser.SetCurrentItem(9);
    Drag(corner, {GetMiddle('f'), corner + QPoint(9, 9)}); // it touches nothing any more
    EXPECT_EQ(GetState(), "j:j");
    Drag(corner, {GetMiddle('f'), GetMiddle('b')}); // what has left it is no longer selected
    EXPECT_EQ(GetState(), "a:ab");
    m_grid.receiveKeyDown(right + shift);
    EXPECT_EQ(GetState(), "a:abc");
    Drag({490, 290}, {GetMiddle('a')}); // to the upper left
    EXPECT_EQ(GetState(), "a:ab");
    Click('h');
    Drag(corner, {GetMiddle('f'), GetMiddle('b')}, Qt::ControlModifier); // adds to what is selected
    EXPECT_EQ(GetState(), "h:hab");
}

// As when a question has come while the button was held.
TEST_F(GridThreads, SelectsNothingMoreWhenItHasMissedTheRelease)
{
    Click('a');
    Send(QEvent::MouseButtonPress, GetCaption('a') + QPoint(0, 60));
    const QPoint place = GetMiddle('f');
    QMouseEvent move(QEvent::MouseMove, place, m_grid.mapToGlobal(place), Qt::NoButton, Qt::NoButton, {});
    QApplication::sendEvent(&m_grid, &move);
    EXPECT_EQ(GetState(), "a:a");
}

TEST_F(GridThreads, ScrollsWithARubberBandAtTheEdge)
{
    const QScrollBar& place = *m_area.verticalScrollBar();
    Send(QEvent::MouseButtonPress, {5, 5});
    Send(QEvent::MouseMove, {GetMiddle('b').x(), m_grid.height() - 1});
    WaitFor([&] { return place.value() == place.maximum(); });
    EXPECT_EQ(GetState(), "a:abefij");
    m_grid.scrollToCurrentItem(); // as keys do that change pictures
    EXPECT_EQ(GetState(), "a:abefij");
    Send(QEvent::MouseMove, {GetMiddle('b').x(), -100});
    WaitFor([&] { return place.value() == 0; });
    EXPECT_EQ(GetState(), "a:a");
    Send(QEvent::MouseMove, {GetMiddle('b').x(), m_grid.height() - 1});
    Send(QEvent::MouseButtonRelease, {GetMiddle('b').x(), m_grid.height() - 1});
    QTest::qWait(50);
    EXPECT_EQ(place.value(), 0);
}

// The question gets the release of the button.
TEST_F(GridThreads, EndsTheRubberBandWhenAQuestionOpens)
{
    const QScrollBar& place = *m_area.verticalScrollBar();
    Send(QEvent::MouseButtonPress, {5, 5});
    Send(QEvent::MouseMove, GetMiddle('b'));
    Send(QEvent::MouseMove, {GetMiddle('b').x(), m_grid.height() - 1});
    const std::string state = GetState();
    QDialog question;
    question.setModal(true);
    question.show();
    bool isLater = false;
    QTimer::singleShot(100, &question, [&] { isLater = true; });
    WaitFor([&] { return isLater; });
    question.close();
    Send(QEvent::MouseMove, GetMiddle('d'));
    EXPECT_EQ(GetState(), state);
    EXPECT_EQ(place.value(), 0);
}

TEST_F(GridThreads, DragsTheSelectedFiles)
{
    QStringList files;
    QObject::connect(&m_grid, &ThumbnailView::DragEnded, [&] {
        for (const QUrl& url : m_grid.findChild<QDrag*>()->mimeData()->urls())
            files << url.fileName();
    });
    Click('c');
    Click('a', Qt::ControlModifier);
    WaitFor([&] {
        Drag(GetMiddle('a'), {GetMiddle('a') + QPoint(4, 4), GetMiddle('b')});
        return !files.isEmpty(); // when the picture to hold is there
    });
    EXPECT_EQ(files, QStringList({"c.JPG", "a.JPG"}));
    EXPECT_EQ(GetState(), "c:ca");
    files.clear();
    Drag(GetMiddle('a'), {GetMiddle('b')}, Qt::ControlModifier); // to copy them
    EXPECT_EQ(files, QStringList({"c.JPG", "a.JPG"}));
    EXPECT_EQ(GetState(), "c:ca");

    files.clear();
    const QPointingDevice pen("", 0, QInputDevice::DeviceType::Stylus, QPointingDevice::PointerType::Pen,
                              QInputDevice::Capability::Position, 1, 1);
    Drag(GetMiddle('a'), {GetMiddle('b')}, {}, pen);
    EXPECT_EQ(files, QStringList({"c.JPG", "a.JPG"}));

    files.clear();
    // As when the program was busy during a click, and the hand not quite still.
    Send(QEvent::MouseButtonPress, GetMiddle('a'));
    Send(QEvent::MouseMove, GetMiddle('b'));
    Send(QEvent::MouseButtonRelease, GetMiddle('b'));
    QTest::qWait(10);
    EXPECT_EQ(files, QStringList());
    EXPECT_EQ(GetState(), "c:ca");
    // A key has selected another picture than the one that is held: neither is dragged.
    Send(QEvent::MouseButtonPress, GetMiddle('a'));
    m_grid.receiveKeyDown(right);
    Send(QEvent::MouseMove, GetMiddle('b'));
    QTest::qWait(10);
    EXPECT_EQ(files, QStringList());
    Send(QEvent::MouseButtonRelease, GetMiddle('b'));
    // Escape ends the drag, also before it begins.
    m_area.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&m_area));
    Send(QEvent::MouseButtonPress, GetMiddle('a'));
    Send(QEvent::MouseMove, GetMiddle('b'));
    QTest::keyClick(&m_area, Qt::Key_Escape);
    QTest::qWait(10);
    EXPECT_EQ(files, QStringList());
    Send(QEvent::MouseButtonRelease, GetMiddle('b'));

    Click('c');
    Click('a', Qt::ControlModifier);
    m_grid.CopySelectedFiles();
    EXPECT_EQ(QApplication::clipboard()->mimeData()->urls().size(), 2);
    for (const char* const type : {"x-special/gnome-copied-files", "x-special/mate-copied-files"}) {
        const QByteArray list = QApplication::clipboard()->mimeData()->data(type);
        EXPECT_TRUE(list.startsWith("copy\nfile:///") && list.endsWith("/a.JPG")) << type << list.data();
    }
}

TEST_F(GridThreads, ScrollsWithAFinger)
{
    const std::unique_ptr<QPointingDevice> screen(QTest::createTouchDevice());
    int dragCount = 0;
    QObject::connect(&m_grid, &ThumbnailView::DragEnded, [&] { ++dragCount; });
    const auto swipe = [&](const QPoint& from, const QPoint& to) {
        QTest::touchEvent(&m_grid, screen.get()).press(0, from);
        for (int i = 1; i <= 10; ++i) {
            QTest::touchEvent(&m_grid, screen.get()).move(0, from + (to - from) * i / 10);
            QTest::qWait(1);
        }
        QTest::touchEvent(&m_grid, screen.get()).release(0, to);
    };
    swipe(GetMiddle('f'), GetMiddle('b'));
    EXPECT_EQ(GetState(), "f:f");
    EXPECT_GT(m_area.verticalScrollBar()->value(), 200);
    m_grid.setFullScreen(false);
    m_area.resize(600, 274);
    QTest::qWait(300); // touches that come sooner are meant for what was there before
    m_area.horizontalScrollBar()->setValue(0);
    swipe(GetMiddle('c'), GetMiddle('a'));
    EXPECT_EQ(m_area.horizontalScrollBar()->value(), 2 * 192);
    swipe(GetMiddle('a'), GetMiddle('a')); // what is there now
    EXPECT_EQ(GetState(), "c:c");
    EXPECT_EQ(dragCount, 0);
}

TEST_F(GridThreads, OpensOnlyAPictureThatIsDoubleClicked)
{
    const auto doubleClick = [&](const QPoint& point) {
        QTest::mouseClick(&m_grid, Qt::LeftButton, {}, point);
        QTest::mouseDClick(&m_grid, Qt::LeftButton, {}, point);
        QTest::mouseRelease(&m_grid, Qt::LeftButton, {}, point);
        return std::exchange(m_application.m_viewMode, 0);
    };
    EXPECT_EQ(doubleClick(GetMiddle('b')), BF_VIEW_MODE_EDIT);
    EXPECT_EQ(GetState(), "b:b");
    EXPECT_EQ(doubleClick(GetCaption('c')), 0);
    EXPECT_EQ(GetState(), "c:c");
    EXPECT_EQ(doubleClick({30 + 37 + 6, 30 + 152 + 19 + 75 + 6}), 0); // a star
    EXPECT_EQ(doubleClick({250, 100}), 0);
}

TEST_F(GridThreads, RatesWithTheLeftButtonOnly)
{
    const BcThumbnailItem& item = *m_browser.GetItem(1);
    const QPoint thirdStar(30 + 242 + 37 + 2 * 15 + 6, 30 + 152 + 19 + 75 + 6);
    const QPoint greenLabel(30 + 242 + 142 + 15 + 6, thirdStar.y());
    QTest::mouseClick(&m_grid, Qt::RightButton, {}, thirdStar);
    EXPECT_EQ(item.GetRating(), 0);
    Click('a');
    QTest::mouseClick(&m_grid, Qt::LeftButton, {}, thirdStar);
    QTest::mouseClick(&m_grid, Qt::LeftButton, {}, greenLabel);
    EXPECT_EQ(item.GetRating(), 3);
    EXPECT_EQ(item.GetLabels(), 2);
    QTest::mouseClick(&m_grid, Qt::LeftButton, {}, thirdStar);
    EXPECT_EQ(item.GetRating(), 2);
    EXPECT_EQ(GetState(), "a:a");
    // A right click prepares the menu.
    QTest::mouseClick(&m_grid, Qt::RightButton, {}, GetMiddle('b'));
    EXPECT_EQ(GetState(), "b:b");
}

TEST_F(GridThreads, ShowsTheCurrentPictureInBothLayouts)
{
    const QScrollBar& across = *m_area.horizontalScrollBar();
    const QScrollBar& along = *m_area.verticalScrollBar();
    EXPECT_TRUE(along.isVisible() && across.isVisible());
    m_browser.SetCurrentItem(5);
    m_grid.receiveKeyDown(down);
    EXPECT_EQ(along.value(), along.maximum());
    m_grid.setFullScreen(false);
    m_area.resize(600, 274);
    WaitFor([&] { return across.value() > 0; });
    EXPECT_TRUE(m_grid.rect().contains(GetMiddle('j') - QPoint(across.value(), 0)));
    // The wheel moves along the strip.
    const int before = across.value();
    QWheelEvent wheel(QPointF(50, 50), m_grid.mapToGlobal(QPointF(50, 50)), {}, {0, 120}, {}, {},
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(&m_grid, &wheel);
    EXPECT_LT(across.value(), before);
    m_grid.setFullScreen(true);
    m_area.resize(1012, 400);
    WaitFor([&] { return along.value() > 302; });
}

TEST_F(GridThreads, ShowsTheCurrentPictureInAnotherOrder)
{
    const QScrollBar& place = *m_area.verticalScrollBar();
    m_browser.SetSortKey(SORT_BY_NAME);
    m_browser.SetSortAscending(false);
    WaitFor([&] { return place.value() > 0; });
    m_browser.SetSortAscending(true);
    WaitFor([&] { return place.value() == 0; });
}

TEST_F(GridThreads, StaysWithTheCurrentPictureWhenOthersComeBeforeIt)
{
    const QScrollBar& place = *m_area.verticalScrollBar();
    m_browser.SetSortKey(SORT_BY_NAME);
    QTest::qWait(50);
    Click('b');
    // Rows of 4 pictures, of which two are seen at once.
    const auto add = [&](char first, int rows) {
        for (char name = first; name < first + 8; ++name)
            m_browser.AddFile(
                WritePicture((std::string("pictures/") + first + name + ".JPG").c_str(), 204, 152));
        WaitFor([&] { return place.maximum() > (rows - 2) * 280; });
        QTest::qWait(50);
    };
    add('0', 5);
    EXPECT_EQ(place.value(), 0) << "at its beginning, the user sees what comes";
    m_grid.receiveKeyDown(right);
    const int former = place.value();
    EXPECT_GT(former, 0);
    add('1', 7);
    WaitFor([&] { return place.value() > former; });
}

TEST_F(GridThreads, ShowsAllOfTheCurrentPictureWhenOthersPushItToTheEdge)
{
    m_grid.setFullScreen(false);
    m_area.resize(640, 274);
    QTest::qWait(50);
    WaitFor([&] { // on a busy computer, the first click may come before the pictures have their places
        Click('c');
        return GetState() == "c:c";
    });
    m_browser.SetSortKey(SORT_BY_NAME);
    QTest::qWait(50);
    EXPECT_EQ(m_area.horizontalScrollBar()->value(), 0);
    m_browser.AddFile(WritePicture("pictures/0.JPG", 204, 152));
    WaitFor([&] { return m_area.horizontalScrollBar()->value() > 0; });
}

TEST_F(GridThreads, MeansThePictureThatTheUserHasSeen)
{
    m_browser.SetSortKey(SORT_BY_NAME);
    const auto add = [&](const std::string& name) {
        (void)WritePicture(("pictures/" + name + ".JPG").c_str(), 204, 152);
        return [this, name] { return m_grid.GetItemOnScreen(0)->GetFileName() == XpString(name + ".JPG"); };
    };
    // New pictures have moved the others just before the click. On a busy computer, the click may come too
    // late, and is tried again.
    const auto clickAtOnce = [&](const std::string& name) {
        const auto seen = m_grid.GetItemOnScreen(1);
        WaitFor(add(name));
        m_grid.receiveKeyDown(right);                             // moves nothing below the pointer
        QTest::mouseMove(&m_grid, GetMiddle('b') + QPoint(1, 0)); // by a hand that isn't quite still
        Click('b');
        const bool isSeen = m_browser.GetCurrentItem() == seen;
        QTest::qWait(250);
        QTest::mouseDClick(&m_grid, Qt::LeftButton, {}, GetMiddle('b'));
        QTest::mouseRelease(&m_grid, Qt::LeftButton, {}, GetMiddle('b'));
        return isSeen && m_browser.GetCurrentItem() == seen;
    };
    EXPECT_TRUE(clickAtOnce("3") || clickAtOnce("2") || clickAtOnce("1"));

    QTest::qWait(1000);
    QTest::mouseMove(&m_grid, GetMiddle('c'));
    const auto isThere = add("0");
    QTest::qWait(300);
    EXPECT_FALSE(isThere());
    WaitFor([&, step = 0]() mutable { // also when the hand never rests
        QTest::mouseMove(&m_grid, GetMiddle('c') + QPoint(step = !step, 0));
        return isThere();
    });
}

TEST_F(GridThreads, GivesNothingToTheNextPictureWhenTheClickedOneHasJustGone)
{
    const QPoint thirdStar(30 + 37 + 2 * 15 + 6, 30 + 152 + 19 + 75 + 6);
    LightboxInforBar bar;
    bar.resize(800, 30);
    const QPoint thirdStarOfBar(746, 15);
    const auto clickAtOnce = [&] {
        const auto next = m_grid.GetItemOnScreen(1);
        std::filesystem::remove(m_grid.GetItemOnScreen(0)->GetPath().c_str());
        WaitFor([&] { return m_grid.GetItemOnScreen(0) == next; });
        bar.setCurrentThumbnailItem(next);
        QTest::mouseClick(&bar, Qt::LeftButton, {}, thirdStarOfBar);
        QTest::mouseClick(&m_grid, Qt::RightButton, {}, thirdStar);
        QContextMenuEvent menu(QContextMenuEvent::Mouse, thirdStar, m_grid.mapToGlobal(thirdStar));
        QApplication::sendEvent(&m_grid, &menu);
        const bool hasMenu = QApplication::activePopupWidget();
        if (hasMenu)
            QApplication::activePopupWidget()->close();
        QTest::mouseClick(&m_grid, Qt::LeftButton, {}, thirdStar);
        QTest::qWait(300);
        QTest::mouseDClick(&bar, Qt::LeftButton, {}, thirdStarOfBar);
        QTest::mouseDClick(&m_grid, Qt::LeftButton, {}, thirdStar);
        QTest::mouseRelease(&m_grid, Qt::LeftButton, {}, thirdStar);
        return !hasMenu && next->GetRating() == 0;
    };
    EXPECT_TRUE(clickAtOnce() || clickAtOnce() || clickAtOnce());
}

TEST_F(GridThreads, SkipsNoPictureWhenTheCurrentOneHasJustGone)
{
    const auto pressAtOnce = [&] {
        m_browser.SetCurrentItem(0);
        const auto next = m_grid.GetItemOnScreen(1);
        std::filesystem::remove(m_grid.GetItemOnScreen(0)->GetPath().c_str());
        WaitFor([&] { return m_grid.GetItemOnScreen(0) == next; });
        m_grid.receiveKeyDown(right);
        return m_browser.GetCurrentItem() == next;
    };
    EXPECT_TRUE(pressAtOnce() || pressAtOnce() || pressAtOnce());
}

// However soon the second click comes, it counts as the first one for what the user has gone to.
TEST_F(GridThreads, MeansWhatTheUserHasGoneToBetweenTwoClicks)
{
    QScrollBar& place = *m_area.verticalScrollBar();
    struct Case
    {
        const char* name;
        std::function<void()> step;
        const char* expected;
    };
    const Case cases[] = {
        {"by the wheel", [&] { place.triggerAction(QAbstractSlider::SliderToMaximum); }, "e:e"},
        {"by an arrow that scrolls",
         [&] {
             m_grid.receiveKeyDown(down);
             m_grid.receiveKeyDown(down);
         },
         "e:e"},
        {"by an arrow that doesn't", [&] { m_grid.receiveKeyDown(right); }, "a:a"},
        {"by a key that changes what is current",
         [&] {
             m_browser.SetCurrentItem(9);
             m_grid.scrollToCurrentItem();
         },
         "e:e"},
    };
    QTest::qWait(300); // the pictures have just come
    for (const Case& each : cases) {
        place.setValue(0);
        Click('a');
        each.step();
        Send(QEvent::MouseButtonDblClick, GetMiddle('a'));
        Send(QEvent::MouseButtonRelease, GetMiddle('a'));
        EXPECT_EQ(GetState(), each.expected) << each.name;
        EXPECT_EQ(m_application.m_viewMode, 0) << each.name;
        Send(QEvent::MouseButtonPress, GetMiddle('a')); // the toolkit counts anew after two
        Send(QEvent::MouseButtonRelease, GetMiddle('a'));
        EXPECT_EQ(std::exchange(m_application.m_viewMode, 0), BF_VIEW_MODE_EDIT) << each.name;
    }
}

// Otherwise the next click would hit other pictures than those with which the user works.
TEST_F(GridThreads, StaysWhereTheUserHasScrolledWhenPicturesComeBefore)
{
    const auto addRow = [&](const char* names) {
        const int loaded = m_browser.GetFolderStatus().loaded;
        m_browser.KeepStill(true); // so that all come at once
        for (const char* name = names; *name; ++name)
            (void)WritePicture((std::string("pictures/") + *name + ".JPG").c_str(), 204, 152);
        WaitFor([&] { return m_browser.GetFolderStatus().loaded == loaded + 4; });
        m_browser.KeepStill(false);
        WaitFor([&] { return m_browser.GetFolderStatus().displayed == loaded + 4; });
        QTest::qWait(100);
    };
    addRow("klmn");
    m_area.verticalScrollBar()->triggerAction(QAbstractSlider::SliderToMaximum);
    const auto seen = m_grid.GetItemOnScreen(0);
    const QRect place = m_grid.GetPlaceOnScreen(0);
    addRow("0123");
    EXPECT_EQ(m_grid.GetItemOnScreen(0), seen);
    EXPECT_EQ(m_grid.GetPlaceOnScreen(0), place);
}

TEST_F(GridThreads, KeepsWhatAMenuIsFor)
{
    Click('a');
    QTest::qWait(1000);
    QMenu menu;
    menu.addAction("");
    menu.popup({});
    std::filesystem::remove((m_folder / "pictures/a.JPG").c_str());
    QTest::qWait(1500);
    EXPECT_EQ(GetState(), "a:a");
    menu.close();
    WaitFor([&] { return GetState() == "b:b"; });
}

// Another program has renamed the current picture, or the user has saved it under another name.
TEST_F(GridThreads, ShowsWhatIsCurrentInsteadOfThePictureThatWas)
{
    const QScrollBar& place = *m_area.verticalScrollBar();
    Click('b');
    m_browser.AddFile(WritePicture("pictures/z.JPG", 204, 152), m_folder / "pictures/b.JPG");
    WaitFor([&] { return GetState() == "z:z" && place.value() > 0; });
}

TEST_F(GridThreads, ReturnsToThePlaceInAFolderThatIsReadAgain)
{
    m_browser.SetCurrentItem(9);
    m_browser.SetFolder(m_folder / "pictures");
    WaitFor([&] { return m_area.verticalScrollBar()->value() > 0; });
    EXPECT_EQ(GetState(), "j:j");
}

TEST_F(GridThreads, PaintsWhatIsKnownOfAPicture)
{
    m_folder.Write("pictures/b.JPG", "no picture");
    Open(m_folder / "pictures");
    Click('c', Qt::ControlModifier);
    const auto getColor = [&](int x, int y) { return m_area.grab().toImage().pixelColor(x, y); };
    // The middle of a picture that is brighter to the right.
    WaitFor([&] { return std::abs(getColor(132, 106).red() - 125) < 5; });
    EXPECT_EQ(getColor(30 - 7, 106), Look::selectionFrame); // of the current one
    EXPECT_EQ(getColor(30 + 242 * 2 - 10, 106), Look::selectionFrame);
    EXPECT_EQ(getColor(30 + 242 * 2 - 7, 106), Look::canvas);
    EXPECT_EQ(getColor(30 + 242 + 5, 30 + 5), Look::canvas); // of the broken one
}

TEST_F(GridThreads, TellsScreenReadersWhatIsSeen)
{
    QAccessibleInterface* const grid = QAccessible::queryAccessibleInterface(&m_grid);
    const auto getName = [&](int index) { return grid->child(index)->text(QAccessible::Name); };
    EXPECT_EQ(grid->childCount(), 8);
    EXPECT_EQ(getName(1), "b.JPG");
    m_browser.GetItem(1)->SetRating(3);
    m_browser.GetItem(1)->SetLabels(4);
    EXPECT_EQ(getName(1), "b.JPG, Three stars, Red label");
    Click('b');
    EXPECT_TRUE(grid->child(1)->state().selected);
    EXPECT_EQ(grid->focusChild(), grid->child(1));
    const QPoint middle = m_grid.mapToGlobal(GetMiddle('c'));
    EXPECT_EQ(grid->childAt(middle.x(), middle.y()), grid->child(2));
    EXPECT_EQ(grid->indexOfChild(grid->child(2)), 2);
}

TEST_F(GridThreads, SaysWhyThereIsNothing)
{
    auto& empty = *m_area.findChild<EmptyView*>();
    EXPECT_FALSE(empty.isVisible());
    m_browser.SetFilter(FILTER_RATING_EXACT_5);
    WaitFor([&] { return empty.isVisible(); });
    empty.findChild<QPushButton*>()->click();
    WaitFor([&] { return !empty.isVisible(); });
    EXPECT_EQ(m_browser.GetItemCount(), 10);
    m_browser.SetFolder(m_folder / "missing");
    WaitFor([&] { return empty.isVisible(); });
    EXPECT_FALSE(empty.findChild<QPushButton*>()->isVisible());
    m_browser.SetFolder(""); // as at the start, until the disk of the last folder is awake
    WaitFor([&] { return !empty.isVisible(); });
}

TEST(ThumbnailCell, LeavesOutTheMiddleOfLongCaptions)
{
    const QString text = "0123456789012345678901234567890123456789";
    struct Case
    {
        const char* name;
        double place;
        QString expected;
    };
    const Case cases[] = {
        {"a little too long", 30, "012345678901...7890123456789"},
        {"hardly any place", 3, "..."},
    };
    for (const Case& each : cases)
        EXPECT_EQ(ThumbnailCell::Shorten(text, 40, each.place), each.expected) << each.name;
}
