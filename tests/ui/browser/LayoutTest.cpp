#include "BcFolderViewController.h"
#include "BcLbViewController.h"
#include "BcOutlineView.h"
#include "BfOperationSettings.h"
#include "BrowserCore.h"
#include "CBcThumbnailBrowser.h"
#include "EmptyView.h"
#include "FilterBarView.h"
#include "FolderView.h"
#include "IBmApplication.h"
#include "LightboxInforBar.h"
#include "LightboxView.h"
#include "LightboxViewController.h"
#include "Texts.h"
#include "ThumbnailBrowserScrollView.h"
#include "ThumbnailView.h"
#include "XpFileQueries.h"

#include <QAction>
#include <QContextMenuEvent>
#include <QDragEnterEvent>
#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>
#include <QPushButton>
#include <QScrollBar>
#include <QSplitter>

#include <filesystem>

namespace {

class BrowserThreads : public BrowserCore
{
protected:
    // The user's pictures, which are shown at first.
    struct Pictures
    {
        explicit Pictures(const BrowserThreads& test)
        {
            (void)test.WritePicture("home/me/Pictures/a.JPG", 300, 200);
            (void)test.WritePicture("home/me/Pictures/b.JPG", 300, 200);
            std::filesystem::create_directories((test.m_folder / "home/me/Pictures/sent").c_str());
        }
    };

    void Show(int viewMode, const QSize& size)
    {
        BfChangeViewMode(viewMode);
        m_view.resize(size);
        m_view.show();
        m_view.updateView();
        QTest::qWait(1);
    }
    // Returns nothing for a part that isn't seen.
    template <class Part>
    QRect GetPlace() const
    {
        const auto& part = *m_view.findChild<Part*>();
        return part.isVisible() ? QRect(part.mapTo(&m_view, QPoint()), part.size()) : QRect();
    }
    // Drags the line between the folders and the pictures.
    void DragLine(int x)
    {
        QWidget& line = *m_view.findChild<QSplitter*>()->handle(1);
        const auto send = [&](QEvent::Type type, int to) {
            const QPointF point = line.mapFrom(&m_view, QPointF(to, 400));
            QMouseEvent event(type, point, m_view.mapToGlobal(QPointF(to, 400)), Qt::LeftButton,
                              Qt::LeftButton, {});
            QApplication::sendEvent(&line, &event);
        };
        send(QEvent::MouseButtonPress, line.x());
        send(QEvent::MouseMove, x);
        send(QEvent::MouseButtonRelease, x);
    }
    void WaitForPictures(int count)
    {
        WaitFor([&] { return BfGetThumbnailBrowser()->GetItemCount() == count; });
    }

    // Adds more pictures than the grid can show. The browser sees them come one by one, and doesn't read the
    // folder again later.
    void AddPictures()
    {
        WaitForPictures(2);
        for (int i = 0; i < 20; ++i)
            (void)WritePicture(("home/me/Pictures/c" + std::to_string(i) + ".JPG").c_str(), 30, 20);
        WaitForPictures(22);
        const QScrollBar& place = *m_view.findChild<ThumbnailBrowserScrollView*>()->verticalScrollBar();
        WaitFor([&] { return place.maximum() > 1000; });
    }

    std::atomic<bool>& m_isTreeHidden = BfGetFolderViewController()->m_bFolderViewHidden;
    std::atomic<bool>& m_isStripHidden = BfGetFolderViewController()->m_bThumbnailViewHidden;
    const Pictures m_pictures{*this};
    LightboxViewController m_view;
};

// Has the same action for all commands.
class Application : public IBmApplication
{
public:
    void _checkCommandUI() override {}
    BfViewDevelopment* getBfViewDevelopment() override { return nullptr; }
    QByteArray getcolorspace() override { return {}; }
    QAction* GetCommandAction(BmCommand) override { return &m_action; }
    void changeViewMode(int, bool) override {}
    void OpenFiles(const QStringList&, const QString&) override {}

private:
    QAction m_action{"Rotate"};
};

} // namespace

// The folder of the last time may lie on a disk that is ready later than the program.
TEST_F(BrowserThreads, StayWithThePictureThatIsEditedOrRated)
{
    CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    const std::function<void()> uses[] = {
        [&] { browser.ReturnFrom(m_home + "/Pictures/b.JPG"); },
        [&] {
            browser.ReturnFrom(m_home + "/Pictures/a.JPG");
            browser.ApplyRatingToSelection(3);
        },
    };
    const std::filesystem::path late = (m_folder / "late").c_str();
    for (const std::function<void()>& use : uses) {
        std::filesystem::remove(late);
        m_view.expandFolder(late.c_str());
        QTest::qWait(200);
        WaitForPictures(2);
        use();
        std::filesystem::create_directory(late);
        QTest::qWait(100);
        EXPECT_EQ(BfGetFolderViewController()->GetFolder(), m_home + "/Pictures");
    }
}

TEST_F(BrowserThreads, GivesEachPartItsPlace)
{
    struct Case
    {
        const char* name;
        int viewMode;
        int width;
        bool isTreeHidden;
        bool isStripHidden;
        int treeWidth;
        int previewHeight;
        int gridTop;
    };
    constexpr int grid = BF_VIEW_MODE_THUMBNAIL;
    constexpr int lightbox = BF_VIEW_MODE_LIGHTBOX;
    const Case cases[] = {
        {"grid", grid, 1440, false, false, 300, 0, 30},
        {"grid without strip", grid, 1440, false, true, 300, 0, 30},
        {"lightbox", lightbox, 1440, false, false, 300, 800 - 292 - 30, 800 - 292 + 30},
        {"preview alone", lightbox, 1440, false, true, 300, 800 - 30, 0},
        {"without folders", lightbox, 1440, true, false, 0, 800 - 292 - 30, 800 - 292 + 30},
        {"folders again", grid, 1440, false, false, 300, 0, 30},
        {"narrow", grid, 900, false, false, 900 - 720 - 1, 0, 30},
        {"wide again", grid, 1440, false, false, 300, 0, 30},
    };
    WaitForPictures(2); // a folder that is chosen later would show the strip
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        m_isTreeHidden = each.isTreeHidden;
        m_isStripHidden = each.isStripHidden;
        Show(each.viewMode, {each.width, 800});
        const int left = each.treeWidth ? each.treeWidth + 1 : 0;
        EXPECT_EQ(GetPlace<FolderView>().width(), each.treeWidth);
        const QRect preview = GetPlace<LightboxView>();
        EXPECT_EQ(preview.height(), each.previewHeight);
        if (each.previewHeight) {
            EXPECT_EQ(preview.topLeft(), QPoint(left, 0));
            EXPECT_EQ(GetPlace<LightboxInforBar>(), QRect(left, each.previewHeight, each.width - left, 30));
        }
        const QRect pictures = GetPlace<ThumbnailBrowserScrollView>();
        if (each.gridTop) {
            EXPECT_EQ(pictures, QRect(left, each.gridTop, each.width - left, 800 - each.gridTop));
            EXPECT_EQ(GetPlace<FilterBarView>().bottomLeft(), QPoint(left, each.gridTop - 1));
        } else {
            EXPECT_TRUE(pictures.isEmpty());
        }
    }
}

TEST_F(BrowserThreads, HidesFoldersThatAreDraggedNarrow)
{
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    DragLine(100);
    EXPECT_EQ(GetPlace<FolderView>().width(), 100);
    DragLine(25);
    EXPECT_TRUE(m_isTreeHidden);
    EXPECT_TRUE(GetPlace<FolderView>().isEmpty());
    m_isTreeHidden = false;
    m_view.updateView();
    EXPECT_EQ(GetPlace<FolderView>().width(), 300);

    // The window became narrow in the edit layout.
    m_view.hide();
    Show(BF_VIEW_MODE_THUMBNAIL, {730, 800});
    EXPECT_TRUE(m_isTreeHidden);
    EXPECT_TRUE(GetPlace<FolderView>().isEmpty());
}

TEST_F(BrowserThreads, ShowsTheFoldersAgainWhenThereIsRoom)
{
    struct Case
    {
        const char* name;
        int width;
        bool isToggled; // by the user
        int treeWidth;
    };
    const Case cases[] = {
        {"too narrow", 750, false, 0},          {"wide again", 1440, false, 200},
        {"too narrow again", 750, false, 0},    {"wanted there", 750, true, 0},
        {"wanted once more", 750, true, 0},     {"a little room", 800, false, 800 - 720 - 1},
        {"all room", 1440, false, 200},         {"hidden by the user", 1440, true, 0},
        {"narrow without them", 750, false, 0}, {"wide without them", 1440, false, 0},
        {"shown by the user", 1440, true, 300},
    };
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    DragLine(200);
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        if (each.isToggled)
            m_isTreeHidden = !m_isTreeHidden;
        Show(BF_VIEW_MODE_THUMBNAIL, {each.width, 800});
        EXPECT_EQ(GetPlace<FolderView>().width(), each.treeWidth);
        EXPECT_EQ(m_isTreeHidden, each.treeWidth == 0);
    }
}

TEST_F(BrowserThreads, ShowsTheCurrentPictureLarge)
{
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    WaitForPictures(2);
    const auto getShown = [] {
        const XpSharedPtr<BcLbDocument> document = BfGetLightboxViewController()->GetDocument();
        return document ? document->GetFilePath() : XpString();
    };
    constexpr int right = 259;
    m_view.receiveKeyDown(right);
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    WaitFor([&] { return getShown() == m_home + "/Pictures/b.JPG"; });
    BfGetThumbnailBrowser()->SetFilter(FILTER_RATING_EXACT_5); // there is none
    WaitFor([&] { return getShown().IsEmpty(); });
    BfGetThumbnailBrowser()->ClearFilter();
    WaitFor([&] { return getShown() == m_home + "/Pictures/b.JPG"; });

    // Zooming is for the lightbox only, and for a picture that is there.
    constexpr int zoomIn = 271;
    const auto getLayout = [] { return BfGetLightboxViewController()->GetDocument()->GetLayout(); };
    const auto getZoom = [&] { return getLayout().zoom; };
    WaitFor([&] { return getLayout().imageSize.w > 0; });
    m_view.receiveKeyDown(zoomIn);
    EXPECT_EQ(getZoom(), 200);
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    m_view.receiveKeyDown(zoomIn);
    EXPECT_EQ(getZoom(), 200);
}

// Otherwise the next key would change other pictures, which nobody sees.
TEST_F(BrowserThreads, ComesToTheLightboxWithTheShownPictureAlone)
{
    constexpr int shiftRight = 267;
    constexpr int grid = BF_VIEW_MODE_THUMBNAIL;
    constexpr int lightbox = BF_VIEW_MODE_LIGHTBOX;
    struct Case
    {
        const char* name;
        int viewMode;
        bool isStripHidden;
        size_t selected; // at first, and after a key that selects another one
        size_t extended;
    };
    const Case cases[] = {
        {"grid", grid, false, 1, 2},
        {"lightbox", lightbox, false, 1, 2},
        {"folders hidden there", lightbox, false, 2, 2},
        {"edit", BF_VIEW_MODE_EDIT, false, 2, 2},
        {"lightbox again", lightbox, false, 1, 2},
        {"without strip", lightbox, true, 1, 1},
        {"with strip", lightbox, false, 1, 2},
        {"grid again", grid, true, 2, 2},
        {"lightbox without strip", lightbox, true, 1, 1},
    };
    WaitForPictures(2);
    const auto countSelected = [] { return BfGetThumbnailBrowser()->GetSelectedItems().size(); };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        m_isStripHidden = each.isStripHidden;
        Show(each.viewMode, {1440, 800});
        EXPECT_EQ(countSelected(), each.selected);
        m_view.receiveKeyDown(shiftRight);
        EXPECT_EQ(countSelected(), each.extended);
    }
}

TEST_F(BrowserThreads, SaysInThePreviewThatNothingIsLeftWhenTheStripIsHidden)
{
    WaitForPictures(2);
    m_isStripHidden = true;
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    const auto getButton = [&]() -> QPushButton* {
        const auto buttons = m_view.findChildren<QPushButton*>();
        const auto found = std::ranges::find_if(buttons, [](const QPushButton* button) {
            return button->isVisible() && button->text() == "Clear filter";
        });
        return found != buttons.end() ? *found : nullptr;
    };
    EXPECT_FALSE(getButton());
    BfGetThumbnailBrowser()->SetFilter(FILTER_RATING_EXACT_5);
    WaitFor(getButton);
    EXPECT_TRUE(GetPlace<LightboxView>().isEmpty());
    QTest::mouseClick(getButton(), Qt::LeftButton);
    WaitFor([&] { return !getButton() && !GetPlace<LightboxView>().isEmpty(); });
    // The next keys are not for the folders.
    EXPECT_EQ(m_view.focusWidget(), m_view.findChild<LightboxView*>()->parentWidget());
    EXPECT_EQ(BfGetThumbnailBrowser()->GetItemCount(), 2);
}

TEST_F(BrowserThreads, SaysWhyAPictureIsNotShown)
{
    m_folder.Write("home/me/Pictures/c.JPG", "no picture");
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    WaitForPictures(3);
    const CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    WaitFor([&] { return browser.GetItem(2)->m_bBroken.load(); });
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    const EmptyView& reason = *m_view.findChild<LightboxView*>()->findChild<EmptyView*>();
    for (const bool isBroken : {true, false}) {
        BfGetThumbnailBrowser()->SetCurrentItem(isBroken ? 2 : 0);
        WaitFor([&] { return reason.isVisible() == isBroken; });
    }
    const auto texts = reason.findChildren<QLabel*>();
    EXPECT_TRUE(std::ranges::any_of(
        texts, [](const QLabel* text) { return text->text() == "“c.JPG” could not be read as a picture"; }));
}

TEST_F(BrowserThreads, SaysThatAPictureIsIncomplete)
{
    const XpString path = WritePicture("home/me/Pictures/c.JPG");
    std::filesystem::resize_file(path.c_str(), std::filesystem::file_size(path.c_str()) / 2);
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    WaitForPictures(3);
    const auto isSaid = [&] {
        return std::ranges::any_of(m_view.findChildren<QLabel*>(), [](const QLabel* text) {
            return text->isVisible() && text->text().startsWith("A part of “c.JPG” is missing");
        });
    };
    for (const bool isIncomplete : {true, false}) {
        BfGetThumbnailBrowser()->SetCurrentItem(isIncomplete ? 2 : 0);
        WaitFor([&] { return isSaid() == isIncomplete; });
    }
}

TEST_F(BrowserThreads, KeepsItsPlaceWhenTheFolderIsReadAgain)
{
    constexpr int down = 257;
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    AddPictures();
    const QScrollBar& place = *m_view.findChild<ThumbnailBrowserScrollView*>()->verticalScrollBar();
    QTest::keyClick(&m_view, Qt::Key_End);
    EXPECT_EQ(place.value(), place.maximum());
    QTest::keyClick(&m_view, Qt::Key_Home);
    EXPECT_EQ(place.value(), 0);
    for (int row = 0; row < 5; ++row)
        m_view.receiveKeyDown(down);
    const XpSharedPtr<BcThumbnailItem> current = BfGetThumbnailBrowser()->GetCurrentItem();
    EXPECT_GT(place.value(), 0);

    m_view.RefreshFolders();
    // There is no current picture until this one is read.
    WaitFor([&] {
        const XpSharedPtr<BcThumbnailItem> found = BfGetThumbnailBrowser()->GetCurrentItem();
        return found && found != current && found->GetPath() == current->GetPath() && place.value() > 0;
    });
}

TEST_F(BrowserThreads, ReturnsFromTheLightboxToWhereTheGridWas)
{
    constexpr int former = 100;
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    AddPictures();
    BfGetThumbnailBrowser()->SetCurrentItem(6); // in the second row
    QScrollBar& place = *m_view.findChild<ThumbnailBrowserScrollView*>()->verticalScrollBar();
    for (const bool isStripHidden : {false, true}) {
        SCOPED_TRACE(isStripHidden);
        place.setValue(former);
        m_isStripHidden = isStripHidden;
        Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
        Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
        EXPECT_EQ(place.value(), former);
    }
}

TEST_F(BrowserThreads, KeepsTheCurrentPictureInTheStripOfASmallerWindow)
{
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    AddPictures();
    BfGetThumbnailBrowser()->SetCurrentItem(10);
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    m_view.resize(1040, 800);
    const auto& strip = *m_view.findChild<ThumbnailView*>();
    int index = 0;
    while (strip.GetItemOnScreen(index) != BfGetThumbnailBrowser()->GetCurrentItem())
        ASSERT_LT(++index, strip.GetCountOnScreen());
    EXPECT_LE(strip.GetPlaceOnScreen(index).right(), strip.width());
}

TEST_F(BrowserThreads, OpensAMenuWithTheRightButton)
{
    Application application;
    Show(BF_VIEW_MODE_LIGHTBOX, {1440, 800});
    for (QWidget* const part : {static_cast<QWidget*>(m_view.findChild<ThumbnailView*>()),
                                static_cast<QWidget*>(m_view.findChild<LightboxView*>())}) {
        const QPoint point(40, 40);
        QContextMenuEvent event(QContextMenuEvent::Mouse, point, part->mapToGlobal(point));
        QApplication::sendEvent(part, &event);
        const auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu) << part->metaObject()->className();
        EXPECT_FALSE(menu->isEmpty());
        QApplication::activePopupWidget()->close();
    }
}

// Anywhere else, the menu would seem to belong to another picture.
TEST_F(BrowserThreads, OpensTheMenuOfTheKeyAtTheCurrentPicture)
{
    Application application;
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    AddPictures();
    QScrollBar& place = *m_view.findChild<ThumbnailBrowserScrollView*>()->verticalScrollBar();
    place.setValue(place.maximum());
    auto& grid = *m_view.findChild<ThumbnailView*>();
    const QPoint middle = grid.rect().center();
    QContextMenuEvent event(QContextMenuEvent::Keyboard, middle, grid.mapToGlobal(middle));
    QApplication::sendEvent(&m_view, &event); // which has the keys at the start
    QWidget* const menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    EXPECT_EQ(grid.GetItemOnScreen(0), BfGetThumbnailBrowser()->GetCurrentItem());
    EXPECT_TRUE(grid.GetPlaceOnScreen(0).contains(grid.mapFromGlobal(menu->pos())));
    menu->close();
}

TEST_F(BrowserThreads, MovesAndCopiesPicturesThatAreDroppedOnAFolder)
{
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    WaitForPictures(2);
    auto& tree = *m_view.findChild<BcOutlineView*>();
    WaitFor([&] { return tree.selectionModel()->hasSelection(); });
    const QModelIndex pictures = tree.selectionModel()->selectedIndexes().front();
    tree.expand(pictures);
    WaitFor([&] { return tree.model()->rowCount(pictures) == 1; });
    const QModelIndex target = tree.model()->index(0, 0, pictures);

    const auto drop = [&](int picture, const QModelIndex& folder, bool isCopy) {
        emit tree.Dropped({BfGetThumbnailBrowser()->GetItem(picture)}, folder, isCopy);
        QTest::qWait(1);
        EXPECT_EQ(QApplication::activeModalWidget(), nullptr); // the drag is still going on
        emit m_view.findChild<ThumbnailView*>()->DragEnded();
    };
    const auto listFiles = [&] {
        std::string names;
        for (const char* name : {"a.JPG", "b.JPG", "sent/a.JPG", "sent/b.JPG"})
            if (XpIsFile(m_home + "/Pictures/" + name))
                names += std::string(name) + " ";
        return names;
    };
    drop(0, target, true);
    EXPECT_EQ(listFiles(), "a.JPG b.JPG sent/a.JPG ");
    drop(1, target, false);
    EXPECT_EQ(listFiles(), "a.JPG sent/a.JPG sent/b.JPG ");
    WaitForPictures(1);
    drop(0, pictures, false); // where it is
    EXPECT_EQ(listFiles(), "a.JPG sent/a.JPG sent/b.JPG ");
    EXPECT_EQ(BfGetThumbnailBrowser()->GetItemCount(), 1);
}

// A list of files from another program doesn't ask to move them.
TEST_F(BrowserThreads, TakesNoDropsFromOutside)
{
    Show(BF_VIEW_MODE_THUMBNAIL, {1440, 800});
    WaitForPictures(2);
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile(ToQString(m_home + "/Pictures/a.JPG"))});
    QDragEnterEvent event({20, 20}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(m_view.findChild<BcOutlineView*>()->viewport(), &event);
    EXPECT_FALSE(event.isAccepted());
}
