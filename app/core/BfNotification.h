#pragma once

#include "BfNotificationCode.h"
#include "BfObject.h"
#include "XpResult.h"
#include "XpString.h"

#include <atomic>

class BfDocument; // only the name: this folder doesn't know the class

// Who a notification comes from: a document of the edit layout or of the lightbox.
class BfDocumentObject : public BfObject
{
public:
    virtual BfDocument* AsDocument() { return nullptr; } // BfDocument returns itself
};

enum bfNotificationType : xpint32
{
    BF_TYPE_INTERNAL = 0,
    BF_TYPE_INFORMATION = 1,
    BF_TYPE_PROGRESS = 2,
    BF_TYPE_WARNING = 3,
    BF_TYPE_ERROR = 4,
    BF_TYPE_LIGHTBOX = 6,
    BF_TYPE_THUMBNAIL = 7,
};

// A message between threads and layers: an event, a prompt for the user, or the progress of some work. Any
// thread builds one and posts it (BfPostNotification); the observers get it on a dispatch thread and may keep
// it. Afterwards only its marks (handled, cancelled), answer and progress change, from any thread.
//
// The sender of a waitable notification can wait for an answer, and every observer gets it. Any other stops
// at the first observer that handles it, unless it is broadcast.
class BfNotification : public BfObject
{
public:
    bfNotificationType GetNotificationType() const { return m_type; }
    bfNotificationCode GetCode() const { return m_code; }
    const XpSharedPtr<BfObject>& GetData() const { return m_data; }
    // The carried value, as long as the notification lives; null when it carries none of this type.
    template <class T>
    const T* GetValueOf() const
    {
        const auto* data = dynamic_cast<const BfData<T>*>(m_data.get());
        return data ? &data->GetValue() : nullptr;
    }

    // The sender if it is a BfDocument, open or closed; empty for lightbox and thumbnail notifications.
    XpSharedPtr<BfDocument> GetDocument() const;

    bool IsWaitable() const { return m_isWaitable; }
    bool IsBroadcast() const { return m_isBroadcast; }

    bool IsHandled() const { return m_isHandled; }
    void SetHandled(bool isHandled) { m_isHandled = isHandled; }
    // Whether the operation that this reports on was cancelled.
    bool IsCancelled() const { return m_isCancelled; }
    void Cancel() { m_isCancelled = true; }

    // Answers with the bit of the pressed button (bfPromptFlags). This ends every Wait, even a later one.
    void SetResult(int result);
    int GetResult() const { return m_result; }
    // Waits for the answer for so many seconds: -1 as long as it takes, 0 not at all. The main thread runs
    // its waiting calls meanwhile (BfCallOnMainThread), so that it can show the very question that it waits
    // for. XpErrSyncBusy when no answer came in time, XpErrFile when the notification isn't waitable. When
    // the program quits, or nobody delivers notifications, the answer is BF_PROMPT_CANCEL.
    XpResult Wait(int timeout = -1);

protected:
    BfNotification(bfNotificationType type, const XpSharedPtr<BfDocumentObject>& sender,
                   bfNotificationCode code, const XpSharedPtr<BfObject>& data, bool isWaitable,
                   bool isBroadcast);

private:
    const bfNotificationType m_type;
    const bfNotificationCode m_code;
    const bool m_isWaitable;
    const bool m_isBroadcast;
    const XpSharedPtr<BfDocumentObject> m_sender;
    const XpSharedPtr<BfObject> m_data;
    std::atomic<bool> m_isHandled = false;
    std::atomic<bool> m_isCancelled = false;
    std::atomic<bool> m_isAnswered = false;
    std::atomic<int> m_result = 0;
};

// An event.
class BfNotificationInternal : public BfNotification
{
public:
    BfNotificationInternal(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                           const XpSharedPtr<BfObject>& data, bool isWaitable, bool isBroadcast)
        : BfNotification(BF_TYPE_INTERNAL, sender, code, data, isWaitable, isBroadcast)
    {
    }
};

// An event of the lightbox.
class BfLightboxNotification : public BfNotification
{
public:
    BfLightboxNotification(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                           const XpSharedPtr<BfObject>& data, bool isWaitable, bool isBroadcast)
        : BfNotification(BF_TYPE_LIGHTBOX, sender, code, data, isWaitable, isBroadcast)
    {
    }
};

// An event of the browser.
class BfThumbnailNotification : public BfNotification
{
public:
    BfThumbnailNotification(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                            const XpSharedPtr<BfObject>& data, bool isWaitable, bool isBroadcast)
        : BfNotification(BF_TYPE_THUMBNAIL, sender, code, data, isWaitable, isBroadcast)
    {
    }
};

// How far an operation is. The same object may be posted again and again, with a higher value each time.
class BfNotificationProgress : public BfNotification
{
public:
    BfNotificationProgress(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                           const XpSharedPtr<BfObject>& data)
        : BfNotification(BF_TYPE_PROGRESS, sender, code, data, false, true)
    {
    }

    void SetValue(int percent) { m_percent = percent; }
    int GetValue() const { return m_percent; }

private:
    std::atomic<int> m_percent = 0;
};

// A question or message to the user. The sender sets buttons and texts before posting it, and asks with
// BfAskUser, or posts it and goes on when there is nothing to answer.
class BfNotificationWithPrompt : public BfNotification
{
public:
    int GetFlags() const { return m_flags; } // bfPromptFlags
    int SetButtons(int buttons) { return m_flags = buttons | (m_flags & BF_PROMPT_ICON_MASK); }

    const XpString& GetMessage() const { return m_message; }
    void SetMessage(const XpString& message) { m_message = message; }

    // The text of a check box with which the user turns this prompt off for good, and the name under which
    // that is remembered. Without a text there is no check box.
    const XpString& GetCheckMessage() const { return m_checkMessage; }
    void SetCheckMessage(const XpString& message) { m_checkMessage = message; }
    const XpString& GetCheckSignature() const { return m_checkSignature; }
    void SetCheckSignature(const XpString& signature) { m_checkSignature = signature; }

protected:
    BfNotificationWithPrompt(bfNotificationType type, bfPromptFlags icon,
                             const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                             const XpSharedPtr<BfObject>& data)
        : BfNotification(type, sender, code, data, true, false), m_flags(BF_PROMPT_OK | icon)
    {
    }

private:
    int m_flags;
    XpString m_message;
    XpString m_checkMessage;
    XpString m_checkSignature;
};

class BfNotificationInformation : public BfNotificationWithPrompt
{
public:
    BfNotificationInformation(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                              const XpSharedPtr<BfObject>& data)
        : BfNotificationWithPrompt(BF_TYPE_INFORMATION, BF_PROMPT_ICON_INFORMATION, sender, code, data)
    {
    }
};

class BfNotificationWarning : public BfNotificationWithPrompt
{
public:
    BfNotificationWarning(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                          const XpSharedPtr<BfObject>& data)
        : BfNotificationWithPrompt(BF_TYPE_WARNING, BF_PROMPT_ICON_WARNING, sender, code, data)
    {
    }
};

class BfNotificationError : public BfNotificationWithPrompt
{
public:
    BfNotificationError(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                        const XpSharedPtr<BfObject>& data)
        : BfNotificationWithPrompt(BF_TYPE_ERROR, BF_PROMPT_ICON_ERROR, sender, code, data)
    {
    }
};

// Makes one of the three prompts above, ready to be posted or asked.
template <class Prompt>
XpSharedPtr<Prompt> BfMakePrompt(const XpSharedPtr<BfDocumentObject>& sender, bfNotificationCode code,
                                 const XpString& message, int buttons = BF_PROMPT_OK)
{
    const auto prompt = std::make_shared<Prompt>(sender, code, nullptr);
    prompt->SetMessage(message);
    prompt->SetButtons(buttons);
    return prompt;
}
