#include "CBcThumbnailBrowser.h"

#include "BcLbDocument.h"
#include "BcLbViewController.h"
#include "BcPreviewCache.h"
#include "BfDocSummary.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "BfView.h"
#include "CameraPictures.h"
#include "EventLog.h"
#include "Hang.h"
#include "Labels.h"
#include "ScratchFolder.h"
#include "XpImageIo.h"
#include "XpImageProperty.h"
#include "XpProcessorCount.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <list>
#include <set>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

// How many records in the Trash were flushed to the disk while their picture was still in its folder.
static std::atomic<int> recordsInTime = 0;

extern "C" int fsync(int file)
{
    std::error_code hasNone;
    const fs::path path = fs::read_symlink("/proc/self/fd/" + std::to_string(file), hasNone);
    if (path.extension() != ".trashinfo")
        return int(syscall(SYS_fsync, file));
    const std::string record = ReadWholeFile(path.c_str());
    const size_t start = record.find('/');
    recordsInTime += fs::exists(record.substr(start, record.find('\n', start) - start));
    errno = EOPNOTSUPP; // as some servers answer
    return -1;
}

// How many seconds this computer's clock is ahead of that of the disk.
static std::atomic<time_t> clockLead = 0;

extern "C" time_t time(time_t* result) noexcept
{
    timespec now{};
    (void)clock_gettime(CLOCK_REALTIME_COARSE, &now);
    now.tv_sec += clockLead;
    if (result)
        *result = now.tv_sec;
    return now.tv_sec;
}

namespace {

std::string MakePicture(const char* date, const char* model = "ZOR-9")
{
    const std::vector<uint8_t> grey(16 * 16 * 3, 128);
    const std::vector<uint8_t> jpeg = EncodeJpeg(grey, 16, 16, 90, {.model = model, .dateTime = date});
    return {jpeg.begin(), jpeg.end()};
}

// Tells how many files of a folder were opened, by anybody.
class OpenedFiles
{
public:
    explicit OpenedFiles(const XpString& folder) : m_watch(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    {
        EXPECT_GE(inotify_add_watch(m_watch, folder, IN_OPEN), 0);
    }
    ~OpenedFiles() { close(m_watch); }
    OpenedFiles(const OpenedFiles&) = delete;
    OpenedFiles& operator=(const OpenedFiles&) = delete;

    int Count() const
    {
        std::set<std::string> files;
        alignas(inotify_event) std::array<char, 65536> events;
        for (ssize_t size = 0; (size = read(m_watch, events.data(), events.size())) > 0;)
            for (const char* at = events.data(); at < events.data() + size;) {
                const auto* const event = reinterpret_cast<const inotify_event*>(at);
                if (event->len > 0 && IsBrowsedFile(event->name))
                    files.insert(event->name);
                at += sizeof *event + event->len;
            }
        return int(files.size());
    }

private:
    const int m_watch;
};

// Stops the loading at this picture until the gate is opened.
class Gate : public IBfNotificationObserver
{
public:
    explicit Gate(const char* name = "c.JPG") : m_name(name) {}
    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        const auto* item = notification->GetValueOf<XpSharedPtr<BcThumbnailItem>>();
        if (item && notification->GetCode() == BF_NOTIFY_BROWSER_ITEM_PROPERTIES_LOADED &&
            (*item)->GetFileName() == m_name)
            m_isOpen.wait(false);
    }
    void Open()
    {
        m_isOpen.test_and_set();
        m_isOpen.notify_all();
    }
    void Close() { m_isOpen.clear(); }

private:
    const char* const m_name;
    std::atomic_flag m_isOpen;
};

// A browser with a folder of pictures that were taken in the order b, d, a, c.
class Browser : public testing::Test
{
protected:
    Browser()
    {
        setenv("XDG_CONFIG_HOME", (m_home / "config"), 1);
        setenv("XDG_DATA_HOME", (m_home / "data"), 1); // with the Trash
        (void)m_strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
        BfSetMessageDialog([this](int, const XpString& message) {
            m_messages.emplace_back(message);
            return m_answer;
        });
        m_folder.Write("a.JPG", MakePicture("2024:01:03 00:00:00", "ZOR-7"));
        m_folder.Write("b.JPG", MakePicture("2024:01:01 00:00:00"));
        m_folder.Write("c.JPG", MakePicture("2024:01:04 00:00:00"));
        m_folder.Write("d.JPG", MakePicture("2024:01:02 00:00:00"));
        m_browser.reset(new CBcThumbnailBrowser);
        m_browser->SetSortKey(SORT_BY_DATE_TAKEN);
    }
    ~Browser() override
    {
        BfSetMessageDialog(nullptr);
        m_browser.reset();
        m_manager.Stop();
        BcLabelInfo::GetInstance().Close();
    }

    std::string GetNames(const BcThumbnailItems& items) const
    {
        std::string names;
        for (const auto& item : items)
            names += std::string(item->GetFileName()).substr(0, 1);
        return names;
    }
    std::string GetDisplayed() const { return GetNames(*m_browser->GetDisplayedItems()); }
    std::string GetSelected() const { return GetNames(m_browser->GetSelectedItems()); }
    std::string GetCurrent() const
    {
        const auto item = m_browser->GetCurrentItem();
        return item ? GetNames({item}) : "";
    }

    static bool WaitFor(const std::function<bool()>& condition)
    {
        return ::WaitFor([&] {
            BfRunWaitingCalls();
            return condition();
        });
    }
    ::testing::AssertionResult Shows(const std::string& names) const
    {
        if (WaitFor([&] { return GetDisplayed() == names && !m_browser->GetCurrentItem() == names.empty(); }))
            return ::testing::AssertionSuccess();
        return ::testing::AssertionFailure() << "shows " << GetDisplayed();
    }
    void Open(const XpString& folder, const std::string& names)
    {
        m_browser->SetFolder(folder);
        ASSERT_TRUE(Shows(names));
        ASSERT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state != BC_FOLDER_LOADING; }));
    }
    // Opens the folder until the program knows all its pictures and reads none. Those that were written in
    // the second of a visit are read again, as they may have changed after it.
    void OpenUntilKnown(const XpString& folder, const std::string& names)
    {
        const OpenedFiles opened(folder);
        EXPECT_TRUE(WaitFor([&] {
            Open("", "");
            (void)opened.Count();
            Open(folder, names);
            return opened.Count() == 0;
        }));
    }
    int GetStars(int index) const
    {
        const auto item = m_browser->GetItem(index);
        return item ? item->GetRating() : -1;
    }
    void SelectItems(const std::string& names)
    {
        m_browser->ClearSelection();
        for (const char name : names)
            m_browser->AddToSelection(m_browser->GetItem(xpint32(GetDisplayed().find(name))));
    }

    const ScratchFolder m_home;
    const ScratchFolder m_folder;
    std::vector<std::string> m_messages;
    int m_answer = BF_PROMPT_YES;
    BfStringsManager m_strings;
    BfNotificationManager m_manager;
    std::unique_ptr<CBcThumbnailBrowser, decltype(&ReleaseViewPeer)> m_browser{nullptr, ReleaseViewPeer};
};

} // namespace

TEST_F(Browser, ShowsAFolderWithItsLabels)
{
    GiveLabel(m_folder / "c.JPG", 4, 2);
    m_folder.Write("e.JPG", "no picture");
    fs::create_symlink("/nowhere", (m_folder / "f.JPG").c_str());
    Open(m_folder.GetPath(), "fbdace"); // what has no date comes first
    EXPECT_TRUE(m_browser->GetItem(0)->m_bBroken);
    EXPECT_EQ(m_browser->GetItem(4)->GetRating(), 4);
    EXPECT_EQ(m_browser->GetItem(4)->GetLabels(), 2);
    EXPECT_EQ(m_browser->GetModelNames(), (std::vector<XpString>{"ZOR-7", "ZOR-9"}));
    EXPECT_EQ(GetCurrent() + GetSelected(), "ff");

    m_browser->SetFilter(FILTER_RATING_AT_LEAST_1);
    m_browser->SetFilter(FILTER_LABEL_RED);
    m_browser->SetFilter(FILTER_LABEL_GREEN); // in addition to the others
    EXPECT_TRUE(Shows("c"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "cc");
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(Shows("fbdace"));
}

TEST_F(Browser, FindsTheMarksOfACopiedFolder)
{
    for (const char* name : {"a.JPG", "c.JPG", "d.JPG"})
        GiveLabel(m_folder / name, 2, 4);
    BcLabelInfo::GetInstance().Close();
    for (const char* name : {"first", "second", "third", "fourth"}) {
        const XpString copy = m_home / name;
        fs::copy(m_folder.GetPath().c_str(), copy.c_str());
        Open(copy, "bdac");
        m_browser->SetFilter(FILTER_LABEL_RED);
        EXPECT_TRUE(Shows("dac")) << name;
    }
}

TEST_F(Browser, LeavesWhatTheUserMarksUnderThePointer)
{
    for (const char* name : {"a.JPG", "b.JPG", "c.JPG"})
        GiveLabel(m_folder / name, 0, 4);
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetFilter(FILTER_LABEL_RED);
    EXPECT_TRUE(Shows("bac"));
    EventLog log; // hears of everything after the browser
    m_manager.AddObserver(&log);
    const auto tell = [&] {
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
        EXPECT_FALSE(log.TakeCodes().empty());
    };
    m_browser->GetItem(1)->SetLabels(0);
    tell();
    for (const char* model : {"ZOR-1", "ZOR-2"}) { // another program changes a hidden one
        std::ofstream((m_folder / "d.JPG").c_str(), std::ios::binary)
            << MakePicture("2024:01:02 00:00:00", model);
        EXPECT_TRUE(
            WaitFor([&] { return std::ranges::count(m_browser->GetModelNames(), XpString(model)) == 1; }));
        EXPECT_EQ(GetDisplayed(), "bac");
    }
    m_browser->SetSortAscending(false);
    EXPECT_TRUE(Shows("cab"));
    GiveLabel(m_folder / "d.JPG", 0, 4); // from elsewhere
    tell();
    EXPECT_TRUE(Shows("cadb"));
    m_browser->SetFilter(FILTER_LABEL_RED); // again
    EXPECT_TRUE(Shows("cdb"));
    m_manager.Stop();
}

// Otherwise the next key would change other pictures than the user has selected.
TEST_F(Browser, KeepsWhatIsSelectedWhateverHappensOnTheDisk)
{
    GiveLabel(m_folder / "c.JPG", 1, 0);
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetFilter(FILTER_UNRATED);
    EXPECT_TRUE(Shows("bda"));
    m_browser->SetCurrentItem(2);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(1)));
    m_browser->ApplyRatingToSelection(3);
    m_folder.Write("0.JPG", MakePicture("2023:01:01 00:00:00"));
    EXPECT_TRUE(Shows("0bda"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "aad");
    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "z.JPG").c_str());
    EXPECT_TRUE(Shows("0bdz"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "zzd");

    m_browser->SetCurrentItem(1); // the user goes on
    m_folder.Write("e.JPG", MakePicture("2024:01:05 00:00:00"));
    EXPECT_TRUE(Shows("0bde")); // the rated one stays under the pointer
    EXPECT_EQ(GetCurrent() + GetSelected(), "bb");
    m_browser->SetFilter(FILTER_RATING_AT_LEAST_1);
    EXPECT_TRUE(Shows("dzc"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "dd");
}

TEST_F(Browser, KeepsPicturesWithEqualStarsInTheOrderChosenBefore)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetSortAscending(false);
    EXPECT_TRUE(Shows("cadb"));
    m_browser->SetSortKey(SORT_BY_RATING);
    m_folder.Write("e.JPG", MakePicture("2024:01:05 00:00:00"));
    EXPECT_TRUE(Shows("ecadb"));
    Open(m_folder.GetPath(), "ecadb"); // again
}

TEST_F(Browser, ReturnsToItsPlaceAfterAFilterThatFindsNothing)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(2);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(3)));
    m_browser->SetFilter(FILTER_RAW_ONLY);
    m_browser->SetFilter(FILTER_LABEL_RED);
    EXPECT_TRUE(Shows(""));
    EXPECT_EQ(GetSelected(), "");
    m_browser->SetFilter(FILTER_RATING_EXACT_5);
    m_browser->ShowAll();
    EXPECT_TRUE(Shows("bdac"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "aac");

    m_browser->SetCurrentItem(3);
    m_browser->ApplyRatingToSelection(1);
    m_browser->SetFilter(FILTER_RATING_EXACT_1);
    EXPECT_TRUE(Shows("c"));
    m_browser->DeleteFiles(true); // all that it finds
    EXPECT_TRUE(Shows(""));
    m_browser->ShowAll();
    EXPECT_TRUE(Shows("bda"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "dd"); // which follows it in the folder
}

TEST_F(Browser, SelectsOnlyWhatIsSeen)
{
    Open(m_folder.GetPath(), "bdac");
    SelectItems("bda");
    m_browser->SelectOnlyCurrent(true);
    EXPECT_EQ(GetCurrent() + GetSelected(), "bb");
    EXPECT_FALSE(m_browser->AddToSelection(m_browser->GetItem(1)));
    m_browser->SetSelection(*m_browser->GetDisplayedItems(), m_browser->GetItem(2));
    EXPECT_EQ(GetCurrent() + GetSelected(), "aa");
    m_browser->SelectOnlyCurrent(false);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(1)));
    EXPECT_EQ(GetCurrent() + GetSelected(), "aad");
}

TEST_F(Browser, OpensNoKnownPictureForItsStars)
{
    m_browser->SetSortKey(SORT_BY_NAME);
    for (const time_t lead : {0, 300}) { // some servers' clocks are late
        SCOPED_TRACE(lead);
        clockLead = lead;
        const ScratchFolder folder;
        for (const char* name : {"a.PNX", "b.PNX"})
            folder.Write(name, MakeRaw());
        const auto setStars = [&](uint32_t stars) { // as another program does
            return XpImageIo::CreateByPathname(folder / "a.PNX")->SetRating(folder / "a.PNX", stars);
        };
        ASSERT_EQ(setStars(3), XpOK);
        OpenUntilKnown(folder.GetPath(), "ab");
        EXPECT_EQ(GetStars(0), 3);
        Open("", "");
        ASSERT_EQ(setStars(4), XpOK);
        Open(folder.GetPath(), "ab");
        EXPECT_EQ(GetStars(0), 4);
        Open("", ""); // or the browser would read the folder once more when that is deleted
    }
    clockLead = 0;
}

// The disk is busy with the stars of another picture.
TEST_F(Browser, ShowsNewStarsThatAreNotInTheirFileYet)
{
    const ScratchFolder folder("/dev/shm");
    for (const char* name : {"a.PNX", "b.PNX"})
        folder.Write(name, MakeRaw());
    m_browser->SetSortKey(SORT_BY_NAME);
    OpenUntilKnown(folder.GetPath(), "ab");
    {
        const Hang hang(folder / "b.PNX");
        m_browser->GetItem(1)->SetRating(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        m_browser->GetItem(0)->SetRating(5);
        Open("", "");
        m_browser->SetFolder(folder.GetPath());
        EXPECT_TRUE(WaitFor([&] { return GetStars(0) >= 0; }));
        EXPECT_EQ(GetStars(0), 5);
    }
    EXPECT_TRUE(Shows("ab"));
    EXPECT_EQ(GetStars(1), 1);
}

TEST_F(Browser, SaysWhyNothingIsShown)
{
    const auto getState = [&](const XpString& folder) {
        m_browser->SetFolder(folder);
        (void)WaitFor([&] { return m_browser->GetFolderStatus().state != BC_FOLDER_LOADING; });
        return m_browser->GetFolderStatus().state;
    };
    EXPECT_EQ(getState(m_home.GetPath()), BC_FOLDER_LOADED);
    EXPECT_EQ(getState(m_home / "missing"), BC_FOLDER_MISSING);
    EXPECT_EQ(getState(""), BC_FOLDER_NONE);
}

TEST_F(Browser, ReadsAgainOnlyWhatHasChanged)
{
    clockLead = 300; // so that the pictures aren't too new to be known
    OpenUntilKnown(m_folder.GetPath(), "bdac");
    const OpenedFiles opened(m_folder.GetPath());
    // Some programs write into the old file: the folder itself doesn't change then.
    std::ofstream((m_folder / "c.JPG").c_str(), std::ios::binary) << MakePicture("2020:01:01 00:00:00");
    Open("", "");
    Open(m_folder.GetPath(), "cbda");
    EXPECT_EQ(opened.Count(), 1);
    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "z.JPG").c_str());
    Open("", "");
    Open(m_folder.GetPath(), "cbdz");
    clockLead = 0;
}

TEST_F(Browser, GoesOnWithTheSamePictureWhenAFolderIsReadAgain)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(2);
    Open(m_folder.GetPath(), "bdac");
    EXPECT_EQ(GetCurrent(), "a");
    EXPECT_EQ(GetSelected(), "a");
    Open(m_home.GetPath(), "");
    Open(m_folder.GetPath(), "bdac");
    EXPECT_EQ(GetCurrent(), "b");
}

// A card may have a bad contact, and a folder may be renamed for a moment.
TEST_F(Browser, GoesOnWhenAFolderComesBack)
{
    const fs::path folder = (m_home / "card/DCIM").c_str();
    fs::create_directories(folder.parent_path());
    fs::copy(m_folder.GetPath().c_str(), folder);
    Open(folder.c_str(), "bdac");
    SelectItems("ac");
    m_browser->SetCurrentItem(3);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(1)));
    for (const fs::path& lost : {folder, folder.parent_path()}) {
        const fs::path away = (m_home / "away").c_str();
        fs::rename(lost, away);
        EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state == BC_FOLDER_MISSING; }));
        fs::rename(away, lost);
        m_browser->AddFile((folder / "a.JPG").c_str()); // just saved there
        EXPECT_TRUE(Shows("bdac"));
        EXPECT_TRUE(WaitFor([&] { return GetCurrent() == "c" && GetSelected() == "dc"; })) << GetSelected();
    }
}

// Otherwise the next key would delete pictures that nobody has chosen on this card.
TEST_F(Browser, SelectsNothingOnAnotherCardThatWasSelectedOnTheFormerOne)
{
    const fs::path folder = (m_home / "card").c_str();
    fs::copy(m_folder.GetPath().c_str(), folder);
    fs::copy(m_folder.GetPath().c_str(), (m_home / "other card").c_str());
    Open(folder.c_str(), "bdac");
    SelectItems("ac");
    const auto former = m_browser->GetItem(0);
    m_home.SwapFolders("card", "other card");
    EXPECT_TRUE(WaitFor([&] { return !former->m_bListed; }));
    EXPECT_TRUE(Shows("bdac"));
    EXPECT_TRUE(WaitFor([&] { return GetSelected() == "b"; })) << GetSelected();
}

// Whoever clicks the shown folder again loses nothing.
TEST_F(Browser, ReadsAgainOnlyAFolderWithNewFiles)
{
    Open(m_folder.GetPath(), "bdac");
    const auto item = m_browser->GetItem(0);
    m_browser->LookAgain();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_TRUE(item->m_bListed);

    // The browser hears nothing of new files on some disks, nor of a finished one that is linked into the
    // folder.
    SelectItems("bd");
    m_home.Write("e.JPG", MakePicture("2024:01:05 00:00:00"));
    fs::create_hard_link((m_home / "e.JPG").c_str(), (m_folder / "e.JPG").c_str());
    m_browser->LookAgain();
    EXPECT_TRUE(Shows("bdace"));
    EXPECT_TRUE(WaitFor([&] { return GetSelected() == "bd"; })) << GetSelected();
}

TEST_F(Browser, SelectsWhatIsMarked)
{
    Open(m_folder.GetPath(), "bdac");
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(2)));
    EXPECT_FALSE(m_browser->AddToSelection(m_browser->GetItem(2)));
    EXPECT_FALSE(m_browser->AddToSelection(m_browser->GetItem(4)));
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(1)));
    EXPECT_EQ(GetSelected(), "bad");
    m_browser->SetSortAscending(false); // keeps the selection
    EXPECT_TRUE(Shows("cadb"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "bbad");
    m_browser->RemoveLastSelected();
    EXPECT_EQ(GetSelected(), "ba");
    m_browser->DeselectAllButCurrent();
    m_browser->RemoveLastSelected(); // a single one stays
    EXPECT_EQ(GetSelected(), "b");
    for (const auto& item : *m_browser->GetDisplayedItems())
        EXPECT_EQ(item->m_bSelected, GetNames({item}) == "b");
    m_browser->SetCurrentItem(4);
    EXPECT_EQ(GetCurrent(), "b");
    m_browser->SetCurrentItem(0);
    EXPECT_EQ(GetCurrent() + GetSelected(), "cc");
    m_browser->SetCurrentItem(-1);
    EXPECT_EQ(GetCurrent() + GetSelected(), "");
}

TEST_F(Browser, MakesTheFollowingPictureCurrentWhenSomeGo)
{
    struct Case
    {
        xpint32 current;
        const char* removed;
        const char* expected;
    };
    for (const Case& test : {Case{3, "bd", "c"}, Case{1, "bd", "a"}, Case{2, "a", "c"}, Case{3, "c", "a"},
                             Case{0, "bdac", ""}}) {
        Open(m_folder.GetPath(), "bdac");
        m_browser->SetCurrentItem(test.current);
        BcThumbnailItems removed;
        for (const char name : std::string(test.removed))
            removed.push_back(m_browser->GetItem(xpint32(GetDisplayed().find(name))));
        m_browser->RemoveItems(removed);
        EXPECT_EQ(GetCurrent(), test.expected) << test.removed;
        EXPECT_EQ(GetSelected(), test.expected) << test.removed;
        EXPECT_FALSE(removed.front()->m_bListed);
    }
}

TEST_F(Browser, MakesTheFollowingPictureCurrentThoughOthersComeBeforeIt)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(1);
    m_browser->KeepStill(true); // so that all is seen at once
    m_folder.Write("0.JPG", MakePicture("2023:01:01 00:00:00"));
    m_folder.Write("1.JPG", MakePicture("2023:01:02 00:00:00"));
    fs::remove((m_folder / "d.JPG").c_str());
    EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().loaded == 6; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    BfRunWaitingCalls();
    m_browser->KeepStill(false);
    EXPECT_TRUE(Shows("01bac"));
    EXPECT_EQ(GetCurrent(), "a");
}

// All pictures but one get a name that another one had.
TEST_F(Browser, FollowsTheSelectedPicturesToTheirNewNames)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(0);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(3)));
    const auto getPath = [&](char name) { return m_folder / (std::string(1, name) + ".JPG").c_str(); };
    for (const char name : {'d', 'c', 'b', 'a'})
        fs::rename(getPath(name).c_str(), getPath(char(name + 1)).c_str());
    EXPECT_TRUE(Shows("cebd"));
    EXPECT_TRUE(WaitFor([&] { return GetCurrent() + GetSelected() == "ccd"; }))
        << GetCurrent() << GetSelected();
}

// The filter hides some of the renamed pictures, and would hide the selected ones if their stars didn't
// follow them.
TEST_F(Browser, FollowsTheSelectedPicturesThroughAFilter)
{
    for (const char* name : {"a.JPG", "c.JPG", "d.JPG"})
        GiveLabel(m_folder / name, 2, 0);
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetFilter(FILTER_RATING_AT_LEAST_1);
    EXPECT_TRUE(Shows("dac"));
    m_browser->SetCurrentItem(1);
    EXPECT_TRUE(m_browser->AddToSelection(m_browser->GetItem(2)));
    const auto rename = [&](const std::string& from, const std::string& to) {
        for (size_t i = 0; i < from.size(); ++i)
            fs::rename((m_folder / (from.substr(i, 1) + ".JPG").c_str()).c_str(),
                       (m_folder / (to.substr(i, 1) + ".JPG").c_str()).c_str());
    };
    rename("abcd", "efgh");
    EXPECT_TRUE(Shows("heg"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "eeg");
    m_browser->ApplyRatingToSelection(0);
    rename("efgh", "ijkl");
    EXPECT_TRUE(Shows("lik"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "iik");
}

// Otherwise the grid would lose its place.
TEST_F(Browser, HidesNoPictureThatIsRenamedWhileAFilterIsOn)
{
    for (const char* name : {"a.JPG", "c.JPG", "d.JPG"})
        GiveLabel(m_folder / name, 2, 0);
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetFilter(FILTER_RATING_AT_LEAST_1);
    EXPECT_TRUE(Shows("dac"));
    std::atomic<bool> isSame = false;
    std::function<void()> look = [&] { isSame = isSame && GetDisplayed() == "dac"; };
    const auto notify = [](XpSharedPtr<BfNotification>*, void* context) {
        (*static_cast<std::function<void()>*>(context))();
        return false;
    };
    m_browser->SetCallbacks(
        notify, [](void*) {}, &look);
    std::string end = ".JPG";
    for (int i = 0; i < 10 && !isSame; ++i) { // a busy computer may need several steps
        isSame = true;
        const std::string former = std::exchange(end, std::to_string(i) + ".JPG");
        for (const char* name : {"a", "b", "c", "d"})
            fs::rename((m_folder / (name + former).c_str()).c_str(),
                       (m_folder / (name + end).c_str()).c_str());
        EXPECT_TRUE(WaitFor([&] {
            const auto last = m_browser->GetItem(2);
            return last && last->GetFileName().GetView() == "c" + end;
        }));
    }
    EXPECT_TRUE(isSame);
    m_browser.reset(); // before what it calls
}

TEST_F(Browser, FollowsWhatTheUserSelectsWhileRenamedFilesAreRead)
{
    const ScratchFolder folder("/dev/shm");
    for (const char* name : {"a.JPG", "b.JPG", "c.JPG", "slow"})
        folder.Write(name, MakePicture("2024:01:03 00:00:00"));
    m_browser->SetSortKey(SORT_BY_NAME);
    Open(folder.GetPath(), "abc");
    {
        const Hang hang(folder / "slow");
        for (const auto& [from, to] :
             {std::pair("a.JPG", "e.JPG"), {"b.JPG", "f.JPG"}, {"c.JPG", "g.JPG"}, {"slow", "h.JPG"}})
            fs::rename((folder / from).c_str(), (folder / to).c_str());
        EXPECT_TRUE(Shows("abcefg"));
        m_browser->SetCurrentItem(1);
    }
    EXPECT_TRUE(Shows("efgh"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "ff");
}

// The former look at the folder still waits for a slow picture.
TEST_F(Browser, ShowsAllOfAFolderThatIsOpenedAgainWhileOthersMakeItAnew)
{
    const ScratchFolder folder("/dev/shm");
    const std::string picture = MakePicture("2024:01:03 00:00:00");
    for (const char* name : {"a.JPG", "b.JPG", "slow"})
        folder.Write(name, picture);
    m_browser->SetSortKey(SORT_BY_NAME);
    Open(folder.GetPath(), "ab");
    {
        const Hang hang(folder / "slow");
        fs::remove((folder / "a.JPG").c_str());
        fs::rename((folder / "slow").c_str(), (folder / "s.JPG").c_str());
        EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().total == 3; }));
        folder.Write("a.JPG", picture);
        m_browser->SetFolder(folder.GetPath());
        EXPECT_TRUE(Shows("ab"));
    }
    EXPECT_TRUE(Shows("abs"));
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // until that look has ended, too
    EXPECT_TRUE(Shows("abs"));
}

TEST_F(Browser, MakesNoOtherPictureCurrentWhileItReadsTheFolderAgain)
{
    Gate gate;
    gate.Open();
    m_manager.AddObserver(&gate);
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(3);
    gate.Close();
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(WaitFor([&] { return GetDisplayed() == "ba"; }));
    EXPECT_EQ(GetCurrent() + GetSelected(), "");
    gate.Open();
    EXPECT_TRUE(Shows("bdac"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "cc");

    m_browser->SetSelection({m_browser->GetItem(2), m_browser->GetItem(3)});
    gate.Close();
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(Shows("ba"));
    gate.Open();
    EXPECT_TRUE(Shows("bdac"));
    m_browser->ApplyRatingToSelection(3); // at once
    EXPECT_EQ(GetCurrent() + GetSelected(), "aac");
    m_manager.Stop();
}

TEST_F(Browser, KeepsWhatTheUserHasTouchedWhileTheFolderLoads)
{
    Gate gate;
    m_manager.AddObserver(&gate);
    m_browser->SetSortAscending(false);

    const struct
    {
        const char* name;
        std::function<void()> act;
        const char* current;
        const char* displayed;
    } cases[] = {
        {"nothing", [] {}, "c", "cadb"},
        {"a click", [&] { m_browser->DeselectAllButCurrent(); }, "a", "cadb"},
        {"stars", [&] { m_browser->ApplyRatingToSelection(3); }, "a", "cadb"},
        {"deleted", [&] { m_browser->DeleteFiles(true); }, "b", "cdb"},
    };
    for (const auto& [name, act, current, displayed] : cases) {
        m_browser->SetFolder(m_folder.GetPath());
        EXPECT_TRUE(Shows("ab"));
        act();
        gate.Open();
        EXPECT_TRUE(Shows(displayed));
        EXPECT_EQ(GetCurrent(), current) << name;
        EXPECT_EQ(GetSelected(), current) << name;
        Open(m_home.GetPath(), "");
        gate.Close();
    }
    m_manager.Stop();
}

TEST_F(Browser, ShowsOnePictureInTheLightboxWhileTheFolderLoads)
{
    BfOperationSettings settings;
    settings.SetViewMode(BF_VIEW_MODE_LIGHTBOX);
    Gate gates[] = {Gate("c.JPG"), Gate("d.JPG")};
    for (Gate& gate : gates)
        m_manager.AddObserver(&gate);
    m_browser->SetSortAscending(false);
    const auto load = [&] {
        Open("", "");
        for (Gate& gate : gates)
            gate.Close();
        m_browser->SetFolder(m_folder.GetPath());
        EXPECT_TRUE(Shows("ab"));
        gates[0].Open();
        EXPECT_TRUE(Shows("cab"));
        EXPECT_EQ(GetCurrent(), "a");
        gates[1].Open();
        EXPECT_TRUE(Shows("cadb"));
        EXPECT_EQ(GetCurrent(), "c");
    };
    load();
    // A key that comes at this moment was meant for the picture before. On a busy computer, it may come too
    // late for that, and is tried again.
    const auto press = [&] {
        load();
        m_browser->ApplyRatingToSelection(3);
        return GetCurrent() == "a" && m_browser->GetItem(1)->GetRating() == 3;
    };
    EXPECT_TRUE(press() || press() || press());
    m_manager.Stop();
}

// The user can't mean the next picture yet. On a busy computer, the key may come too late, and is tried
// again.
TEST_F(Browser, GivesNoStarsToTheNextPictureWhenAnotherProgramTakesThemFromTheUser)
{
    const struct
    {
        const char* name;
        const char* selected;
        std::function<void()> act;
        const char* displayed;
        const char* rated;
    } cases[] = {
        {"the picture has gone", "d", [&] { fs::remove((m_folder / "d.JPG").c_str()); }, "bac", ""},
        {"one of several has gone", "dc", [&] { fs::remove((m_folder / "d.JPG").c_str()); }, "bac", "c"},
        {"the user has deleted it", "d", [&] { m_browser->DeleteFiles(true); }, "bac", "a"},
        {"the user has hidden it", "d", [&] { m_browser->SetFilter(FILTER_RATING_EXACT_5); }, "c", "c"},
    };
    const std::string picture = MakePicture("2024:01:02 00:00:00");
    for (const auto& [name, selected, act, displayed, rated] : cases) {
        const auto press = [&] {
            m_folder.Write("d.JPG", picture);
            Open("", "");
            Open(m_folder.GetPath(), "bdac");
            for (const auto& item : *m_browser->GetDisplayedItems())
                item->SetRating(item->GetFileName() == "c.JPG" ? 5 : 0);
            m_browser->SetCurrentItem(1);
            SelectItems(selected);
            act();
            EXPECT_TRUE(Shows(displayed)) << name;
            m_browser->ApplyRatingToSelection(3);
            BcThumbnailItems items = *m_browser->GetDisplayedItems();
            std::erase_if(items, [](const auto& item) { return item->GetRating() != 3; });
            return GetNames(items) == rated;
        };
        EXPECT_TRUE(press() || press() || press()) << name;
    }
}

TEST_F(Browser, TakesNewPicturesInWhenTheHandRests)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->KeepStill(true);
    m_folder.Write("0.JPG", MakePicture("2023:01:01 00:00:00"));
    EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().loaded == 5; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_EQ(GetDisplayed(), "bdac");
    m_browser->KeepStill(false);
    m_browser->KeepStill(true); // the hand may move again at once
    EXPECT_TRUE(Shows("0bdac"));

    // What the user does comes at once.
    m_browser->KeepStill(true);
    m_browser->SetSortAscending(false);
    EXPECT_TRUE(Shows("cadb0"));
    m_browser->KeepStill(true);
    m_browser->AddFile(m_folder.Write("e.JPG", MakePicture("2024:01:05 00:00:00")));
    EXPECT_TRUE(Shows("ecadb0"));
}

TEST_F(Browser, GoesOnToShowAFolderWhileTheHandMoves)
{
    Gate gate;
    m_manager.AddObserver(&gate);
    m_browser->SetSortKey(SORT_BY_FOLDER);
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(Shows("ab"));
    m_browser->SetCurrentItem(1);
    m_browser->KeepStill(true);
    gate.Open();
    EXPECT_TRUE(Shows("abcd"));
    m_manager.Stop();
}

TEST_F(Browser, DeletesOnlyWhenTheUserSaysYes)
{
    Open(m_folder.GetPath(), "bdac");
    SelectItems("bd");
    for (const int answer : {BF_PROMPT_NO, BF_PROMPT_CANCEL}) {
        m_answer = answer;
        m_browser->DeleteFiles(true);
        EXPECT_EQ(GetDisplayed(), "bdac");
    }
    m_answer = BF_PROMPT_YES;
    fs::remove((m_folder / "d.JPG").c_str()); // one that can't be deleted stays selected
    SelectItems("bda");
    m_browser->DeleteFiles(true);
    EXPECT_EQ(GetDisplayed(), "dc");
    EXPECT_EQ(GetCurrent() + GetSelected(), "dd");
    EXPECT_EQ(m_folder.List(), "c.JPG ");
    EXPECT_TRUE(fs::exists((m_home / "data/Trash/files/b.JPG").c_str()));
    EXPECT_EQ(m_messages.size(), 3u);
}

// Without its record, the desktop can't put a picture back.
TEST_F(Browser, DeletesNoPictureBeforeItsRecordIsOnTheDisk)
{
    Open(m_folder.GetPath(), "bdac");
    SelectItems("bda");
    recordsInTime = 0;
    m_browser->DeleteFiles(true);
    EXPECT_EQ(recordsInTime, 3);
    EXPECT_EQ(m_folder.List(), "c.JPG ");
}

TEST_F(Browser, DeletesNoPictureWhoseTabIsOpen)
{
    EventLog log;
    m_manager.AddObserver(&log);
    BfDocumentManager documents;
    const auto tab = documents.AddTab(std::make_shared<BfDocSummary>(m_folder / "a.JPG"));
    Open(m_folder.GetPath(), "bdac");
    SelectItems("ba");
    m_browser->DeleteFiles(true);
    EXPECT_EQ(GetDisplayed() + GetSelected(), "daca");
    EXPECT_EQ(m_folder.List(), "a.JPG c.JPG d.JPG ");
    EXPECT_EQ(log.TakeMessages(),
              std::vector<XpString>{
                  "“a.JPG” is open in the edit layout and was left as it is. Close it there first."});

    documents.RemoveSummary(tab);
    m_browser->DeleteFiles(true);
    EXPECT_EQ(m_folder.List(), "c.JPG d.JPG ");
    m_manager.Stop();
}

TEST_F(Browser, RotatesWhatItCanAndNamesTheRest)
{
    const std::vector<uint8_t> grey(16 * 16 * 3, 128);
    const std::vector<uint8_t> bare = EncodeJpeg(grey, 16, 16, 90, {.orientation = 0});
    m_folder.Write("b.JPG", {reinterpret_cast<const char*>(bare.data()), bare.size()});
    m_folder.Write("e.JPG", "no picture");
    const BcPreviewCache cache;
    Open(m_folder.GetPath(), "dacbe");
    SelectItems("dacbe");
    fs::remove((m_folder / "d.JPG").c_str());
    m_browser->GetItem(1)->m_bBroken = true; // as if its disk had failed for a moment
    m_browser->RotateSelectedItems(3);
    const auto getOrientation = [&](const char* name) {
        XpImageProperty picture;
        return picture.Open(m_folder / name) ? picture.GetOrientation() : -1;
    };
    EXPECT_EQ(getOrientation("a.JPG"), 6);
    EXPECT_EQ(getOrientation("c.JPG"), 6);
    ASSERT_EQ(m_messages.size(), 1u);
    for (const char* text : {"“b.JPG” was not rotated", "the edit layout",
                             "“e.JPG” was left out. It is damaged", "“d.JPG” no longer exists"})
        EXPECT_NE(m_messages[0].find(text), std::string::npos) << m_messages[0];
}

// Another program has just renumbered the pictures, which are still being read. Later, it exchanges two of
// them before the next rotation.
TEST_F(Browser, KeepsTheMarksOfPicturesThatAreRotatedAtOnce)
{
    const ScratchFolder folder("/dev/shm");
    for (const auto& [name, stars] : {std::pair("a.JPG", 1), {"b.JPG", 2}, {"c.JPG", 3}}) {
        GiveLabel(folder.Write(name, MakePicture("2024:01:03 00:00:00", name)), stars, 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // as no disk tells shorter times
    }
    const auto rename = [&](const char* from, const char* to) {
        fs::rename((folder / from).c_str(), (folder / to).c_str());
    };
    BcLabelInfo::GetInstance().Close();
    for (const auto& [from, to] : {std::pair("c.JPG", "d.JPG"), {"b.JPG", "c.JPG"}, {"a.JPG", "b.JPG"}})
        rename(from, to);
    BcLabelInfo::GetInstance().Open(folder.GetPath());
    BcThumbnailItem item(folder / "b.JPG", 0, nullptr, nullptr);
    EXPECT_TRUE(item.RotateLeft());
    for (const auto& [name, stars] : {std::pair("b.JPG", 1), {"c.JPG", 2}, {"d.JPG", 3}})
        EXPECT_EQ(ReadLabel(folder / name), stars * 10) << name;

    for (const auto& [from, to] : {std::pair("b.JPG", "x"), {"c.JPG", "b.JPG"}, {"x", "c.JPG"}})
        rename(from, to);
    EXPECT_TRUE(item.RotateLeft());
    for (const auto& [name, stars] : {std::pair("b.JPG", 2), {"c.JPG", 1}, {"d.JPG", 3}})
        EXPECT_EQ(GetLabel(folder / name), stars * 10) << name;
}

TEST_F(Browser, LeavesTheRestWhenTheUserStopsIt)
{
    Open(m_folder.GetPath(), "bdac");
    BfSetFileSteps([](const XpString&, size_t, const std::function<void(size_t)>& step) {
        step(0);
        return size_t{1};
    });
    SelectItems("bda");
    m_browser->DeleteFiles(true);
    BfSetFileSteps({});
    EXPECT_EQ(GetDisplayed(), "dac");
    EXPECT_EQ(GetSelected(), "da");
    EXPECT_EQ(m_folder.List(), "a.JPG c.JPG d.JPG ");
}

TEST_F(Browser, FollowsWhatOtherProgramsDo)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->SetCurrentItem(2);
    m_browser->AddToSelection(m_browser->GetItem(1));
    m_browser->GetItem(2)->SetLabels(4);
    (void)BcLabelInfo::GetInstance().Save();
    ASSERT_EQ(mkfifo(m_home / "pipe.JPG", 0600), 0); // nobody ever writes into it
    fs::rename((m_home / "pipe.JPG").c_str(), (m_folder / "pipe.JPG").c_str());
    m_folder.Write("e.JPG", MakePicture("2024:01:01 12:00:00", "ZOR-8"));
    fs::remove((m_folder / "b.JPG").c_str());
    EXPECT_TRUE(Shows("edac"));
    EXPECT_TRUE(
        WaitFor([&] { return std::ranges::count(m_browser->GetModelNames(), XpString("ZOR-8")) == 1; }));
    EXPECT_EQ(GetCurrent() + GetSelected(), "aad");

    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "z.JPG").c_str());
    EXPECT_TRUE(Shows("edzc"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "zzd");
    EXPECT_TRUE(WaitFor([&] { return m_browser->GetItem(2)->GetLabels() == 4; }));

    fs::remove_all(m_folder.GetPath().c_str());
    EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state == BC_FOLDER_MISSING; }));
}

TEST_F(Browser, ShowsMarksWithTheirPicturesWhateverOtherProgramsDo)
{
    Open(m_folder.GetPath(), "bdac");
    const auto getItem = [&](const char* name) {
        return m_browser->GetItem(xpint32(GetDisplayed().find(name)));
    };
    const auto shows = [&](const char* name, int stars, int labels) {
        return WaitFor([&] {
            const auto item = getItem(name);
            return item && item->GetRating() == stars && item->GetLabels() == labels;
        });
    };
    getItem("a")->SetRating(3);
    getItem("c")->SetLabels(4);
    (void)BcLabelInfo::GetInstance().Save();
    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "x").c_str());
    fs::rename((m_folder / "c.JPG").c_str(), (m_folder / "a.JPG").c_str());
    fs::rename((m_folder / "x").c_str(), (m_folder / "c.JPG").c_str());
    EXPECT_TRUE(shows("a", 0, 4));
    EXPECT_TRUE(shows("c", 3, 0));
    getItem("a")->SetRating(1);
    (void)BcLabelInfo::GetInstance().Save();

    // A new picture comes with its label, and another window of the program labels one that is here.
    m_folder.Write("e.JPG", MakePicture("2024:01:05 00:00:00"));
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>e.JPG</key><dict><key>Rate</key><integer>5</integer><key>Color</key>"
                   "<integer>2</integer></dict><key>b.JPG</key><dict><key>Rate</key><integer>2</integer>"
                   "<key>Color</key><integer>1</integer></dict></dict></plist>");
    EXPECT_TRUE(shows("e", 5, 2));
    EXPECT_TRUE(shows("b", 2, 1));
    getItem("e")->ClickLabel(0);
    EXPECT_EQ(ReadLabel(m_folder / "e.JPG"), 56);
}

// Import programs rename a picture within a second of its arrival, when the grid still shows its old name.
TEST_F(Browser, GivesAStarToThePictureThatHasJustBeenRenamed)
{
    Open(m_folder.GetPath(), "bdac");
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    const auto item = m_browser->GetItem(2);
    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "e.JPG").c_str());
    item->SetRating(3);
    EXPECT_TRUE(::WaitFor([&] { return GetLabel(m_folder / "e.JPG") == 30; }));

    EXPECT_TRUE(::WaitFor([&] { return item->m_fileNumber == 0; })) << "known to the browser";
    item->SetLabels(4);
    EXPECT_TRUE(::WaitFor([&] { return GetLabel(m_folder / "e.JPG") == 34; }));
    m_folder.Write("a.JPG", MakePicture("2024:01:05 00:00:00"));
    labels.Follow(m_folder.GetPath(), {"a.JPG"});
    EXPECT_EQ(GetLabel(m_folder / "a.JPG"), -1);
}

TEST_F(Browser, KeepsAFileThatIsWrittenAnewWhileTheProgramIsBusy)
{
    Open(m_folder.GetPath(), "bdac");
    const std::string picture = ReadWholeFile(m_folder / "a.JPG");
    fs::remove((m_folder / "a.JPG").c_str());
    std::this_thread::sleep_for(
        std::chrono::milliseconds(400)); // until the browser knows it, but this thread doesn't
    m_folder.Write("a.JPG", picture);
    m_folder.Write("e.JPG", MakePicture("2024:01:05 00:00:00"));
    EXPECT_TRUE(::WaitFor([&] { return GetDisplayed() == "bdace"; }));
    EXPECT_TRUE(Shows("bdace"));
}

TEST_F(Browser, RatesAndLabelsTheSelection)
{
    Open(m_folder.GetPath(), "bdac");
    SelectItems("bd");
    m_browser->ApplyRatingToSelection(3);
    m_browser->GetItem(0)->SetLabels(4);
    m_browser->ToggleLabelOnSelection(0); // only one was red
    EXPECT_EQ(m_browser->GetItem(1)->GetLabels(), 4);
    m_browser->ToggleLabelOnSelection(1);
    m_browser->ToggleLabelOnSelection(0);
    EXPECT_EQ(m_browser->GetItem(0)->GetLabels(), 2);
    m_browser->ToggleLabelOnSelection(4);
    EXPECT_EQ(m_browser->GetItem(0)->GetLabels(), 0);
    EXPECT_EQ(m_browser->GetItem(1)->GetRating(), 3);
    EXPECT_EQ(m_browser->GetItem(2)->GetRating(), 0);
}

TEST_F(Browser, ShowsFilesThatTheProgramWrites)
{
    Open(m_folder.GetPath(), "bdac");
    m_browser->AddFile(m_folder.Write("e.JPG", MakePicture("2024:01:01 12:00:00")));
    m_browser->AddFile(m_home.Write("f.JPG", MakePicture("2024:01:01 12:00:00")));
    m_browser->AddFile(m_folder.Write("g.txt", ""));
    EXPECT_TRUE(Shows("bedac"));
    m_browser->AddFile(m_folder / "e.JPG");
    EXPECT_EQ(m_browser->GetFolderStatus().total, 5);

    // When sorted in the folder's order, new files take their places in it.
    for (const char* name : {"c2.JPG", "c1.JPG", "A.TIF", "1.JPG"})
        m_browser->AddFile(m_folder.Write(name, MakePicture("2024:01:01 12:00:00")));
    m_browser->SetSortKey(SORT_BY_FOLDER);
    EXPECT_TRUE(Shows("1aAbcccde"));
    EXPECT_EQ(m_browser->GetItem(5)->GetFileName(), "c1.JPG");
}

// Otherwise the next stars would go to a picture that isn't there.
TEST_F(Browser, ShowsNoOldNameOfAnExportedPicture)
{
    EventLog log; // hears of everything after the browser
    m_manager.AddObserver(&log);
    const auto document = BfDocument::Create(std::make_shared<BfDocSummary>(m_folder / "a.JPG"));
    Open(m_folder.GetPath(), "bdac");
    fs::rename((m_folder / "a.JPG").c_str(), (m_folder / "e.JPG").c_str());
    EXPECT_TRUE(Shows("bdec"));
    (void)log.TakeCodes();
    BfPostEvent(document, BF_NOTIFY_PROGRESS_FINISHED);
    EXPECT_FALSE(log.TakeCodes().empty());
    EXPECT_EQ(m_browser->GetFolderStatus().total, 4);
    m_manager.Stop();
}

TEST_F(Browser, SelectsWhatWasMadeOfTheSelectedPicture)
{
    struct Case
    {
        const char* selected;
        const char* made;
        const char* expected; // the current one, and all selected ones
    };
    for (const Case& c : {Case{"a", "e.JPG", "ee"}, Case{"dac", "f.JPG", "ddfc"}, Case{"b", "g.JPG", "bb"},
                          Case{"a", "g.JPG", "gg"}}) {
        Open("", "");
        m_browser->SetFolder(m_folder.GetPath());
        ASSERT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state == BC_FOLDER_LOADED; }));
        const std::string names = c.selected;
        m_browser->SetCurrentItem(xpint32(GetDisplayed().find(names[0])));
        for (const char name : names.substr(1))
            m_browser->AddToSelection(m_browser->GetItem(xpint32(GetDisplayed().find(name))));
        m_browser->AddFile(m_folder.Write(c.made, MakePicture("2024:01:05 00:00:00")), m_folder / "a.JPG");
        EXPECT_TRUE(WaitFor([&] { return GetCurrent() + GetSelected() == c.expected; }))
            << c.selected << ": " << GetCurrent() << GetSelected();
    }
}

// Otherwise the next key would change another picture than the user has just seen.
TEST_F(Browser, GoesOnWithThePictureOfTheEditLayout)
{
    const XpString edited = m_folder / "a.JPG";
    const auto open = [&] { Open(m_folder.GetPath(), "bdac"); };
    const struct
    {
        const char* name;
        std::function<void()> act;
        const char* expected; // the current one, and all selected ones
    } cases[] = {
        {"nothing chosen", [&] { open(), m_browser->ReturnFrom(edited); }, "aa"},
        {"another folder before", [&] { m_browser->ReturnFrom(edited), open(); }, "aa"},
        {"still loading", [&] { m_browser->SetFolder(m_folder.GetPath()), m_browser->ReturnFrom(edited); },
         "aa"},
        {"another one chosen", [&] { open(), m_browser->SetCurrentItem(3), m_browser->ReturnFrom(edited); },
         "cc"},
        {"read again since",
         [&] { open(), m_browser->SetCurrentItem(3), open(), m_browser->ReturnFrom(edited); }, "cc"},
        {"hidden",
         [&] {
             open();
             m_browser->ReturnFrom(m_folder / "c.JPG");
             m_browser->SetFilter(FILTER_UNRATED);
             ASSERT_TRUE(Shows("bdc"));
             m_browser->ReturnFrom(edited);
         },
         "cc"},
    };
    GiveLabel(edited, 3, 0);
    for (const auto& [name, act, expected] : cases) {
        Open(m_home.GetPath(), "");
        act();
        EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state == BC_FOLDER_LOADED; }));
        EXPECT_EQ(GetCurrent() + GetSelected(), expected) << name;
    }
}

// Otherwise the preview would stay empty while a slow folder is read.
TEST_F(Browser, ShowsThePictureOfTheEditLayoutBeforeItIsListed)
{
    BcLbViewController lightbox;
    BfOperationSettings settings;
    settings.SetViewMode(BF_VIEW_MODE_LIGHTBOX);
    Gate gate;
    m_manager.AddObserver(&gate);
    const XpString edited = m_folder / "c.JPG";
    m_browser->ReturnFrom(edited);
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(
        WaitFor([&] { return lightbox.GetDocument() && lightbox.GetDocument()->GetFilePath() == edited; }));
    EXPECT_EQ(GetCurrent() + GetSelected(), "");
    gate.Open();
    EXPECT_TRUE(Shows("bdac"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "cc");
    m_manager.Stop();
}

// A folder so large that it isn't read from its beginning, but from shortly before the picture of the edit
// layout. Keys do nothing until that is there.
class LargeFolder : public Browser
{
protected:
    LargeFolder()
    {
        for (int i = 0; i < count; ++i)
            m_large.Write(GetName(i), MakePicture("2024:01:01 00:00:00"));
    }

    static XpString GetName(int i)
    {
        XpString name;
        name.Format("%03d.JPG", i);
        return name;
    }
    bool ShowsWithCurrent(int shown, const char* current) const
    {
        const auto isShown = [&] {
            const auto item = m_browser->GetCurrentItem();
            return m_browser->GetItemCount() == shown && item && item->GetFileName() == current;
        };
        return WaitFor(isShown);
    }
    bool HasLoaded(int loaded) const
    {
        return WaitFor([&] { return m_browser->GetFolderStatus().loaded == loaded; });
    }

    static constexpr int count = 200;
    const ScratchFolder m_large{"/dev/shm"};
};

TEST_F(LargeFolder, IsReadFromThePictureOfTheEditLayoutOn)
{
    for (const xpint32 sortKey : {SORT_BY_FOLDER, SORT_BY_NAME}) {
        m_browser->SetSortKey(sortKey);
        Gate gates[] = {Gate("000.JPG"), Gate("050.JPG"), Gate("070.JPG")};
        for (Gate& gate : gates)
            m_manager.AddObserver(&gate);
        m_browser->ReturnFrom(m_large / "140.JPG");
        m_browser->SetFolder(m_large.GetPath());
        EXPECT_TRUE(ShowsWithCurrent(110, "140.JPG"));

        // Pictures before the current one push it away seldom, and never while the hand moves.
        gates[0].Open();
        EXPECT_TRUE(HasLoaded(160));
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        EXPECT_EQ(m_browser->GetItemCount(), 110);
        // But what the user writes comes at once.
        m_browser->AddFile(m_large.Write("new.JPG", MakePicture("2024:01:01 00:00:00")));
        EXPECT_TRUE(ShowsWithCurrent(161, "140.JPG"));
        gates[1].Open();
        EXPECT_TRUE(HasLoaded(181));
        m_browser->KeepStill(true);
        gates[2].Open();
        EXPECT_TRUE(HasLoaded(count + 1));
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        EXPECT_EQ(m_browser->GetItemCount(), 161);
        m_browser->KeepStill(false);
        EXPECT_TRUE(ShowsWithCurrent(count + 1, "140.JPG"));
        EXPECT_EQ(m_browser->GetCurrentIndex(), 140);
        Open("", "");
        fs::remove((m_large / "new.JPG").c_str());
        for (Gate& gate : gates)
            m_manager.RemoveObserver(&gate);
    }
}

TEST_F(LargeFolder, GoesOnWithThePictureOfTheEditLayoutWhileItIsRead)
{
    Gate gate("100.JPG");
    m_manager.AddObserver(&gate);
    {
        std::list<Hang> slow;
        for (unsigned i = 0; i < XpGetProcessorCount(); ++i)
            slow.emplace_back(m_large / GetName(int(i)));
        m_browser->SetFolder(m_large.GetPath());
        EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().total == count; }));
        std::this_thread::sleep_for(std::chrono::milliseconds(200)); // until these are being read
        m_browser->ReturnFrom(m_large / "199.JPG");
    }
    EXPECT_TRUE(WaitFor([&] { return GetCurrent() == "1"; }));
    gate.Open();
    EXPECT_TRUE(ShowsWithCurrent(count, "199.JPG"));
    m_manager.Stop();
}

// With several pictures open, the user may return from another one.
TEST_F(LargeFolder, GoesOnWithAnotherPictureThatWasPassedOver)
{
    Gate gates[] = {Gate("000.JPG"), Gate("030.JPG"), Gate("081.JPG")};
    for (Gate& gate : gates)
        m_manager.AddObserver(&gate);
    m_browser->ReturnFrom(m_large / "140.JPG");
    m_browser->SetFolder(m_large.GetPath());
    EXPECT_TRUE(ShowsWithCurrent(110, "140.JPG"));
    gates[0].Open();
    EXPECT_TRUE(HasLoaded(140));
    m_browser->KeepStill(true); // on the way to the button
    m_browser->ReturnFrom(m_large / "020.JPG");
    EXPECT_TRUE(ShowsWithCurrent(140, "020.JPG")); // is read already
    m_browser->KeepStill(true);
    m_browser->ReturnFrom(m_large / "080.JPG");
    gates[1].Open();
    EXPECT_TRUE(ShowsWithCurrent(191, "080.JPG"));
    gates[2].Open();
    EXPECT_TRUE(ShowsWithCurrent(count, "080.JPG"));
    m_manager.Stop();
}

TEST_F(LargeFolder, KeepsItsOrderAmongEqualStarsWhereverItIsReadFrom)
{
    m_browser->SetSortKey(SORT_BY_RATING);
    m_browser->ReturnFrom(m_large / "140.JPG");
    m_browser->SetFolder(m_large.GetPath());
    EXPECT_TRUE(ShowsWithCurrent(count, "140.JPG"));
    EXPECT_EQ(m_browser->GetCurrentIndex(), 140);
}

// Otherwise keys would do nothing until the whole folder is read.
TEST_F(Browser, AwaitsNoPictureThatTheFilterHides)
{
    m_folder.Write("b.KT2", "damaged");
    Gate gate;
    m_manager.AddObserver(&gate);
    m_browser->SetFilter(FILTER_RAW_ONLY);
    m_browser->ReturnFrom(m_folder / "a.JPG");
    m_browser->SetFolder(m_folder.GetPath());
    EXPECT_TRUE(Shows("b"));
    EXPECT_EQ(GetCurrent() + GetSelected(), "bb");
    gate.Open();
    m_manager.Stop();
}

class BrowserThreads : public Browser
{
};

TEST_F(BrowserThreads, QuickClicksThroughFoldersLoseNoLabel)
{
    const ScratchFolder others[2];
    for (const ScratchFolder& folder : others)
        for (const char* name : {"a.JPG", "b.JPG", "c.JPG"})
            folder.Write(name, MakePicture("2024:01:01 00:00:00"));
    for (int i = 0; i < 3; ++i)
        for (const char* name : {"a.JPG", "b.JPG", "c.JPG"})
            GiveLabel((i < 2 ? others[i] : m_folder) / name, i + 1, 7);

    for (int click = 0; click < 60; ++click) {
        const int i = click % 3;
        m_browser->SetFolder((i < 2 ? others[i] : m_folder).GetPath());
        if (click % 7 == 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        if (const auto item = m_browser->GetItem(0))
            item->SetLabels(7);
        m_browser->SetFilter(FILTER_RATING_AT_LEAST_1);
    }
    EXPECT_TRUE(WaitFor([&] { return m_browser->GetFolderStatus().state == BC_FOLDER_LOADED; }));
    for (int i = 0; i < 3; ++i)
        for (const char* name : {"a.JPG", "b.JPG", "c.JPG"}) {
            const XpString picture = (i < 2 ? others[i] : m_folder) / name;
            EXPECT_EQ(ReadLabel(picture), i * 10 + 17) << picture;
        }
}
