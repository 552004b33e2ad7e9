#include "FocusFrame.h"

#include "Look.h"

#include <QFocusEvent>
#include <QPainter>

FocusFrame::FocusFrame(QWidget* control, When when) : QWidget(control), m_when(when)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    control->installEventFilter(this);
    hide();
}

bool FocusFrame::eventFilter(QObject* control, QEvent* event)
{
    if (event->type() == QEvent::FocusIn) {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        // A window or menu that closes brings back what was there before.
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason)
            m_isWanted = m_when == Always || reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason;
        setGeometry(static_cast<QWidget*>(control)->rect());
        setVisible(m_isWanted);
        raise();
    } else if (event->type() == QEvent::FocusOut) {
        hide();
    } else if (event->type() == QEvent::Resize) {
        setGeometry(static_cast<QWidget*>(control)->rect());
    }
    return false;
}

void FocusFrame::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Look::accent);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), Look::corner - 0.5,
                            Look::corner - 0.5);
}
