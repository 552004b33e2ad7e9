#pragma once

#include <QWidget>

// The outline of a control that has the keys, for those whose own painting leaves none. It lies over the
// control, which owns it.
//
//     new FocusFrame(this);
class FocusFrame : public QWidget
{
public:
    enum When
    {
        Always,
        AfterTab, // for pictures: there a click means the picture, not the keys
    };

    explicit FocusFrame(QWidget* control, When when = Always);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Place();

    QWidget* const m_area; // without scroll bars
    const When m_when;
    bool m_isWanted = false;
};
