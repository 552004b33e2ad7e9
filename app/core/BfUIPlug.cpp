#include "BfUIPlug.h"

#include "BfNotificationManager.h"

void BfUIPlug::SetCallbacks(NotifyCallback notify, UpdateCallback update, void* context)
{
    const std::lock_guard lock(m_mutex);
    m_owner = {notify, update, context};
}

BfUIPlug::Owner BfUIPlug::GetOwner() const
{
    const BfNotificationManager* manager = BfGetNotificationManager();
    if (manager && manager->IsTerminating())
        return {};
    const std::lock_guard lock(m_mutex);
    return m_owner;
}

bool BfUIPlug::PostNotification(const XpSharedPtr<BfNotification>& notification) const
{
    const Owner owner = GetOwner();
    XpSharedPtr<BfNotification> copy = notification;
    return owner.notify && owner.notify(&copy, owner.context);
}

void BfUIPlug::UpdateUI() const
{
    if (const Owner owner = GetOwner(); owner.update)
        owner.update(owner.context);
}
