#include "BmEditScrollView.h"

#include "BmEditPanelView.h"
#include "Look.h"

BmEditScrollView::BmEditScrollView(BmEditPanelView* column)
{
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    setWidget(column);
}

void BmEditScrollView::resizeEvent(QResizeEvent* event)
{
    widget()->setFixedWidth(width() - Look::scrollBarWidth);
    QScrollArea::resizeEvent(event);
}
