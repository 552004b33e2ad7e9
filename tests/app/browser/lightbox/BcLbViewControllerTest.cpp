#include "BcLbViewController.h"

#include "BcLbViewNavigator.h"
#include "BfConfiguration.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "EventLog.h"
#include "Pictures.h"
#include "VmEngine.h"
#include "WaitFor.h"
#include "XpImageIo.h"

#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

using testing::ElementsAre;

namespace {

// The parts of the program that the lightbox needs. The log remembers its events.
struct Program
{
    Program()
    {
        (void)quor_velmic::InitializeEngine(4);
        (void)strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
        settings.SetViewMode(BF_VIEW_MODE_LIGHTBOX);
        notifications.AddObserver(&log);
    }
    ~Program() { notifications.Stop(); }

    struct Engine
    {
        ~Engine() { (void)quor_velmic::TerminateEngine(); }
    };

    Engine engine;
    EventLog log;
    BfStringsManager strings;
    BfOperationSettings settings;
    BfConfiguration configuration;
    BfNotificationManager notifications;
};

class LightboxThreads : public testing::Test
{
protected:
    LightboxThreads() { m_lightbox.SetPaneSize({160, 90}); }
    ~LightboxThreads() override { m_program.notifications.Stop(); }

    // The events up to the first one of this kind, without those that tell of the progress. On a busy machine
    // a picture is also shown while it loads: here that counts as once.
    std::vector<int> WaitFor(bfNotificationCode last)
    {
        std::vector<int> codes;
        EXPECT_TRUE(::WaitFor([&] {
            for (const int code : m_program.log.TakeCodes()) {
                const bool isAgain = code == BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED && !codes.empty() &&
                                     codes.back() == BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED;
                if (code != BF_NOTIFY_LIGHTBOX_RENDERING_PROGRESS && !isAgain)
                    codes.push_back(code);
            }
            return std::ranges::find(codes, last) != codes.end();
        })) << "no event "
            << last;
        return codes;
    }

    void ChangeViewMode(int mode)
    {
        m_program.settings.SetViewMode(mode);
        BfPostLightboxEvent(BF_NOTIFY_VIEW_MODE_CHANGED);
    }

    const ScratchFolder m_folder;
    Program m_program;
    BcLbViewController m_lightbox;
};

constexpr int update = BF_NOTIFY_LIGHTBOX_UPDATE;
constexpr int shown = BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED;
constexpr int begun = BF_NOTIFY_LIGHTBOX_PREVIEW_READY;
constexpr int rendered = BF_NOTIFY_LIGHTBOX_RENDERED;

// After a longer pause between two choices, the lightbox may show a picture that is only passed over. Two
// shorter ones together stay below its limit of 100 ms.
constexpr std::chrono::milliseconds longPause(45);

} // namespace

TEST_F(LightboxThreads, TellHowFarAPictureIs)
{
    m_lightbox.SetCurrentFile(WriteRaw(m_folder, "a.PNX"));
    EXPECT_THAT(WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED), ElementsAre(update, shown, begun, rendered));
    const XpString jpeg = WriteJpeg(m_folder, "b.JPG", 80, 40);
    m_lightbox.SetCurrentFile(jpeg);
    EXPECT_THAT(WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED), ElementsAre(update, shown, rendered));
    m_lightbox.SetCurrentFile(jpeg);
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre());

    // A damaged file has a document, too: without one, the browser would take the lightbox for empty.
    m_lightbox.SetCurrentFile(m_folder.Write("c.PNX", "no picture"));
    EXPECT_THAT(WaitFor(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED), ElementsAre(update, shown));
    ASSERT_TRUE(m_lightbox.GetDocument());
    EXPECT_FALSE(m_lightbox.GetDocument()->GetFrame().pixmap);
    m_lightbox.SetCurrentFile("");
    EXPECT_THAT(WaitFor(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED), testing::Contains(shown));
    EXPECT_TRUE(::WaitFor([&] { return !m_lightbox.GetDocument(); }));
}

TEST_F(LightboxThreads, KnowTheSettingsOfEveryRawFile)
{
    m_lightbox.SetShowParameters(true);
    m_lightbox.SetCurrentFile(WriteRaw(m_folder, "a.PNX")); // as the camera has written it
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    EXPECT_TRUE(m_lightbox.IsParametersViewShown());
    EXPECT_EQ(m_lightbox.GetImageView()->GetParameters().GetName(), "a: Current");
    for (const XpString& other :
         {m_folder.Write("b.PNX", "no picture"), WriteJpeg(m_folder, "b.JPG", 80, 40)}) {
        m_lightbox.SetCurrentFile(other);
        (void)WaitFor(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED);
        EXPECT_TRUE(::WaitFor([&] { return !m_lightbox.IsParametersViewShown(); })) << other;
    }
}

TEST_F(LightboxThreads, DropAPictureWhileTheNextOneLoads)
{
    m_lightbox.SetCurrentFile(WriteJpeg(m_folder, "a.JPG", 80, 40));
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    const XpString slow = m_folder / "b.JPG";
    ASSERT_EQ(mkfifo(slow, 0600), 0); // answers when somebody writes into the pipe
    m_lightbox.SetCurrentFile(slow);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED);
    ASSERT_TRUE(m_lightbox.GetDocument());
    EXPECT_EQ(m_lightbox.GetDocument()->GetFilePath(), slow);
    EXPECT_TRUE(m_lightbox.GetDocument()->IsLoading());

    // What comes late is not shown any more.
    const XpString next = WriteJpeg(m_folder, "c.JPG", 80, 40);
    m_lightbox.SetCurrentFile(next);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED);
    EXPECT_EQ(m_lightbox.GetDocument()->GetFilePath(), next);
    const int disk = open(slow, O_RDWR | O_CLOEXEC); // never waits for a reader
    ASSERT_EQ(unlink(slow), 0);
    close(disk);
    EXPECT_THAT(WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED), ElementsAre(shown, rendered));
    EXPECT_EQ(m_lightbox.GetDocument()->GetFilePath(), next);
    EXPECT_FALSE(m_lightbox.GetDocument()->IsLoading());
}

TEST_F(LightboxThreads, ShowAPictureWhileOthersArePassedOver)
{
    const XpString first = WriteJpeg(m_folder, "a.JPG", 80, 40);
    m_lightbox.SetCurrentFile(first);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    const XpString slow = m_folder / "b.JPG";
    ASSERT_EQ(mkfifo(slow, 0600), 0);
    XpString path;
    bool isPaused = false; // on a busy machine
    auto last = std::chrono::steady_clock::now();
    for (int i = 0; i < 15; ++i) {
        path = i % 2 ? m_folder / "c.JPG" : slow;
        m_lightbox.SetCurrentFile(path);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        const bool isFirst = m_lightbox.GetDocument()->GetFilePath() == first;
        const auto now = std::chrono::steady_clock::now();
        isPaused |= now - last > longPause;
        EXPECT_TRUE(isFirst || isPaused) << i;
        last = now;
    }
    EXPECT_TRUE(::WaitFor([&] { return m_lightbox.GetDocument()->GetFilePath() == path; }));
    const int disk = open(slow, O_RDWR | O_CLOEXEC);
    ASSERT_EQ(unlink(slow), 0);
    close(disk);
}

TEST_F(LightboxThreads, DevelopOnlyWhatIsLookedAt)
{
    const XpString first = WriteRaw(m_folder, "0.PNX");
    XpString path;
    int longPauses = 0; // on a busy machine
    auto last = std::chrono::steady_clock::now();
    for (int i = 1; i <= 200; ++i) {
        path = m_folder / (std::to_string(i) + ".PNX").c_str();
        std::filesystem::create_hard_link(first.c_str(), path.c_str());
        m_lightbox.SetCurrentFile(path);
        const auto now = std::chrono::steady_clock::now();
        longPauses += now - last > longPause;
        last = now;
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
    const std::vector<int> codes = WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    EXPECT_LE(std::ranges::count(codes, begun), 1 + longPauses);
    EXPECT_TRUE(::WaitFor([&] { return m_lightbox.GetDocument()->GetFilePath() == path; }));
}

TEST_F(LightboxThreads, ShowATurnedFileAsItIs)
{
    const XpString path = WriteJpeg(m_folder, "a.JPG", 80, 40);
    m_lightbox.SetCurrentFile(path);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    EXPECT_LT(m_lightbox.GetDocument()->GetFrame().pixmap->GetXpPixmap()->Row(5)[0], 60);
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(XpImageIo::CreateByPathname(path)->SetOrientation(path, 1), XpOK);
        m_lightbox.RotateLeft();
    }
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    const BcLbFrame frame = m_lightbox.GetDocument()->GetFrame();
    EXPECT_EQ(frame.imageSize, (XpSize{80, 40}));
    EXPECT_GT(frame.pixmap->GetXpPixmap()->Row(5)[0], 180);
}

TEST_F(LightboxThreads, GiveTheMemoryToOtherLayouts)
{
    const XpString path = WriteRaw(m_folder, "a.PNX");
    m_lightbox.SetCurrentFile(path);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    m_lightbox.ActualPixels();
    m_lightbox.Scroll(50, 0);
    const BcLbLayout before = m_lightbox.GetDocument()->GetLayout();
    const XpWeakPtr<BfPixmap> developed = m_lightbox.GetDocument()->GetFrame().pixmap;

    ChangeViewMode(BF_VIEW_MODE_EDIT);
    EXPECT_TRUE(::WaitFor([&] { return developed.expired(); }));

    // The lightbox shows what was saved in the edit layout meanwhile, and the same part of the picture as
    // before.
    RawFile file = MakeRaw();
    file.AddVersion("first", "2024:09:21 17:42:08");
    file.AddVersion("second", "2024:09:21 17:42:09");
    ASSERT_TRUE(file.Save(path.c_str()));
    (void)m_program.log.Take();
    ChangeViewMode(BF_VIEW_MODE_LIGHTBOX);
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    EXPECT_EQ(m_lightbox.GetDocument()->GetLayout(), before);
    m_lightbox.SetShowParameters(true);
    EXPECT_TRUE(m_lightbox.IsParametersViewShown());
    EXPECT_EQ(m_lightbox.GetImageView()->GetParameters().GetName(), "a: Current");
}

TEST_F(LightboxThreads, BeginWithThePictureThatWasChosenElsewhere)
{
    const XpString first = WriteJpeg(m_folder, "a.JPG", 80, 40);
    const XpString slow = m_folder / "b.JPG";
    EXPECT_TRUE(::WaitFor([&] { // once is enough: the machine may be busy
        m_lightbox.SetCurrentFile(first);
        (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
        const XpWeakPtr<BfPixmap> developed = m_lightbox.GetDocument()->GetFrame().pixmap;
        ChangeViewMode(BF_VIEW_MODE_THUMBNAIL);
        EXPECT_TRUE(::WaitFor([&] { return developed.expired(); }));
        EXPECT_EQ(mkfifo(slow, 0600), 0);
        ChangeViewMode(BF_VIEW_MODE_LIGHTBOX);
        const auto start = std::chrono::steady_clock::now();
        m_lightbox.SetCurrentFile(slow);
        EXPECT_TRUE(::WaitFor([&] { return m_lightbox.GetDocument()->GetFilePath() == slow; }));
        const bool isAtOnce = std::chrono::steady_clock::now() - start < std::chrono::milliseconds(90);
        const int disk = open(slow, O_RDWR | O_CLOEXEC);
        EXPECT_EQ(unlink(slow), 0);
        close(disk);
        return isAtOnce;
    }));
}

TEST_F(LightboxThreads, TellThePaneWhatHasChanged)
{
    struct Pane
    {
        std::vector<int> codes; // 0 stands for UpdateUI
    } pane;
    m_lightbox.SetCurrentFile(WriteJpeg(m_folder, "a.JPG", 900, 600));
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    m_lightbox.GetImageView()->SetCallbacks(
        [](XpSharedPtr<BfNotification>* notification, void* context) {
            static_cast<Pane*>(context)->codes.push_back((*notification)->GetCode());
            return false;
        },
        [](void* context) { static_cast<Pane*>(context)->codes.push_back(0); }, &pane);
    m_lightbox.SetShowNavigator(false);
    m_lightbox.RotateLeft();
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    m_lightbox.ActualPixels();
    m_lightbox.ActualPixels();
    m_lightbox.Scroll(5, 5);
    (void)m_program.log.Take();
    constexpr int hidden = 0; // the navigator
    constexpr int zoomed = 0;
    EXPECT_THAT(pane.codes, ElementsAre(hidden, shown, 0, rendered, 0, zoomed, BF_NOTIFY_LIGHTBOX_REDRAW));
    m_lightbox.GetImageView()->SetCallbacks(nullptr, nullptr, nullptr);
}

TEST_F(LightboxThreads, FrameThePartInTheNavigator)
{
    BcLbViewNavigator navigator;
    EXPECT_EQ(navigator.GetVisibleRect(), XpRect(0, 0, 160, 160));
    m_lightbox.SetCurrentFile(WriteJpeg(m_folder, "a.JPG", 900, 600));
    (void)WaitFor(BF_NOTIFY_LIGHTBOX_RENDERED);
    EXPECT_FALSE(navigator.IsShown());
    m_lightbox.SetGridMode(1);
    EXPECT_FALSE(m_lightbox.IsGridVisible()); // its lines would lie too close
    m_lightbox.ActualPixels();
    EXPECT_TRUE(m_lightbox.IsGridVisible());
    EXPECT_TRUE(navigator.IsShown());
    EXPECT_EQ(navigator.GetImageSize(), (XpSize{160, 106}));
    EXPECT_EQ(navigator.GetVisibleRect(), XpRect(66, 45, 93, 60));
    m_lightbox.SetShowNavigator(false);
    EXPECT_FALSE(navigator.IsShown());
}
