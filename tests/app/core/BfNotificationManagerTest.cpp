#include "BfNotificationManager.h"

#include "BfShell.h"
#include "BfView.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <thread>
#include <vector>

namespace {

class Observer : public IBfNotificationObserver
{
public:
    explicit Observer(std::function<void(const XpSharedPtr<BfNotification>&)> update)
        : m_update(std::move(update))
    {
    }
    void Update(const XpSharedPtr<BfNotification>& notification) override { m_update(notification); }

private:
    std::function<void(const XpSharedPtr<BfNotification>&)> m_update;
};

constexpr auto marker = bfNotificationCode(1);
constexpr int threadCount = 8;

// The observers A, B and C, added in this order. They write their letter when the event arrives and then
// do what the test says.
class NotificationManager : public testing::Test
{
protected:
    NotificationManager()
    {
        m_manager.AddObserver(&m_last);
        for (Observer* observer : {&m_a, &m_b, &m_c})
            m_manager.AddObserver(observer);
    }
    ~NotificationManager() override { m_manager.Stop(); }

    void Update(char letter, const XpSharedPtr<BfNotification>& notification)
    {
        if (notification->GetCode() == marker)
            return;
        m_calls += letter;
        if (letter == m_active && m_action)
            m_action(notification);
    }

    // Returns the letters of the observers that were called, in their order.
    std::string Deliver(const XpSharedPtr<BfNotification>& notification)
    {
        m_calls.clear();
        m_manager.Post(notification);
        // Each queue keeps its order, so the marker comes when all is over.
        m_hasMarker = false;
        m_manager.Post(std::make_shared<BfNotificationInternal>(nullptr, marker, nullptr,
                                                                notification->IsWaitable(), true));
        EXPECT_TRUE(BfWaitUntil([&] { return m_hasMarker.load(); }, 60));
        return m_calls;
    }
    std::string DeliverEvent()
    {
        return Deliver(std::make_shared<BfNotificationInternal>(nullptr, BF_NOTIFY_IMAGE_UPDATED, nullptr,
                                                                false, false));
    }

    std::string m_calls;
    char m_active = 'C';
    std::function<void(const XpSharedPtr<BfNotification>&)> m_action;
    std::atomic<bool> m_hasMarker = false;

    BfNotificationManager m_manager;
    Observer m_a{[this](const auto& notification) { Update('A', notification); }};
    Observer m_b{[this](const auto& notification) { Update('B', notification); }};
    Observer m_c{[this](const auto& notification) { Update('C', notification); }};
    Observer m_last{[this](const auto& notification) {
        if (notification->GetCode() != marker)
            return;
        m_hasMarker = true;
        BfWakeWaiters();
    }};
};

// Passes prompts on to the main thread, where the answer is the number that the question carries.
void AnswerOnMainThread(const XpSharedPtr<BfNotification>& notification)
{
    if (notification->GetNotificationType() == BF_TYPE_WARNING)
        BfCallOnMainThread([=] { notification->SetResult(*notification->GetValueOf<int>()); });
}

int AskForNumber(int number)
{
    return BfAskUser(std::make_shared<BfNotificationWarning>(nullptr, BF_COMMAND_SAVE, BfMakeData(number)));
}

// A view model that lives only for a moment. It counts calls in memory of its own, where sanitizers see one
// that comes after its end.
class PassingView : public BfView
{
public:
    PassingView()
    {
        ++s_count;
        Observe();
    }
    ~PassingView() override { --s_count; }
    void Update(const XpSharedPtr<BfNotification>&) override { ++*m_calls; }

    static inline std::atomic<int> s_count = 0;

private:
    std::unique_ptr<std::atomic<int>> m_calls = std::make_unique<std::atomic<int>>(0);
};

} // namespace

TEST_F(NotificationManager, CallsTheNewestFirstUntilOneHandlesIt)
{
    const struct
    {
        const char* name;
        bool isWaitable, isBroadcast, isHandledBefore, doesFirstHandle;
        const char* expected;
    } cases[] = {
        {"nobody handles it", false, false, false, false, "CBA"},
        {"the first handles it", false, false, false, true, "C"},
        {"broadcast", false, true, false, true, "CBA"},
        {"waitable", true, false, false, true, "CBA"},
        {"handled before", false, false, true, false, "C"},
    };
    for (const auto& c : cases) {
        m_action = [&](const auto& notification) {
            if (c.doesFirstHandle)
                notification->SetHandled(true);
        };
        const auto notification = std::make_shared<BfNotificationInternal>(
            nullptr, BF_NOTIFY_IMAGE_UPDATED, nullptr, c.isWaitable, c.isBroadcast);
        notification->SetHandled(c.isHandledBefore);
        EXPECT_EQ(Deliver(notification), c.expected) << c.name;
    }
}

TEST_F(NotificationManager, LetsObserversChangeWhileItDelivers)
{
    m_action = [&](const auto&) { m_manager.RemoveObserver(&m_b); };
    EXPECT_EQ(DeliverEvent(), "CA");
    m_action = [&](const auto&) { m_manager.AddObserver(&m_b); };
    EXPECT_EQ(DeliverEvent(), "CA");
    m_action = nullptr;
    EXPECT_EQ(DeliverEvent(), "BCA");
}

TEST_F(NotificationManager, DeletesAnObserverWhenNobodyCanCallIt)
{
    std::atomic<bool> isGone = false;
    struct Mark
    {
        std::atomic<bool>& isSet;
        ~Mark() { isSet = true; }
    };
    const auto makeObserver = [&] {
        auto observer = std::make_unique<Observer>(
            [mark = XpSharedPtr<Mark>(new Mark{isGone})](const auto&) { ADD_FAILURE() << "called"; });
        m_manager.AddObserver(observer.get());
        isGone = false;
        return observer;
    };

    m_manager.RemoveAndDeleteObserver(makeObserver());
    EXPECT_TRUE(isGone) << "with no delivery running, at once";

    // During a delivery that may still call it, it lives on.
    std::unique_ptr<Observer> observer;
    m_manager.RemoveObserver(&m_c);
    observer = makeObserver();
    m_manager.AddObserver(&m_c);
    m_action = [&](const auto&) {
        m_manager.RemoveAndDeleteObserver(std::move(observer));
        EXPECT_FALSE(isGone);
    };
    EXPECT_EQ(DeliverEvent(), "CBA");
    EXPECT_TRUE(isGone);
}

TEST_F(NotificationManager, CallsNobodyAfterItsEnd)
{
    m_manager.Stop();
    BfPostEvent(nullptr, BF_NOTIFY_IMAGE_UPDATED);
    EXPECT_EQ(AskForNumber(BF_PROMPT_YES), BF_PROMPT_CANCEL);
    EXPECT_EQ(m_calls, "");
}

TEST(BfNotificationThreads, AllArriveAndAllQuestionsAreAnswered)
{
    constexpr int eventCount = 1000;
    constexpr int questionCount = 250;

    BfNotificationManager manager;
    std::atomic<int> events = 0;
    Observer counter([&](const auto& notification) {
        if (notification->GetNotificationType() == BF_TYPE_INTERNAL)
            ++events;
        AnswerOnMainThread(notification);
        BfWakeWaiters();
    });
    manager.AddObserver(&counter);

    std::atomic<int> wrongAnswers = 0;
    const auto ask = [&](int number) { wrongAnswers += AskForNumber(number) != number; };
    std::atomic<int> finished = 0;
    std::vector<std::jthread> threads;
    threads.reserve(threadCount);
    for (int thread = 0; thread < threadCount; ++thread) {
        threads.emplace_back([&, thread] {
            for (int i = 0; i < questionCount; ++i) {
                auto* view = new PassingView;
                for (int j = 0; j < eventCount / questionCount; ++j)
                    BfPostEvent(nullptr, BF_NOTIFY_IMAGE_UPDATED);
                ask(thread * questionCount + i);
                ReleaseViewPeer(view);
            }
            ++finished;
            BfWakeWaiters();
        });
    }
    for (int i = 0; i < questionCount; ++i) // the main thread answers itself, and the others meanwhile
        ask(-i);
    ASSERT_TRUE(BfWaitUntil([&] { return finished == threadCount; }, 60));
    EXPECT_TRUE(BfWaitUntil([&] { return events == threadCount * eventCount; }, 60));
    EXPECT_EQ(wrongAnswers, 0);
    manager.Stop();
    EXPECT_EQ(events, threadCount * eventCount);
    EXPECT_EQ(PassingView::s_count, 0);
}

TEST(BfNotificationThreads, EndInTheMiddleOfEverything)
{
    BfNotificationManager manager;
    std::atomic<int> calls = 0;
    Observer counter([&](const auto& notification) {
        ++calls;
        BfWakeWaiters();
        if (calls < 1000) // later questions stay without an answer
            AnswerOnMainThread(notification);
    });
    manager.AddObserver(&counter);

    std::atomic<bool> isOver = false;
    std::vector<std::jthread> threads;
    threads.reserve(threadCount);
    for (int thread = 0; thread < threadCount; ++thread) {
        threads.emplace_back([&, thread] {
            while (!isOver) {
                auto* view = new PassingView;
                for (int i = 0; i < 10; ++i)
                    BfPostEvent(nullptr, BF_NOTIFY_IMAGE_UPDATED);
                const int answer = AskForNumber(100 + thread);
                EXPECT_TRUE(answer == 100 + thread || answer == BF_PROMPT_CANCEL) << answer;
                ReleaseViewPeer(view);
            }
        });
    }
    ASSERT_TRUE(BfWaitUntil([&] { return calls >= 1000; }, 60));
    manager.Stop();
    const int callsAtTheEnd = calls;
    isOver = true;
    threads.clear();
    EXPECT_EQ(calls, callsAtTheEnd);
    EXPECT_EQ(PassingView::s_count, 0);
}

TEST(BfNotification, WaitsOnlyForWhatCanBeAnswered)
{
    const auto makeQuestion = [] {
        return std::make_shared<BfNotificationError>(nullptr, BF_COMMAND_SAVE, nullptr);
    };
    EXPECT_EQ(BfAskUser(makeQuestion()), BF_PROMPT_CANCEL) << "nobody delivers it";

    const BfNotificationManager manager;
    EXPECT_EQ(BfNotificationProgress(nullptr, BF_COMMAND_SAVE, nullptr).Wait(), XpErrFile);
    const auto question = makeQuestion();
    EXPECT_EQ(question->Wait(0), XpErrSyncBusy);
    question->SetResult(BF_PROMPT_YES);
    EXPECT_EQ(question->Wait(), XpOK);
    EXPECT_EQ(question->GetResult(), BF_PROMPT_YES);

    EXPECT_EQ(question->GetFlags(), BF_PROMPT_ICON_ERROR | BF_PROMPT_OK);
    question->SetButtons(BF_PROMPT_CANCEL);
    EXPECT_EQ(question->GetFlags(), BF_PROMPT_ICON_ERROR | BF_PROMPT_CANCEL);
}
