#pragma once

#include <QTimer>
#include <QWidget>

// A palette that is a window of its own. If the user wants it so (BfConfiguration), the picture shines
// through while the pointer is elsewhere; not all desktops can do that.
class PaletteBasePanel : public QWidget
{
    Q_OBJECT

public:
    // Floats above the window, hidden at first.
    explicit PaletteBasePanel(QWidget* window);

protected:
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void _startFade(int alpha);
    void _setAlphaIndirect(int alpha); // without a fade
    void _timerProc();
    void ShowAlpha(int alpha);

    QTimer m_fadeTimer;
    int m_curAlpha = 100; // percent
    int m_dstAlpha = 100;
};
