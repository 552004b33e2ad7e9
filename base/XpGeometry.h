#pragma once

#include "XpTypes.h"

#include <algorithm>
#include <limits>
#include <utility>

// Areas, sizes and points of pictures and views, with y pointing down.

template <class T>
struct XpPointTemplate
{
    T x = 0;
    T y = 0;

    bool operator==(const XpPointTemplate&) const = default;
};

template <class T>
struct XpSizeTemplate
{
    T w = 0;
    T h = 0;

    bool operator==(const XpSizeTemplate&) const = default;
};

// Scales a size, with its proportions, to the largest that fits inside the box. Each side keeps at least one
// pixel, but if any of the given sides is 0, both results are. The products of a panorama's sides need 64
// bits.
inline void XpFitSize(xpint32 w, xpint32 h, xpint32 boxW, xpint32 boxH, xpint32& outW, xpint32& outH)
{
    const int64_t widthByBox = int64_t{w} * boxH;
    const int64_t heightByBox = int64_t{h} * boxW;
    if (w == 0 || h == 0 || boxW == 0 || boxH == 0) {
        outW = outH = 0;
    } else if (widthByBox < heightByBox) {
        outW = std::max(xpint32(widthByBox / h), 1);
        outH = boxH;
    } else {
        outW = boxW;
        outH = std::max(xpint32(heightByBox / w), 1);
    }
}

// Scales a size, with its proportions, to the smallest that covers the box. A side that would be too long for
// a number, as with sizes from damaged files, gets the largest one.
inline void XpFillSize(xpint32 w, xpint32 h, xpint32 boxW, xpint32 boxH, xpint32& outW, xpint32& outH)
{
    constexpr int64_t longest = std::numeric_limits<xpint32>::max();
    const int64_t widthByBox = int64_t{w} * boxH;
    const int64_t heightByBox = int64_t{h} * boxW;
    if (h == 0 || boxH == 0 || (widthByBox < heightByBox && w == 0)) {
        outW = outH = 0;
    } else if (widthByBox < heightByBox) {
        outW = boxW;
        outH = xpint32(std::min(heightByBox / w, longest));
    } else {
        outW = xpint32(std::min(widthByBox / h, longest));
        outH = boxH;
    }
}

// The right and bottom edges lie just outside of the rectangle. Left and right, or top and bottom, may be
// swapped until NormalizeRect.
template <class T>
struct XpRectTemplate
{
    T left = 0;
    T top = 0;
    T right = 0;
    T bottom = 0;

    XpRectTemplate() = default;
    XpRectTemplate(T left_, T top_, T right_, T bottom_)
        : left(left_), top(top_), right(right_), bottom(bottom_)
    {
    }
    XpRectTemplate(const XpPointTemplate<T>& origin, const XpSizeTemplate<T>& size)
        : left(origin.x), top(origin.y), right(origin.x + size.w), bottom(origin.y + size.h)
    {
    }

    bool operator==(const XpRectTemplate&) const = default;
    bool EqualRect(const XpRectTemplate& other) const { return *this == other; }
    void SetRect(T newLeft, T newTop, T newRight, T newBottom)
    {
        *this = XpRectTemplate(newLeft, newTop, newRight, newBottom);
    }

    T Width() const { return right - left; }
    T Height() const { return bottom - top; }
    XpSizeTemplate<T> Size() const { return {Width(), Height()}; }
    bool IsRectEmpty() const { return !(left < right && top < bottom); }

    void NormalizeRect()
    {
        if (right < left)
            std::swap(left, right);
        if (bottom < top)
            std::swap(top, bottom);
    }

    // Accepts swapped edges.
    bool PtInRect(T x, T y) const
    {
        return x >= std::min(left, right) && x < std::max(left, right) && y >= std::min(top, bottom) &&
               y < std::max(top, bottom);
    }
    bool PtInRect(const XpPointTemplate<T>& point) const { return PtInRect(point.x, point.y); }

    void OffsetRect(T dx, T dy) { SetRect(left + dx, top + dy, right + dx, bottom + dy); }
    void InflateRect(T dx, T dy) { SetRect(left - dx, top - dy, right + dx, bottom + dy); }

    // Becomes the common area; false, and all edges 0, when there is none.
    bool IntersectRect(const XpRectTemplate& a, const XpRectTemplate& b)
    {
        SetRect(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                std::min(a.bottom, b.bottom));
        if (!IsRectEmpty())
            return true;
        *this = XpRectTemplate();
        return false;
    }

    void CenterInto(const XpRectTemplate& other) { CenterInto(other, Size()); }

    // Becomes the largest rectangle of the same proportions that fits inside the other, in its middle.
    void FitInto(const XpRectTemplate& other)
    {
        XpSizeTemplate<T> size;
        XpFitSize(Width(), Height(), other.Width(), other.Height(), size.w, size.h);
        CenterInto(other, size);
    }

    // Becomes the smallest rectangle of the same proportions that covers the other, around its middle.
    void FillInto(const XpRectTemplate& other)
    {
        XpSizeTemplate<T> size;
        XpFillSize(Width(), Height(), other.Width(), other.Height(), size.w, size.h);
        CenterInto(other, size);
    }

    // Turns with its frame, which is `width` by `height` before the turn: 1 is a quarter turn
    // counter-clockwise, 3 one clockwise.
    void RotateQuadrant(int quarterTurns, T width, T height)
    {
        switch (quarterTurns & 3) {
        case 1:
            SetRect(top, width - right, bottom, width - left);
            break;
        case 2:
            SetRect(width - right, height - bottom, width - left, height - top);
            break;
        case 3:
            SetRect(height - bottom, left, height - top, right);
            break;
        }
    }

    // Turns back; the width and height are those of the turned frame.
    void RotateQuadrantInverse(int quarterTurns, T width, T height)
    {
        RotateQuadrant(-quarterTurns, width, height);
    }

private:
    void CenterInto(const XpRectTemplate& other, const XpSizeTemplate<T>& size)
    {
        const T newLeft = other.left + (other.Width() - size.w) / 2;
        const T newTop = other.top + (other.Height() - size.h) / 2;
        SetRect(newLeft, newTop, newLeft + size.w, newTop + size.h);
    }
};

using XpPoint = XpPointTemplate<xpint32>;
using XpSize = XpSizeTemplate<xpint32>;
using XpRect = XpRectTemplate<xpint32>;
