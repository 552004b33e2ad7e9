#include "FolderView.h"

#include "BcFolderViewController.h"
#include "BfConfiguration.h"
#include "BrowserCore.h"
#include "ChildProcess.h"
#include "FolderTree.h"
#include "XpPathText.h"

#include <QElapsedTimer>
#include <QSignalSpy>
#include <QTreeView>
#include <QWindow>

#include <filesystem>
#include <fstream>

namespace {

class FolderViewThreads : public BrowserCore
{
protected:
    FolderViewThreads()
    {
        for (const char* path : {"home/me/Pictures/2024/Alps", "home/me/Pictures/2025", "home/me/.hidden",
                                 "home/other", "card/DCIM/100ZOR", "disk"})
            std::filesystem::create_directories((m_folder / path).c_str());
        m_view.resize(300, 600);
        m_view.show();
    }

    std::vector<XpString> ListVolumes() const
    {
        std::vector<XpString> volumes{m_folder / "disk"};
        if (m_isCardThere)
            volumes.insert(volumes.begin(), m_folder / "card");
        return volumes;
    }

    static XpString GetShownFolder() { return BfGetFolderViewController()->GetFolder(); }
    QModelIndex GetSelected() const
    {
        const QModelIndexList selected = m_outline.selectionModel()->selectedIndexes();
        return selected.isEmpty() ? QModelIndex() : selected.front();
    }
    XpString GetSelectedFolder() const { return m_tree.GetPath(GetSelected()); }
    // Opens folders and waits until they are read.
    void Reveal(const char* path)
    {
        m_view.expandFolder(m_folder / path);
        WaitFor([&] { return GetSelectedFolder() == m_folder / path; });
    }
    void Click(const QModelIndex& index)
    {
        QTest::mouseClick(m_outline.viewport(), Qt::LeftButton, {}, m_outline.visualRect(index).center());
    }

    bool m_isCardThere = true;
    FolderTree& m_tree =
        *new FolderTree({[this] { return ListVolumes(); }, m_folder / "home", m_folder / "home/me"});
    FolderView m_view{&m_tree};
    QTreeView& m_outline = *m_view.findChild<QTreeView*>();
};

} // namespace

TEST(ListFolders, LeavesOutWhatIsNoFolderForPictures)
{
    const ScratchFolder folder;
    for (const char* path : {"b/inner", "a/.hidden", "c.app", "d/e.app", ".f"})
        std::filesystem::create_directories((folder / path).c_str());
    folder.Write("file.JPG", "picture");
    std::filesystem::create_directory_symlink((folder / "b").c_str(), (folder / "link").c_str());
    std::filesystem::create_directory_symlink((folder / "nowhere").c_str(), (folder / "loose").c_str());

    std::string found;
    for (const FolderOnDisk& each : ListFolders(folder.GetPath()).folders)
        found += std::string(XpGetFileName(each.path)) + (each.isLastFolder ? " " : "> ");
    EXPECT_EQ(found, "a b> d> link> ");
    EXPECT_TRUE(ListFolders(folder / "nowhere").folders.empty());
}

// Otherwise the tree would go on showing what was inside.
TEST(ListFolders, KnowsThatAFolderMayNotBeReadAnyMore)
{
    const ScratchFolder folder;
    const std::filesystem::path inside = (folder / "private").c_str();
    std::filesystem::create_directory(inside);
    std::filesystem::permissions(inside, std::filesystem::perms::none);
    ChildProcess user([&] {
        ChildProcess::GiveUpRoot();
        return int(ListFolders(inside.c_str()).time > std::chrono::steady_clock::time_point());
    });
    EXPECT_EQ(user.Wait(), 1);
}

TEST_F(FolderViewThreads, ShowTheFolderOfTheLastTime)
{
    struct Case
    {
        const char* stored;
        const char* shown;
        const char* selected;
    };
    const Case cases[] = {
        {"home/me/Pictures/2024/Alps", "home/me/Pictures/2024/Alps", "Alps"},
        {"card/DCIM/100ZOR", "card/DCIM/100ZOR", "100ZOR"},
        {"disk", "disk", "disk"},
        {"card/gone", "home/me/Pictures", "Pictures"},
        {"home/me/.hidden", "home/me/.hidden", ""},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.stored);
        BfGetConfiguration()->SetCurrentFolder(m_folder / each.stored);
        m_view.expandLastCurrentFolder();
        WaitFor([&] {
            return GetShownFolder() == m_folder / each.shown &&
                   GetSelected().data().toString() == each.selected;
        });
        EXPECT_EQ(BfGetConfiguration()->GetCurrentFolder(), m_folder / each.shown);
    }
}

TEST_F(FolderViewThreads, ShowWhatTheUserChooses)
{
    Reveal("home/me/Pictures/2024/Alps");
    const QModelIndex year = GetSelected().parent();
    const QModelIndex pictures = year.parent();
    Click(year.siblingAtRow(1));
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures/2025");

    // Headings and the space below the rows are nothing to choose.
    Click(m_tree.index(0, 0));
    QTest::mouseClick(m_outline.viewport(), Qt::LeftButton, {}, {100, 590});
    EXPECT_EQ(GetSelectedFolder(), m_folder / "home/me/Pictures/2025");
    Click(year);
    QTest::mouseDClick(m_outline.viewport(), Qt::LeftButton, {}, m_outline.visualRect(year).center());
    EXPECT_FALSE(m_outline.isExpanded(year));
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures/2024");

    // A closed folder is shown instead of the one inside it.
    m_outline.collapse(pictures);
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures");
    EXPECT_EQ(GetSelected(), pictures);
}

TEST_F(FolderViewThreads, FollowWhatWasDoneInAnotherWindow)
{
    Reveal("home/me/Pictures/2024");
    const QModelIndex pictures = GetSelected().parent();
    ASSERT_EQ(m_tree.rowCount(pictures), 2);
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2026").c_str());
    QEvent comesBack(QEvent::WindowActivate);
    QApplication::sendEvent(&m_view, &comesBack);
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
    EXPECT_EQ(GetSelectedFolder(), m_folder / "home/me/Pictures/2024");

    std::filesystem::remove_all((m_folder / "home/me/Pictures/2024").c_str());
    QApplication::sendEvent(&m_view, &comesBack);
    WaitFor([&] { return m_tree.rowCount(pictures) == 2; });
    EXPECT_FALSE(GetSelected().isValid()); // and no other folder is shown
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures/2024");
}

TEST_F(FolderViewThreads, NoticeFoldersThatAreMade)
{
    Reveal("home/me/Pictures/2025");
    const QModelIndex pictures = GetSelected().parent();
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2026").c_str());
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
    EXPECT_FALSE(m_tree.hasChildren(GetSelected()));
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2025/Alps").c_str());
    WaitFor([&] { return m_tree.hasChildren(GetSelected()); });
}

TEST_F(FolderViewThreads, KeepTheirPlacesUnderAHandThatIsBusy)
{
    Reveal("home/me/Pictures/2025");
    const QModelIndex pictures = GetSelected().parent();
    const QModelIndex card = m_tree.index(0, 0, m_tree.index(0, 0));
    QWindow* const window = m_view.windowHandle();
    const QPoint place(250, 580);
    QTest::mousePress(window, Qt::LeftButton, {}, place);
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2023").c_str());
    m_view.refreshFolder();
    m_outline.expand(card); // by dragged pictures that rest on it
    WaitFor([&] { return m_tree.rowCount(card) == 1; });
    QTest::qWait(50);
    EXPECT_EQ(m_tree.rowCount(pictures), 2);
    QTest::mouseRelease(window, Qt::LeftButton, {}, place);
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });

    // The folders have to stand still only while a button is held, not whenever the pointer moves.
    QElapsedTimer time;
    time.start();
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2022").c_str());
    WaitFor([&] {
        QTest::mouseMove(window, place - QPoint(int(time.elapsed() % 100), 0));
        return m_tree.rowCount(pictures) == 4;
    });
    EXPECT_LT(time.elapsed(), 2000);
}

TEST_F(FolderViewThreads, KeepAnArrowThatIsNewerThanAListThatWaitsForTheHand)
{
    Reveal("home/me/Pictures/2025");
    const QModelIndex pictures = GetSelected().parent();
    const QPersistentModelIndex year = GetSelected();
    QTest::qWait(300); // until it is watched
    QWindow* const window = m_view.windowHandle();
    const QPoint place(250, 580);
    QTest::mousePress(window, Qt::LeftButton, {}, place);
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2026").c_str());
    QTest::qWait(100);
    EXPECT_FALSE(m_tree.hasChildren(year));
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2025/Alps").c_str());
    WaitFor([&] { return m_tree.hasChildren(year); });
    QTest::mouseRelease(window, Qt::LeftButton, {}, place);
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
    EXPECT_TRUE(m_tree.hasChildren(year));
}

TEST_F(FolderViewThreads, SeeWhatTakesThePlaceOfAnEmptyFolder)
{
    Reveal("home/me/Pictures/2024/Alps");
    const QPersistentModelIndex year = GetSelected().parent();
    std::filesystem::remove((m_folder / "home/me/Pictures/2024/Alps").c_str());
    WaitFor([&] { return !m_tree.hasChildren(year); });
    for (const char* path : {"other", "other/Alps"}) {
        std::filesystem::create_directories((m_folder / path).c_str());
        std::filesystem::rename((m_folder / "other").c_str(), (m_folder / "home/me/Pictures/2024").c_str());
        QTest::qWait(100);
    }
    WaitFor([&] { return m_tree.hasChildren(year); });
    EXPECT_TRUE(year.isValid());
}

// A new folder on a server may only be seen when the first click brings the window back.
TEST_F(FolderViewThreads, OpenWhatIsDoubleClickedThoughAFolderComesAboveIt)
{
    Reveal("home/me/Pictures/2025");
    const QPersistentModelIndex year = GetSelected().siblingAtRow(0);
    const QPoint place = m_outline.visualRect(year).center();
    Click(year);
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2023").c_str());
    WaitFor([&] { return year.row() == 1; });
    QMouseEvent secondPress(QEvent::MouseButtonDblClick, place, m_outline.viewport()->mapToGlobal(place),
                            Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(m_outline.viewport(), &secondPress);
    EXPECT_TRUE(m_outline.isExpanded(year));
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures/2024");
}

TEST_F(FolderViewThreads, KeepNewFoldersWhenAnOlderListComesLate)
{
    for (int i = 0; i < 3000; ++i) // which take long to read
        std::filesystem::create_directories((m_folder / "home/me/Pictures/2024/").GetString() +
                                            std::to_string(i));
    Reveal("home/me/Pictures/2025");
    const QModelIndex pictures = GetSelected().parent();
    m_view.expandFolder(m_folder / "home/me/Pictures/2024/0");
    QTest::qWait(5);
    std::filesystem::create_directory((m_folder / "home/me/Pictures/2026").c_str());
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
    WaitFor([&] { return GetSelectedFolder() == m_folder / "home/me/Pictures/2024/0"; });
    EXPECT_EQ(m_tree.rowCount(pictures), 3);
}

// The tree can't watch each folder: the system has only so many watches for all programs.
TEST_F(FolderViewThreads, SeeWhichClosedFoldersCanBeOpened)
{
    const auto make = [this](int number, const char* inner) {
        std::filesystem::create_directories((m_folder / "disk/").GetString() + std::to_string(number) +
                                            inner);
    };
    for (int i = 100; i < 400; ++i)
        make(i, "");
    Reveal("disk/100");
    const QModelIndex disk = GetSelected().parent();
    const auto canOpen = [&](int number) { return m_tree.hasChildren(m_tree.index(number - 100, 0, disk)); };
    QTest::qWait(300); // until they are watched
    make(102, "/inner");
    make(300, "/inner"); // far below
    WaitFor([&] { return canOpen(102); });
    m_outline.scrollTo(m_tree.index(200, 0, disk));
    WaitFor([&] { return canOpen(300); });
    std::filesystem::remove((m_folder / "disk/300/inner").c_str());
    WaitFor([&] { return !canOpen(300); });

    int watchCount = 0;
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fdinfo")) {
        std::ifstream lines(file.path());
        for (std::string line; std::getline(lines, line);)
            watchCount += line.starts_with("inotify wd:");
    }
    EXPECT_LT(watchCount, 60);
}

TEST_F(FolderViewThreads, OpenAndCloseWithArrowKeys)
{
    Reveal("home/me/Pictures/2024");
    const QModelIndex year = GetSelected();
    for (const auto& [key, isOpen] : {std::pair(Qt::Key_Right, true), {Qt::Key_Left, false}}) {
        QTest::keyClick(&m_outline, key);
        EXPECT_EQ(m_outline.isExpanded(year), isOpen);
    }
    QTest::keyClick(&m_outline, Qt::Key_Down);
    EXPECT_EQ(GetShownFolder(), m_folder / "home/me/Pictures/2025");
}

TEST_F(FolderViewThreads, GoUpAndDownWithKeys)
{
    constexpr int above = 268;
    constexpr int below = 269;
    constexpr int other = 256;
    Reveal("home/me"); // its folders are below it
    WaitFor([&] { return m_tree.rowCount(GetSelected()) > 0; });
    const struct
    {
        int key;
        const char* shown;
    } steps[] = {
        {below, "home/me/Pictures"},
        {below, "home/other"},
        {below, "home/other"},
        {other, "home/other"},
        {above, "home/me/Pictures"},
        {above, "home/me"},
        {above, "disk"}, // past the heading
        {above, "card"},
        {above, "card"},
    };
    for (const auto& [key, shown] : steps) {
        m_view.receiveKeyDown(key);
        EXPECT_EQ(GetShownFolder(), m_folder / shown);
    }
}

TEST_F(FolderViewThreads, KeepTheirPlace)
{
    constexpr int above = 268;
    constexpr int below = 269;
    Reveal("home/me/Pictures/2025");
    const QModelIndex year = GetSelected();
    QTest::mouseClick(m_outline.viewport(), Qt::LeftButton, Qt::ControlModifier,
                      m_outline.visualRect(year).center());
    QTest::keyClick(&m_outline, Qt::Key_Space, Qt::ControlModifier);
    EXPECT_EQ(GetSelected(), year);

    // A heading can't be chosen instead.
    m_outline.collapse(m_tree.index(1, 0));
    EXPECT_EQ(GetSelected(), year);
    m_view.receiveKeyDown(above);
    EXPECT_EQ(GetShownFolder(), m_folder / "disk");

    for (const auto& [key, shown] :
         {std::pair(below, "home/me/Pictures/2026"), {above, "home/me/Pictures/2024"}}) {
        const XpString lost = m_folder / "home/me/Pictures/2025";
        std::filesystem::create_directories(lost.c_str());
        std::filesystem::create_directories((m_folder / "home/me/Pictures/2026").c_str());
        Reveal("home/me/Pictures/2025");
        std::filesystem::remove(lost.c_str());
        WaitFor([&] { return !GetSelected().isValid(); });
        m_view.receiveKeyDown(key);
        EXPECT_EQ(GetSelectedFolder(), m_folder / shown);
    }
}

TEST_F(FolderViewThreads, FollowACardThatComesAndGoes)
{
    Reveal("card/DCIM/100ZOR");
    const auto listVolumes = [&] {
        QStringList names;
        for (int row = 0; row < m_tree.rowCount(m_tree.index(0, 0)); ++row)
            names << m_tree.index(row, 0, m_tree.index(0, 0)).data().toString();
        return names.join(' ');
    };
    EXPECT_EQ(listVolumes(), "card disk");
    m_isCardThere = false;
    std::filesystem::rename((m_folder / "card").c_str(), (m_folder / "pulled out").c_str());
    m_tree.ReadVolumes();
    EXPECT_EQ(listVolumes(), "disk");
    EXPECT_FALSE(GetSelected().isValid()); // and no other folder is shown instead
    QTest::qWait(20);
    EXPECT_EQ(GetShownFolder(), m_folder / "card/DCIM/100ZOR");

    m_tree.Find(m_folder / "card/DCIM/100ZOR"); // in vain; that is known only when the card is back
    QTest::qSleep(20);
    m_isCardThere = true;
    std::filesystem::rename((m_folder / "pulled out").c_str(), (m_folder / "card").c_str());
    m_tree.ReadVolumes();
    WaitFor([&] { return GetSelectedFolder() == m_folder / "card/DCIM/100ZOR"; });

    // Other disks leave the tree as it is.
    Reveal("disk");
    m_outline.collapse(m_tree.index(1, 0));
    m_isCardThere = false;
    m_tree.ReadVolumes();
    EXPECT_EQ(GetSelectedFolder(), m_folder / "disk");
    EXPECT_FALSE(m_outline.isExpanded(m_tree.index(1, 0)));
}

// After the computer wakes up, the window is often back before the network is.
TEST_F(FolderViewThreads, KeepFoldersWhoseDiskDoesNotAnswer)
{
    Reveal("card/DCIM/100ZOR");
    const QPersistentModelIndex folder = GetSelected();
    std::filesystem::rename((m_folder / "card").c_str(), (m_folder / "away").c_str());
    for (const bool isByUser : {false, true}) {
        if (isByUser)
            m_view.refreshFolder();
        else
            m_tree.ReadVolumes();
        QTest::qWait(100);
        EXPECT_TRUE(folder.isValid());
        EXPECT_EQ(GetSelected(), folder);
    }
    std::filesystem::create_directory((m_folder / "away/DCIM/101ZOR").c_str());
    std::filesystem::rename((m_folder / "away").c_str(), (m_folder / "card").c_str());
    m_view.refreshFolder();
    WaitFor([&] { return m_tree.rowCount(folder.parent()) == 2; });
}

TEST_F(FolderViewThreads, OpenADiskThatDidNotAnswerBefore)
{
    Reveal("disk");
    const QModelIndex card = GetSelected().siblingAtRow(0);
    std::filesystem::rename((m_folder / "card").c_str(), (m_folder / "away").c_str());
    m_outline.expand(card);
    WaitFor([&] { return !m_tree.hasChildren(card); });
    std::filesystem::rename((m_folder / "away").c_str(), (m_folder / "card").c_str());
    Click(card);
    WaitFor([&] { return m_tree.rowCount(card) == 1; });
}

// The card is mounted in a folder of the system's disk, which is always there.
TEST_F(FolderViewThreads, WaitForACardThatIsNotAmongTheDisksYet)
{
    std::vector<XpString> volumes{m_folder.GetPath()};
    FolderTree tree({[&] { return volumes; }, m_folder / "home", m_folder / "home/me"});
    volumes.push_back(m_folder / "card");
    QSignalSpy found(&tree, &FolderTree::FolderFound);
    tree.Find(m_folder / "card/DCIM");
    WaitFor([&] { return !found.isEmpty(); });
    EXPECT_FALSE(found[0][0].toModelIndex().isValid());
    EXPECT_EQ(tree.rowCount(tree.index(0, 0, tree.index(0, 0))), 0);
}

// The folder may lie on a disk that is ready later than the program.
TEST_F(FolderViewThreads, ShowTheFolderOfTheLastTimeWhenItComesLate)
{
    for (const bool isLeft : {true, false}) {
        const XpString late = m_folder / "card/late";
        m_view.expandFolder(late);
        WaitFor([&] { return GetSelectedFolder() == m_folder / "home/me/Pictures"; });
        if (isLeft) // by the user
            Click(GetSelected().parent());
        QTest::qWait(50);
        std::filesystem::create_directory(late.c_str());
        if (isLeft)
            QTest::qWait(50);
        else
            WaitFor([&] { return GetSelectedFolder() == late; });
        EXPECT_EQ(GetShownFolder() == late, !isLeft);
        std::filesystem::remove(late.c_str());
    }
}

TEST_F(FolderViewThreads, FindTheShownFolderWhenItComesBack)
{
    Reveal("home/me/Pictures/2024/Alps");
    const auto rename = [&](const char* from, const char* to) {
        std::filesystem::rename((m_folder / from).c_str(), (m_folder / to).c_str());
    };
    rename("home/me/Pictures/2024", "home/me/Pictures/away");
    WaitFor([&] { return !GetSelected().isValid(); });
    rename("home/me/Pictures/away", "home/me/Pictures/2024");
    WaitFor([&] { return GetSelectedFolder() == m_folder / "home/me/Pictures/2024/Alps"; });
}

TEST_F(FolderViewThreads, ReadAllFoldersAnew)
{
    Reveal("home/me/Pictures/2025");
    std::filesystem::create_directories((m_folder / "home/me/Pictures/2026").c_str());
    m_view.refreshFolder();
    const QModelIndex pictures = GetSelected().parent();
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
    EXPECT_EQ(GetSelectedFolder(), m_folder / "home/me/Pictures/2025");

    // A folder that is gone leaves the others open.
    std::filesystem::remove((m_folder / "home/me/Pictures/2025").c_str());
    m_view.refreshFolder();
    WaitFor([&] { return m_tree.rowCount(pictures) == 2; });
    QTest::qWait(20);
    EXPECT_TRUE(m_outline.isExpanded(pictures));
}

TEST_F(FolderViewThreads, FindNewFoldersInOneThatIsOpenedAgain)
{
    Reveal("home/me/Pictures/2025");
    const QModelIndex pictures = GetSelected().parent();
    std::filesystem::create_directories((m_folder / "home/me/Pictures/2023").c_str());
    m_outline.collapse(pictures);
    m_outline.expand(pictures);
    WaitFor([&] { return m_tree.rowCount(pictures) == 3; });
}
