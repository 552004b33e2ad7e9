#include "IUIPlugOwner.h"

#include "BfShell.h"

#include <condition_variable>
#include <map>
#include <mutex>

namespace {

struct Visits
{
    int bindings = 0;
    int calls = 0; // from other threads that are inside the owner now
};

std::mutex visitsLock; // guards the map; no other lock is taken while it is held
std::condition_variable ownerLeft;
std::map<const void*, Visits> visits; // by owner

// Keeps the owner alive during a call from another thread. Owners are destroyed on the main thread, so none
// is destroyed during a call from there.
class Visit
{
public:
    explicit Visit(const void* owner)
    {
        const std::lock_guard guard(visitsLock);
        const auto place = visits.find(owner);
        if (place == visits.end() || place->second.bindings == 0)
            return;
        m_isAllowed = true;
        if (BfIsMainThread())
            return;
        m_visits = &place->second;
        ++m_visits->calls;
    }
    ~Visit()
    {
        if (!m_visits)
            return;
        const std::lock_guard guard(visitsLock);
        if (--m_visits->calls == 0)
            ownerLeft.notify_all();
    }
    Visit(const Visit&) = delete;
    Visit& operator=(const Visit&) = delete;

    explicit operator bool() const { return m_isAllowed; }

private:
    bool m_isAllowed = false;
    Visits* m_visits = nullptr; // stays where it is until the last call has left
};

} // namespace

bool UIPlugPostNotification(XpSharedPtr<BfNotification>* notification, void* context)
{
    const Visit visit(context);
    return visit && static_cast<IUIPlugOwner*>(context)->PostNotification(notification);
}

void UIPlugUpdateUI(void* context)
{
    if (const Visit visit(context); visit)
        static_cast<IUIPlugOwner*>(context)->UpdateUI();
}

UIPlugBinding::UIPlugBinding(BfUIPlug& plug, IUIPlugOwner& owner) : m_plug(plug), m_owner(owner)
{
    {
        const std::lock_guard guard(visitsLock);
        ++visits[&owner].bindings;
    }
    plug.SetCallbacks(UIPlugPostNotification, UIPlugUpdateUI, &owner);
}

UIPlugBinding::~UIPlugBinding()
{
    m_plug.SetCallbacks(nullptr, nullptr, nullptr);
    std::unique_lock guard(visitsLock);
    Visits& owner = visits[&m_owner];
    if (--owner.bindings)
        return;
    ownerLeft.wait(guard, [&] { return owner.calls == 0; });
    visits.erase(&m_owner);
}
