#include "FocusFrame.h"

#include "Look.h"

#include <QAbstractScrollArea>
#include <QFocusEvent>
#include <QPainter>

namespace {

QWidget* GetArea(QWidget* control)
{
    const auto* const scrollArea = qobject_cast<QAbstractScrollArea*>(control);
    return scrollArea ? scrollArea->viewport() : control;
}

} // namespace

FocusFrame::FocusFrame(QWidget* control, When when) : QWidget(control), m_area(GetArea(control)), m_when(when)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    control->installEventFilter(this);
    m_area->installEventFilter(this);
    hide();
}

bool FocusFrame::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::FocusIn) {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        // When a window or menu closes, the focus comes back, and the frame is as it was before.
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason)
            m_isWanted = m_when == Always || reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason;
        Place();
        setVisible(m_isWanted);
        raise();
    } else if (event->type() == QEvent::FocusOut) {
        hide();
    } else if (event->type() == QEvent::Resize) {
        Place();
    }
    return false;
}

void FocusFrame::Place()
{
    setGeometry(QRect(m_area == parent() ? QPoint() : m_area->pos(), m_area->size()));
}

void FocusFrame::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Look::accent);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), Look::corner - 0.5,
                            Look::corner - 0.5);
}
