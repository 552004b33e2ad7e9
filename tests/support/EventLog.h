#pragma once

#include "BfNotificationManager.h"

#include <algorithm>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// Receives what the program posts: remembers events, and answers questions in the user's place. It must
// outlive the notification manager that it observes, or a delivery could meet it half gone.
class EventLog : public IBfNotificationObserver
{
public:
    using Notification = XpSharedPtr<BfNotification>;

    // All events since the last call, in their order: whatever was posted before the call, and what the
    // observers have answered to it.
    std::vector<Notification> Take()
    {
        Flush();
        Flush();
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_events, {});
    }
    std::vector<int> TakeCodes()
    {
        std::vector<int> codes;
        for (const Notification& event : Take())
            codes.push_back(event->GetCode());
        return codes;
    }

    // The texts of all questions and messages since the last call.
    std::vector<XpString> TakeMessages()
    {
        (void)BfAskUser(std::make_shared<BfNotificationInformation>(nullptr, bfNotificationCode(0), nullptr));
        const std::lock_guard lock(m_mutex);
        m_messages.pop_back();
        return std::exchange(m_messages, {});
    }
    // What the user answers from now on.
    void SetAnswer(bfPromptFlags button)
    {
        const std::lock_guard lock(m_mutex);
        m_answer = button;
    }

    void Update(const Notification& notification) override
    {
        const std::lock_guard lock(m_mutex);
        if (const auto* prompt = dynamic_cast<const BfNotificationWithPrompt*>(notification.get())) {
            m_messages.push_back(prompt->GetMessage());
            if (!notification->IsHandled())
                notification->SetResult(m_answer);
        } else if (notification->GetNotificationType() != BF_TYPE_PROGRESS) {
            m_events.push_back(notification);
            m_changed.notify_all();
        }
    }

private:
    // Returns when everything posted so far has been delivered.
    void Flush()
    {
        constexpr auto isEnd = [](const Notification& event) { return event->GetCode() == 0; };
        BfPostEvent({}, bfNotificationCode(0));
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [&] { return std::ranges::any_of(m_events, isEnd); });
        std::erase_if(m_events, isEnd);
    }

    std::mutex m_mutex; // guards the rest
    std::condition_variable m_changed;
    std::vector<Notification> m_events;
    std::vector<XpString> m_messages;
    bfPromptFlags m_answer = BF_PROMPT_OK;
};

// An event log for a part of a program's run. A delivery may still be on its way when it goes, so the
// notification manager deletes it.
class PassingEventLog
{
public:
    PassingEventLog() { BfGetNotificationManager()->AddObserver(m_log.get()); }
    ~PassingEventLog() { BfGetNotificationManager()->RemoveAndDeleteObserver(std::move(m_log)); }
    PassingEventLog(const PassingEventLog&) = delete;
    PassingEventLog& operator=(const PassingEventLog&) = delete;

    EventLog* operator->() const { return m_log.get(); }

private:
    std::unique_ptr<EventLog> m_log = std::make_unique<EventLog>();
};
