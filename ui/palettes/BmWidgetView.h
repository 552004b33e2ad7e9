#pragma once

#include <QTimer>
#include <QWidget>

class BmWidgetWindow;
class DevPaletteView;
class PaletteHeader;

// The frame of a palette in the column: a header, and below it the palette while it is open. It is closed at
// first. The palette can also float in a window of its own; then the header stays, and the palette comes back
// to it closed.
class BmWidgetView : public QWidget
{
    Q_OBJECT

public:
    BmWidgetView(const QString& title, DevPaletteView* view);

    DevPaletteView* getView() const { return m_myView; }
    BmWidgetWindow* floatingWindow() const { return m_floatingWindow; }
    bool isClose() const { return !m_isOpen; }
    bool isFloat() const { return m_isFloating; }

    void closePanel(); // or opens it; nothing happens while it floats
    void floatPanel(); // or docks it
    // Docks and closes the palette, and forgets where it floated.
    void resetPalette();

    // Makes the palette ignore clicks for a moment. To be called when it has moved or opened: a click that
    // was meant for what was there before would change the picture.
    void RefuseClicks();

    void setHiddenIfFloating(bool isHidden);
    // Enables or disables the palette, but not its header. What the palette has disabled itself stays so.
    void _enableControls(bool isEnabled);

signals:
    void Toggled(bool isOpen);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void moveEvent(QMoveEvent* event) override;

private:
    void SetOpen(bool isOpen);

    DevPaletteView* m_myView;
    PaletteHeader* m_header;
    BmWidgetWindow* m_floatingWindow;
    bool m_isOpen = false;
    bool m_isFloating = false;
    int m_top = 0;       // in the window, when it last moved
    QTimer m_clickPause; // runs while the palette ignores clicks
};
