#pragma once

#include "BfView.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

// A view model with the window that owns it, and what the window was told.
template <class View>
class Window
{
public:
    Window() : m_view(new View) { m_view->SetCallbacks(OnNotification, OnUpdate, this); }
    ~Window()
    {
        ReleaseViewPeer(m_view);
        const std::lock_guard lock(mutex);
        std::erase(windows, this); // a call may be on its way
    }
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    View* operator->() const { return m_view; }
    View& operator*() const { return *m_view; }

    // What the window was told since the last call, in order: codes of notifications, and 0 for UpdateUI.
    std::vector<int> TakeCalls()
    {
        const std::lock_guard lock(mutex);
        return std::exchange(m_calls, {});
    }

private:
    static void Remember(void* context, int code)
    {
        const std::lock_guard lock(mutex);
        auto* window = static_cast<Window*>(context);
        if (std::ranges::find(windows, window) != windows.end())
            window->m_calls.push_back(code);
    }
    static bool OnNotification(XpSharedPtr<BfNotification>* notification, void* context)
    {
        Remember(context, (*notification)->GetCode());
        return false;
    }
    static void OnUpdate(void* context) { Remember(context, 0); }

    static inline std::mutex mutex;
    static inline std::vector<Window*> windows;

    struct Registration
    {
        explicit Registration(Window* window)
        {
            const std::lock_guard lock(mutex);
            windows.push_back(window);
        }
    };
    const Registration m_registration{this};
    std::vector<int> m_calls;
    View* const m_view;
};

inline XpSharedPtr<BfNotification> MakeEvent(bfNotificationCode code,
                                             const XpSharedPtr<BfDocumentObject>& sender = {},
                                             const XpSharedPtr<BfObject>& data = {})
{
    return std::make_shared<BfNotificationInternal>(sender, code, data, false, true);
}
