#pragma once

#include <QAbstractButton>
#include <QEvent>

// Has a button ignore the second click of a double click. For buttons that delete what is selected, and then
// select the next.
class FirstClickOnly : public QObject
{
public:
    explicit FirstClickOnly(QAbstractButton* button) : QObject(button) { button->installEventFilter(this); }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        return event->type() == QEvent::MouseButtonDblClick;
    }
};
