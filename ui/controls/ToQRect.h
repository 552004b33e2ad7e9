#pragma once

#include "XpGeometry.h"

#include <QRect>

inline QRect ToQRect(const XpRect& rect)
{
    return {rect.left, rect.top, rect.Width(), rect.Height()};
}
