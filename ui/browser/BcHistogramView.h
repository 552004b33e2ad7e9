#pragma once

#include "BfViewHistogram.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QWidget>

// The histogram in the lower left corner of the large preview, if the user wants it.
class BcHistogramView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit BcHistogramView(QWidget* pane);

    // Puts it into its corner.
    void RecalculateLayout();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    void UpdateSize();
    QRect GetPlot() const;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_resize{this, [this] { UpdateSize(); }};
    ViewPeer<BfViewHistogram> m_pViewHistogram{*this};
};
