#pragma once

#include <QMouseEvent>
#include <QWidget>

// A view in which the user drags something. The drag also ends when the view hides, and when a dialog has
// taken the release.
class DragView : public QWidget
{
public:
    using QWidget::QWidget;

protected:
    virtual void EndDrag() = 0; // also called when there is no drag

    bool event(QEvent* event) override
    {
        const bool isReleased =
            event->type() == QEvent::MouseMove && static_cast<QMouseEvent*>(event)->buttons() == Qt::NoButton;
        if (isReleased || event->type() == QEvent::Hide)
            EndDrag();
        return QWidget::event(event);
    }
};
