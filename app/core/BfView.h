#pragma once

#include "BfNotificationManager.h"
#include "BfUIPlug.h"
#include "XpCriticalSection.h"

// The base of every view model: the core's side of a window, palette or dialog. It knows the document that
// its window shows, and hands to the window the notifications of that document and those that belong to none.
// Most view models override Update and decide for themselves; windows that need no more use a plain BfView.
class BfView : public IBfNotificationObserver, public BfUIPlug
{
public:
    ~BfView() override;

    // Registers for notifications. Dispatch threads call Update at once, so this comes last in the
    // constructor of a view model; the owner of a plain BfView calls it.
    void Observe();

    void Update(const XpSharedPtr<BfNotification>& notification) override;

    // Any thread may call these two.
    virtual void SetDocument(const XpSharedPtr<BfDocument>& document);
    XpSharedPtr<BfDocument> GetDocument() const;

protected:
    // Guards the document, and whatever the view models keep for several threads.
    mutable XpCriticalSection m_viewLock;

private:
    XpSharedPtr<BfDocument> m_document;
};

// The only way in which an owner gives up its view model: detaches the owner and deletes the view model
// as soon as no notification thread uses it.
void ReleaseViewPeer(IBfNotificationObserver* view);
