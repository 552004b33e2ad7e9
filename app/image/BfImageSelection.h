#pragma once

#include "XpGeometry.h"

// The area that is selected in one pane of a document; at first there is none.
class BfImageSelection
{
public:
    void Set(int pane, const XpRect& rect)
    {
        m_isValid = true;
        m_rect = rect;
        m_pane = pane;
    }

    bool IsValid() const { return m_isValid; }
    bool IsValidForPane(int pane) const { return m_isValid && m_pane == pane; }
    const XpRect& GetRect() const { return m_rect; }
    int GetPane() const { return m_pane; }

private:
    bool m_isValid = false;
    XpRect m_rect;
    int m_pane = 2; // no pane
};
