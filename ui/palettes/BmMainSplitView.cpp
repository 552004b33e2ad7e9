#include "BmMainSplitView.h"

#include "BmWidgetView.h"
#include "Look.h"

#include <QPainter>

namespace {

constexpr int lowestVersions = 140; // so that the window fits a screen that is 480 pixels high
constexpr int firstHeight = 210;    // of the versions: three of them
constexpr int handleHeight = 6;

class Handle : public QSplitterHandle
{
public:
    using QSplitterHandle::QSplitterHandle;

protected:
    void paintEvent(QPaintEvent*) override
    {
        constexpr int dotSize = 2;
        constexpr int dotDistance = 5;
        QPainter painter(this);
        painter.fillRect(rect(), Look::line);
        const QPoint middle((width() - dotSize) / 2, (height() - dotSize) / 2);
        for (const int x : {-dotDistance, 0, dotDistance})
            painter.fillRect(middle.x() + x, middle.y(), dotSize, dotSize, Look::pressed);
    }
};

} // namespace

BmMainSplitView::BmMainSplitView(QWidget* column, BmWidgetView* versions)
    : QSplitter(Qt::Vertical), m_VersionView(versions), m_openHeight(firstHeight)
{
    setHandleWidth(handleHeight);
    setChildrenCollapsible(false);
    addWidget(column);
    addWidget(versions);
    setStretchFactor(0, 1);
    setStretchFactor(1, 0);
    connect(versions, &BmWidgetView::Toggled, this, &BmMainSplitView::FitVersions);
    FitVersions(!versions->isClose());
}

QSplitterHandle* BmMainSplitView::createHandle()
{
    return new Handle(orientation(), this);
}

void BmMainSplitView::FitVersions(bool isOpen)
{
    if (!isOpen && m_VersionView->isVisible())
        m_openHeight = m_VersionView->height();
    m_VersionView->setMinimumHeight(isOpen ? lowestVersions : Look::paletteHeaderHeight);
    m_VersionView->setMaximumHeight(isOpen ? QWIDGETSIZE_MAX : Look::paletteHeaderHeight);
    const int versions = isOpen ? m_openHeight : Look::paletteHeaderHeight;
    setSizes({height() - handleWidth() - versions, versions});
}
