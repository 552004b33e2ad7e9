#include "IUIPlugOwner.h"
#include "MainThread.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include <optional>
#include <thread>
#include <vector>

namespace {

// As palettes are: it answers at once and refreshes itself later.
class Owner : public QObject, IUIPlugOwner
{
public:
    Owner(BfUIPlug& plug, int& refreshes)
        : m_refresh(this, [&refreshes] { ++refreshes; }), m_binding(plug, *this)
    {
    }

private:
    bool PostNotification(XpSharedPtr<BfNotification>*) override
    {
        m_refresh.Request();
        return true;
    }
    void UpdateUI() override { m_refresh.Request(); }

    QueuedRefresh m_refresh;
    UIPlugBinding m_binding;
};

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
    for (int i = 0; i < 4; ++i)
        core.emplace_back([&] {
            while (!isOver) {
                plug.UpdateUI();
                plug.PostNotification({});
            }
        });
    int refreshes = 0;
    for (int i = 0; i < 200; ++i) {
        std::optional<Owner> owner(std::in_place, plug, refreshes);
        if (i % 2)
            QCoreApplication::processEvents();
    }
    std::optional<Owner> last(std::in_place, plug, refreshes);
    const int before = refreshes;
    while (refreshes == before)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    last.reset();
    isOver = true;
    core.clear();
    EXPECT_FALSE(plug.PostNotification({}));
}
