#include "BmEditScrollView.h"

#include "BmEditPanelView.h"
#include "BmWidgetView.h"
#include "Look.h"

#include <QCoreApplication>
#include <QScrollBar>

#include <algorithm>

BmEditScrollView::BmEditScrollView(BmEditPanelView* column)
{
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus); // the Tab key goes from control to control
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    setWidget(column);
    for (BmWidgetView* const frame : column->GetFrames())
        connect(frame, &BmWidgetView::Toggled, this, [this, frame, column](bool isOpen) {
            if (isOpen)
                Reveal(*frame);
            if (verticalScrollBar()->maximum() > 0) // the column may scroll by itself, with all palettes
                std::ranges::for_each(column->GetFrames(), &BmWidgetView::RefuseClicks);
        });
}

void BmEditScrollView::Reveal(const QWidget& frame)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // else it still has its old height
    const QRect place = frame.geometry();
    const int highest = std::max(verticalScrollBar()->value(), place.bottom() + 1 - viewport()->height());
    verticalScrollBar()->setValue(std::min(highest, place.top()));
}

void BmEditScrollView::resizeEvent(QResizeEvent* event)
{
    widget()->setFixedWidth(width() - Look::scrollBarWidth);
    QScrollArea::resizeEvent(event);
}
