#pragma once

#include "XpGeometry.h"

// One part of a pixmap, and whether its pixels are there.
class BfTile
{
public:
    explicit BfTile(const XpRect& rect) : m_rect(rect) {}

    const XpRect& GetRect() const { return m_rect; }
    void SetRect(const XpRect& rect) { m_rect = rect; }

    bool IsValid() const { return m_isValid; }
    void Validate() { m_isValid = true; }
    void Invalidate() { m_isValid = false; }

private:
    XpRect m_rect;
    bool m_isValid = false;
};
