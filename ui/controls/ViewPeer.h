#pragma once

#include "BfView.h"
#include "IUIPlugOwner.h"

#include <memory>
#include <utility>

// A view's own view model, from its first call to the last. Make it the view's last member, so that it goes
// first.
//
//     class HistogramPalette : public QWidget, IUIPlugOwner
//     {
//         bool PostNotification(XpSharedPtr<BfNotification>*) override { return false; }
//         void UpdateUI() override { m_refresh.Request(); }
//         QueuedRefresh m_refresh{this, [this] { update(); }};
//         ViewPeer<BfViewHistogram> m_view{*this};
//     };
template <class View>
class ViewPeer
{
public:
    template <class... Arguments>
    explicit ViewPeer(IUIPlugOwner& owner, Arguments&&... arguments)
        : m_view(new View(std::forward<Arguments>(arguments)...)),
          m_binding(std::make_unique<UIPlugBinding>(*m_view, owner))
    {
    }
    ~ViewPeer()
    {
        m_binding.reset();
        ReleaseViewPeer(m_view);
    }
    ViewPeer(const ViewPeer&) = delete;
    ViewPeer& operator=(const ViewPeer&) = delete;

    View* Get() const { return m_view; }
    View* operator->() const { return m_view; }
    View& operator*() const { return *m_view; }

private:
    View* const m_view; // a dispatch that is running may keep it a little longer than this object
    std::unique_ptr<UIPlugBinding> m_binding;
};
