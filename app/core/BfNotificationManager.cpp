#include "BfNotificationManager.h"

#include "BfShell.h"

#include <algorithm>

BfNotificationManager::BfNotificationManager()
{
    for (Queue* queue : {&m_events, &m_questions})
        queue->thread = std::thread([this, queue] { Dispatch(*queue); });
}

BfNotificationManager::~BfNotificationManager()
{
    Stop();
}

void BfNotificationManager::AddObserver(IBfNotificationObserver* observer)
{
    auto registration = std::make_shared<Registration>(observer);
    const std::lock_guard lock(m_mutex);
    m_observers.insert(m_observers.begin(), std::move(registration));
}

void BfNotificationManager::RemoveObserver(IBfNotificationObserver* observer)
{
    const std::lock_guard lock(m_mutex);
    const auto found = std::ranges::find(m_observers, observer, &Registration::observer);
    if (found == m_observers.end())
        return;
    (*found)->isRemoved = true;
    m_observers.erase(found);
}

void BfNotificationManager::RemoveAndDeleteObserver(std::unique_ptr<IBfNotificationObserver> observer)
{
    // Declared before the lock, and so destroyed after it is released: this may delete the observer.
    const XpSharedPtr<IBfNotificationObserver> owner = std::move(observer);
    Observers removed;

    const std::lock_guard lock(m_mutex);
    for (const auto& registration : m_observers) {
        if (registration->observer != owner.get())
            continue;
        registration->isRemoved = true;
        registration->handedOver = owner;
        removed.push_back(registration);
    }
    std::erase_if(m_observers, [](const auto& registration) { return registration->isRemoved.load(); });
}

void BfNotificationManager::Post(const XpSharedPtr<BfNotification>& notification)
{
    const std::lock_guard lock(m_mutex);
    if (m_isTerminating)
        return;
    Queue& queue = notification->IsWaitable() ? m_questions : m_events;
    queue.notifications.push_back(notification);
    queue.arrived.notify_one();
}

void BfNotificationManager::Stop()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isTerminating = true;
    }
    StopAsking();
    for (Queue* queue : {&m_events, &m_questions}) {
        queue->arrived.notify_one();
        if (queue->thread.joinable())
            queue->thread.join();
        // Without the lock, since this may delete a document, which posts. Nothing is added any more.
        queue->notifications.clear();
    }
}

void BfNotificationManager::StopAsking()
{
    m_isAsking = false;
    BfWakeWaiters();
}

void BfNotificationManager::Dispatch(Queue& queue)
{
    for (;;) {
        XpSharedPtr<BfNotification> notification;
        Observers observers; // a copy: an observer that is added meanwhile gets the next notification
        {
            std::unique_lock lock(m_mutex);
            queue.arrived.wait(lock, [&] { return m_isTerminating || !queue.notifications.empty(); });
            if (m_isTerminating)
                return;
            notification = std::move(queue.notifications.front());
            queue.notifications.pop_front();
            observers = m_observers;
        }
        Deliver(notification, observers);
    }
}

void BfNotificationManager::Deliver(const XpSharedPtr<BfNotification>& notification,
                                    const Observers& observers) const
{
    for (const auto& registration : observers) {
        if (m_isTerminating)
            return;
        if (!registration->isRemoved)
            registration->observer->Update(notification);
        if (notification->IsHandled() && !notification->IsWaitable() && !notification->IsBroadcast())
            return;
    }
}

void BfPostNotification(const XpSharedPtr<BfNotification>& notification)
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->Post(notification);
}

void BfPostEvent(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                 const XpSharedPtr<BfObject>& data)
{
    BfPostNotification(std::make_shared<BfNotificationInternal>(sender, code, data, false, true));
}

void BfPostLightboxEvent(bfNotificationCode code)
{
    BfPostNotification(std::make_shared<BfLightboxNotification>(nullptr, code, nullptr, false, true));
}

void BfPostProgress(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code, int percent)
{
    const auto progress = std::make_shared<BfNotificationProgress>(sender, code, nullptr);
    progress->SetValue(percent);
    BfPostNotification(progress);
}

int BfAskUser(const XpSharedPtr<BfNotificationWithPrompt>& question)
{
    BfPostNotification(question);
    (void)question->Wait();
    return question->GetResult();
}
