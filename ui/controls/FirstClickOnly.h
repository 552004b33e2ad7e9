#pragma once

#include <QAbstractButton>
#include <QEvent>

// For a button that deletes what is selected, and then selects the next: a double click means only the first.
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
