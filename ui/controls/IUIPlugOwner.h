#pragma once

#include "BfUIPlug.h"

// What a view model asks of the view that owns it. Both calls come on any thread: answer at once, queue the
// rest (MainThread.h) and never wait for the main thread, which may be waiting for the caller.
class IUIPlugOwner
{
public:
    // True when nobody else needs the notification. The pointer is valid during the call only; copy the
    // shared pointer to keep it.
    virtual bool PostNotification(XpSharedPtr<BfNotification>*) { return false; }
    virtual void UpdateUI() = 0;

protected:
    ~IUIPlugOwner() = default;
};

// The callbacks of a plug whose context is an IUIPlugOwner.
bool UIPlugPostNotification(XpSharedPtr<BfNotification>* notification, void* context);
void UIPlugUpdateUI(void* context);

// Connects a plug to its owner. Make it the owner's last member: it is then destroyed first, waits for calls
// that are inside the owner, and lets no later one in. Of several bindings of one owner, only the last to be
// destroyed waits, so no other member may stand between them. The plug must live longer.
class UIPlugBinding
{
public:
    UIPlugBinding(BfUIPlug& plug, IUIPlugOwner& owner);
    ~UIPlugBinding();
    UIPlugBinding(const UIPlugBinding&) = delete;
    UIPlugBinding& operator=(const UIPlugBinding&) = delete;

private:
    BfUIPlug& m_plug;
    IUIPlugOwner& m_owner;
};
