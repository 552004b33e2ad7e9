#pragma once

#include "BfView.h"
#include "IUIPlugOwner.h"

#include <memory>
#include <utility>

// Owns the view model of a widget, and connects the two. Make it the widget's last member, so that it is
// destroyed first.
//
//     class HistogramPalette : public QWidget, IUIPlugOwner
//     {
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
        : m_view(new View(std::forward<Arguments>(arguments)...)), m_binding(*m_view, owner)
    {
    }

    View* Get() const { return m_view.get(); }
    View* operator->() const { return m_view.get(); }
    View& operator*() const { return *m_view; }

private:
    struct Release
    {
        void operator()(View* view) const { ReleaseViewPeer(view); }
    };
    std::unique_ptr<View, Release> m_view;
    UIPlugBinding m_binding; // destroyed before the view model
};
