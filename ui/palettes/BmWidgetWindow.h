#pragma once

#include "XpString.h"

#include <QWidget>

#include <optional>

class BmWidgetView;
class DevPaletteView;

// The window in which a palette floats: a strip with its title, at which it can be dragged, and a button that
// docks it. It comes back where the user has left it, except on Wayland; the first time it stands beside its
// place in the column.
class BmWidgetWindow : public QWidget
{
    Q_OBJECT

public:
    // The place is stored under `name`.
    BmWidgetWindow(const QString& title, const char* name, BmWidgetView* embeddedWidget);

    // Shows the palette in the window.
    void setView(DevPaletteView* view);
    // Forgets the place.
    void clearAutosaveData();

signals:
    void Docked(); // the user wants the palette back in the column

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    bool RestorePlace();
    void setAppropriatePosition();

    BmWidgetView* const m_embeddedWidget;
    const XpString m_placeKey;
    bool m_isHeld = false;        // the mouse button is down on the title
    std::optional<QPoint> m_grip; // where the window is held, if the program has to move it itself
};
