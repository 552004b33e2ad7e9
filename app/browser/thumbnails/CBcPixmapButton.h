#pragma once

#include "XpGeometry.h"

class BcPixmapButtonManager;

// A star or colour label that its owner paints. A plain record; for the main thread.
class CBcPixmapButton
{
public:
    // Kinds 0 and 1 are plain switches. Kind 2 has images of its own while it is pressed.
    CBcPixmapButton(int kind, int column) : m_kind(kind), m_column(column) {}

    // Takes the size of the manager's image. The manager must live as long as the button is painted.
    void SetManager(const BcPixmapButtonManager* manager);
    const BcPixmapButtonManager* GetManager() const { return m_manager; }
    void SetPosition(const XpPoint& position) { m_position = position; }
    XpRect GetRect() const { return {m_position, m_size}; }
    bool HitTest(const XpPoint& point) const { return GetRect().PtInRect(point); }

    void Press();
    void Release();
    void Cancel();

    bool IsChecked() const { return m_isChecked; }
    void SetChecked(bool isChecked);
    bool IsPressed() const { return m_isPressed; }
    // The row and the column of its picture in the manager's table.
    int GetState() const { return m_state; }
    int GetColumn() const { return m_column; }

private:
    int m_kind;
    int m_column;
    int m_state = 0;
    int m_previousState = 0;
    bool m_isPressed = false;
    bool m_isChecked = false;
    bool m_wasChecked = false;
    XpPoint m_position;
    XpSize m_size;
    const BcPixmapButtonManager* m_manager = nullptr;
};
