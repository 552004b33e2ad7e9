#pragma once

#include "BfNotification.h"

#include <mutex>

// The way from a core object to its window: two functions and the owner that they are called with. The
// owner detaches itself before it is destroyed. Any thread may call every method, and the functions run on
// that thread, without a lock.
class BfUIPlug
{
public:
    // Returns whether the owner handled the notification. The pointer is valid during the call only.
    using NotifyCallback = bool (*)(XpSharedPtr<BfNotification>* notification, void* context);
    using UpdateCallback = void (*)(void* context);

    BfUIPlug() = default;
    virtual ~BfUIPlug() = default;
    BfUIPlug(const BfUIPlug&) = delete;
    BfUIPlug& operator=(const BfUIPlug&) = delete;

    // Three nulls detach the owner. A call that another thread has begun may still reach it afterwards.
    void SetCallbacks(NotifyCallback notify, UpdateCallback update, void* context);

    // Both do nothing without an owner, or once the program quits.
    bool PostNotification(const XpSharedPtr<BfNotification>& notification) const;
    void UpdateUI() const;

private:
    struct Owner
    {
        NotifyCallback notify = nullptr;
        UpdateCallback update = nullptr;
        void* context = nullptr;
    };
    Owner GetOwner() const;

    mutable std::mutex m_mutex;
    Owner m_owner;
};
