#include "MainThread.h"
#include "ViewPeer.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include <optional>
#include <thread>
#include <vector>

namespace {

// Like a palette, it answers at once and refreshes itself later.
class Owner : public QObject, public IUIPlugOwner
{
public:
    explicit Owner(int& refreshes) : m_refresh(this, [&refreshes] { ++refreshes; }) {}

private:
    bool PostNotification(XpSharedPtr<BfNotification>*) override
    {
        m_refresh.Request();
        return true;
    }
    void UpdateUI() override { m_refresh.Request(); }

    QueuedRefresh m_refresh;
};

void WaitForRefresh(const int& refreshes)
{
    const int before = refreshes;
    while (refreshes == before)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

} // namespace

TEST(QueuedRefresh, RunsOnceForAllRequests)
{
    int refreshes = 0;
    std::optional<QObject> receiver(std::in_place);
    const QueuedRefresh refresh(&*receiver, [&] { ++refreshes; });
    for (int i = 0; i < 10; ++i)
        refresh.Request();
    EXPECT_EQ(refreshes, 0);
    QCoreApplication::processEvents();
    EXPECT_EQ(refreshes, 1);
    refresh.Request();
    QCoreApplication::processEvents();
    EXPECT_EQ(refreshes, 2);

    refresh.Request();
    receiver.reset();
    QCoreApplication::processEvents();
    EXPECT_EQ(refreshes, 2);
}

// The core calls from its threads at any moment, also while views come and go.
TEST(BridgeThreads, CallsNoOwnerThatHasGone)
{
    BfUIPlug plug;
    std::atomic<bool> isOver = false;
    std::vector<std::jthread> core;
    core.reserve(4);
    for (int i = 0; i < 4; ++i)
        core.emplace_back([&] {
            while (!isOver) {
                plug.UpdateUI();
                plug.PostNotification({});
            }
        });
    int refreshes = 0;
    for (int i = 0; i < 200; ++i) {
        Owner owner(refreshes);
        const UIPlugBinding binding(plug, owner);
        if (i % 2)
            QCoreApplication::processEvents();
    }
    {
        Owner owner(refreshes);
        const UIPlugBinding binding(plug, owner);
        WaitForRefresh(refreshes);
    }
    isOver = true;
    core.clear();
    EXPECT_FALSE(plug.PostNotification({}));
}

TEST(BridgeThreads, BringsNotificationsToTheView)
{
    BfNotificationManager manager;
    int refreshes = 0;
    for (int i = 0; i < 20; ++i) {
        Owner owner(refreshes);
        const ViewPeer<BfView> view(owner);
        view->Observe();
        BfPostEvent({}, BF_NOTIFY_DOCUMENT_LOADED);
        if (i % 4 == 0)
            WaitForRefresh(refreshes);
    }
    manager.Stop();
}
