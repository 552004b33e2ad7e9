#pragma once

#include "BfNotification.h"
#include "BfSingleInstance.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

// Receives notifications. Update runs on one of the manager's two dispatch threads, or on both at the same
// time, and must neither throw nor wait for the main thread.
class IBfNotificationObserver
{
public:
    virtual ~IBfNotificationObserver() = default;
    virtual void Update(const XpSharedPtr<BfNotification>& notification) = 0;
};

// Brings notifications from any thread to the observers, one after the other: waitable ones on one
// thread, all others on a second, so that a question never waits behind an event. The newest observer
// comes first.
//
// Any thread may call the methods, save for Stop. No lock is held while observers run or are deleted.
class BfNotificationManager : public BfSingleInstance<BfNotificationManager>
{
public:
    BfNotificationManager();
    ~BfNotificationManager(); // calls Stop

    void AddObserver(IBfNotificationObserver* observer);
    // A call of the observer's Update may still be running afterwards, or about to begin. So an observer that
    // is to be deleted goes to RemoveAndDeleteObserver instead.
    void RemoveObserver(IBfNotificationObserver* observer);
    // Removes the observer at once, and deletes it when no running delivery uses it any more, on the calling
    // thread or on a dispatch thread. So its destructor must not wait for a worker that may itself wait for
    // the user's answer.
    void RemoveAndDeleteObserver(std::unique_ptr<IBfNotificationObserver> observer);

    void Post(const XpSharedPtr<BfNotification>& notification);

    // For the main thread, at quit: lets the running deliveries end without calling a further observer,
    // ends every wait for an answer with BF_PROMPT_CANCEL, and drops all that is posted, now and later.
    void Stop();
    bool IsTerminating() const { return m_isTerminating; }
    // To be called when there is no user any more: each question, also a later one, is answered with
    // BF_PROMPT_CANCEL. Events are still delivered.
    void StopAsking();
    bool IsAsking() const { return m_isAsking; }

private:
    // An observer in the list. Running deliveries share it, so that an observer that was handed over for
    // deletion lives until they have ended.
    struct Registration
    {
        explicit Registration(IBfNotificationObserver* registered) : observer(registered) {}

        IBfNotificationObserver* const observer;
        std::atomic<bool> isRemoved = false;
        XpSharedPtr<IBfNotificationObserver> handedOver;
    };
    using Observers = std::vector<XpSharedPtr<Registration>>;

    struct Queue
    {
        std::deque<XpSharedPtr<BfNotification>> notifications;
        std::condition_variable arrived;
        std::thread thread;
    };

    void Dispatch(Queue& queue);
    void Deliver(const XpSharedPtr<BfNotification>& notification, const Observers& observers) const;

    std::mutex m_mutex;    // guards the observers and both queues
    Observers m_observers; // newest first
    Queue m_events;
    Queue m_questions; // the waitable notifications
    std::atomic<bool> m_isTerminating = false;
    std::atomic<bool> m_isAsking = true;
};

// Null when there is none: then BfPostNotification drops what it gets.
inline BfNotificationManager* BfGetNotificationManager()
{
    return BfNotificationManager::GetInstance();
}

void BfPostNotification(const XpSharedPtr<BfNotification>& notification);
// Posts an ordinary event: an internal notification that every observer gets, and that nobody waits for.
void BfPostEvent(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                 const XpSharedPtr<BfObject>& data = {});
// Posts an event that every observer gets, of the type BF_TYPE_LIGHTBOX and without a sender.
void BfPostLightboxEvent(bfNotificationCode code);
void BfPostProgress(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code, int percent);
// Posts a question and returns the answer; BF_PROMPT_CANCEL when the program quits meanwhile. From any
// thread but the dispatch threads.
int BfAskUser(const XpSharedPtr<BfNotificationWithPrompt>& question);
