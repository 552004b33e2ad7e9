#pragma once

#include <QWidget>

// The outline that shows that a control has the keyboard focus, for controls that don't paint one themselves.
// It lies over the control, which owns it.
//
//     new FocusFrame(this);
class FocusFrame : public QWidget
{
public:
    enum When
    {
        Always,
        AfterTab, // only if the Tab key brought the focus: for pictures, where a click means the picture
    };

    explicit FocusFrame(QWidget* control, When when = Always);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Place();

    QWidget* const m_area; // the control without its scroll bars
    const When m_when;
    bool m_isWanted = false;
};
