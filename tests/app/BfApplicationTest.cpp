#include "BfApplication.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfOperationSettings.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "Descriptor.h"
#include "FileServer.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpImageIo.h"
#include "XpRegistry.h"
#include "XpTempFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <vector>

namespace {

// The program with a shell that notes what reaches it and answers questions with Yes.
class Application : public testing::Test
{
protected:
    Application()
    {
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
            unsetenv(name);
        setenv("HOME", m_home.GetPath(), 1);
        setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1);
    }
    ~Application() override
    {
        BfDestroyApplication();
        EXPECT_EQ(BfGetConfiguration(), nullptr);
    }

    void Start()
    {
        BfCreateApplication();
        BfGetApplication()->SetCallbacks(
            [](XpSharedPtr<BfNotification>* notification, void* context) {
                static_cast<Application*>(context)->Show(*notification);
                return true;
            },
            nullptr, this);
    }

    void Show(const XpSharedPtr<BfNotification>& notification)
    {
        {
            const std::lock_guard lock(m_mutex);
            m_shown.push_back(notification);
        }
        ++m_count;
        if (notification->IsWaitable())
            BfCallOnMainThread([=] { notification->SetResult(BF_PROMPT_YES); });
        BfWakeWaiters();
    }

    ScratchFolder m_home;
    std::mutex m_mutex;
    std::vector<XpSharedPtr<BfNotification>> m_shown;
    std::atomic<int> m_count = 0;
};

template <class Event>
XpSharedPtr<BfNotification> MakeEvent()
{
    return std::make_shared<Event>(nullptr, BF_NOTIFY_IMAGE_UPDATED, nullptr, false, true);
}

template <class Report>
XpSharedPtr<BfNotification> MakeReport()
{
    return std::make_shared<Report>(nullptr, BF_COMMAND_SAVE, nullptr);
}

} // namespace

TEST_F(Application, ShowsWhatNobodyElseHasHandled)
{
    Start();
    const struct
    {
        const char* name;
        XpSharedPtr<BfNotification> notification;
        bool isHandled, isCancelled, isShown;
    } cases[] = {
        {"event", MakeEvent<BfNotificationInternal>(), false, false, true},
        {"handled event", MakeEvent<BfNotificationInternal>(), true, false, true},
        {"question", MakeReport<BfNotificationWarning>(), false, false, true},
        {"answered question", MakeReport<BfNotificationWarning>(), true, false, false},
        {"cancelled progress", MakeReport<BfNotificationProgress>(), false, true, false},
        {"of the lightbox", MakeEvent<BfLightboxNotification>(), false, false, false},
        {"of the browser", MakeEvent<BfThumbnailNotification>(), false, false, false},
    };
    for (const auto& c : cases) {
        m_shown.clear();
        c.notification->SetHandled(c.isHandled);
        if (c.isCancelled)
            c.notification->Cancel();
        BfGetApplication()->Update(c.notification);
        EXPECT_EQ(m_shown.size(), size_t(c.isShown)) << c.name;
        EXPECT_EQ(c.notification->IsHandled(), !c.isCancelled) << c.name;
    }
}

TEST_F(Application, RemembersTheLayoutOfTheBrowser)
{
    const XpString file = m_home / "config.xml";
    Start();
    EXPECT_EQ(BfGetApplication()->LoadConfiguration(file), XpErrFileNotFound);
    BfChangeViewMode(BF_VIEW_MODE_LIGHTBOX);
    BfChangeViewMode(BF_VIEW_MODE_EDIT);
    EXPECT_EQ(BfGetViewMode(), BF_VIEW_MODE_EDIT);
    BfGetNotificationManager()->Stop();
    EXPECT_EQ(BfGetApplication()->SaveConfiguration(file), XpOK);
    BfDestroyApplication();

    Start();
    EXPECT_EQ(BfGetApplication()->LoadConfiguration(file), XpOK);
    EXPECT_EQ(BfGetConfiguration()->GetStartViewMode(), BF_VIEW_MODE_LIGHTBOX);
    EXPECT_FALSE(BfGetString("Strings/ApplicationName").IsEmpty());
    (void)BfOpenRegistryKeyForWrite("Dialog")->SetInt("width", 7);
    EXPECT_EQ(BfOpenRegistryKeyForRead("Dialog")->GetInt("width", 0), 7);
}

TEST_F(Application, DevelopsOnlyThePictureInView)
{
    Start();
    RawFileOptions options;
    options.width = 1600;
    options.height = 1200;
    ASSERT_TRUE(RawFile(options).Save((m_home / "a.PNX").c_str()));
    BfChangeViewMode(BF_VIEW_MODE_EDIT);
    XpResult result = XpErrGeneric;
    const XpSharedPtr<BfDocument> document =
        BfGetDocumentController()->OpenDocument(m_home / "a.PNX", result);
    ASSERT_EQ(result, XpOK);

    document->StartRendering();
    BfChangeViewMode(BF_VIEW_MODE_THUMBNAIL);
    document->WaitForFullRendering(); // nothing to wait for
    BfChangeViewMode(BF_VIEW_MODE_EDIT);
    document->WaitForFullRendering();
    EXPECT_FALSE(document->IsRendering()) << "what was cut short is there now";

    document->StartRendering(); // the program quits meanwhile
}

TEST_F(Application, FinishesASaveBeforeItEnds)
{
    Start();
    RawFileOptions options;
    options.width = 1600;
    options.height = 1200;
    const XpString path = m_home / "a.PNX";
    ASSERT_TRUE(RawFile(options).Save(path.c_str()));
    XpResult result = XpErrGeneric;
    XpSharedPtr<BfDocument> document = BfGetDocumentController()->OpenDocument(path, result);
    ASSERT_EQ(result, XpOK);
    const XpString target = m_home / "a.JPG";
    ASSERT_EQ(BfGetDocumentController()->ExportJpeg(false, document, target, XpColorSpaceSrgb, 3, nullptr, 0,
                                                    false),
              XpOK);
    document.reset();
    BfDestroyApplication();
    EXPECT_TRUE(XpImageIo::CreateByPathname(target)->Load(target, 1, nullptr, false, false));
}

TEST_F(Application, TellsWhereItKeepsWhatAServerRefused)
{
    Start();
    const XpString picture = m_home.Write("share/a.jpg", "old");
    FileServer server(m_home / "share");
    server.isKnown = false;
    const Descriptor viewer(open(picture, O_RDONLY | O_CLOEXEC));
    EXPECT_NE(XpTempFile(m_home.Write("share/tmp_0.tmp", "new")).Replace(picture), XpOK);
    EXPECT_TRUE(WaitFor([&] {
        const std::lock_guard lock(m_mutex);
        return std::ranges::any_of(m_shown, [&](const auto& notification) {
            const auto* const message = notification->template GetValueOf<XpString>();
            return message && message->Find(m_home / "share/a(1).jpg") >= 0;
        });
    }));
}

TEST_F(Application, TellsWaitingMessagesOfItsEnd)
{
    Start();
    bool isEndKnown = false;
    BfCallOnMainThread([&] {
        const BfNotificationManager* const manager = BfGetNotificationManager();
        isEndKnown = manager && manager->IsTerminating();
    });
    BfDestroyApplication();
    EXPECT_TRUE(isEndKnown);
}

TEST_F(Application, TellsThatItsTextsAreMissing)
{
    setenv("LUVARA_RESOURCES", m_home.GetPath(), 1);
    Start();
    BfGetApplication()->ReportProblemsOfStart();
    ASSERT_TRUE(BfWaitUntil([&] { return m_count == 1; }, 60));
    const auto error = std::dynamic_pointer_cast<BfNotificationError>(m_shown.front());
    ASSERT_TRUE(error);
    EXPECT_EQ(error->GetMessage(), "Can't load Strings.xml");
}

// Quits while threads ask questions, wait for answers and post events.
using ApplicationThreads = Application;
TEST_F(ApplicationThreads, QuitsInTheMiddleOfQuestions)
{
    Start();
    std::atomic<bool> isOver = false;
    std::vector<std::jthread> workers;
    workers.reserve(4);
    for (int i = 0; i < 4; ++i) {
        workers.emplace_back([&] {
            while (!isOver) {
                BfPostEvent(nullptr, BF_NOTIFY_IMAGE_UPDATED);
                const int answer =
                    BfAskUser(std::make_shared<BfNotificationWarning>(nullptr, BF_COMMAND_SAVE, nullptr));
                EXPECT_TRUE(answer == BF_PROMPT_YES || answer == BF_PROMPT_CANCEL);
            }
        });
    }
    EXPECT_TRUE(BfWaitUntil([&] { return m_count > 100; }, 60));
    BfGetNotificationManager()->Stop();
    isOver = true;
    workers.clear();
}
