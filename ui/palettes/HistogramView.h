#pragma once

#include "BfViewHistogram.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QWidget>

#include <vector>

class QAbstractButton;
class QAction;
class QLayout;
class QToolButton;

// The histogram above the palettes. A menu chooses the channels that it shows, and a button for each brings
// its channel to the front.
class HistogramView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit HistogramView(QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void UpdateUI() override { m_refresh.Request(); }

    void FillMenu();
    QLayout* MakeButtons();
    void UpdateSize();
    void Choose(const QAction* entry);

    QToolButton* m_popupColorType;
    std::vector<QAbstractButton*> m_buttons; // of the channels 0 to 3

    QueuedRefresh m_refresh{this, [this] { update(); }};
    QueuedRefresh m_resize{this, [this] { UpdateSize(); }};
    ViewPeer<BfViewHistogram> m_pViewHistogram{*this};
};
