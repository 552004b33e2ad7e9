#include "BfViewTrimAndInclination.h"

#include "BcLbDocument.h"

#include <algorithm>
#include <cmath>

namespace {

using Edge = xpint32 XpRect::*;

constexpr BfViewTrimAndInclination::AspectRatio aspectRatios[] = {{0, 0},  {1, 1}, {5, 4}, {4, 3}, {3, 2},
                                                                  {16, 9}, {4, 5}, {3, 4}, {2, 3}, {9, 16}};

constexpr xpint32 handleRadius = 4;

// The edges that a handle moves; null in the direction in which it moves none. When the proportions are
// fixed, the right or lower edge then moves along.
struct HandleEdges
{
    Edge x;
    Edge y;
};
constexpr HandleEdges handles[] = {
    {&XpRect::left, nullptr},          {nullptr, &XpRect::bottom},     {nullptr, &XpRect::top},
    {&XpRect::right, nullptr},         {&XpRect::left, &XpRect::top},  {&XpRect::left, &XpRect::bottom},
    {&XpRect::right, &XpRect::bottom}, {&XpRect::right, &XpRect::top},
};

// These move one edge. Its new place is cut to whole pixels, not the width or height.
void SetWidth(XpRect& rect, Edge edge, float width)
{
    rect.*edge = xpint32(edge == &XpRect::left ? float(rect.right) - width : float(rect.left) + width);
}

void SetHeight(XpRect& rect, Edge edge, float height)
{
    rect.*edge = xpint32(edge == &XpRect::top ? float(rect.bottom) - height : float(rect.top) + height);
}

} // namespace

std::span<const BfViewTrimAndInclination::AspectRatio> BfViewTrimAndInclination::GetAspectRatios()
{
    return aspectRatios;
}

BfViewTrimAndInclination::BfViewTrimAndInclination() : m_status(BfGetConfiguration()->GetTrimmingSettings())
{
}

void BfViewTrimAndInclination::InitializeWithDocument(const XpSharedPtr<BfDocument>& document)
{
    SetDocument(document);
    SetPicture(MakePrintPreview(document),
               document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL).Size());
}

void BfViewTrimAndInclination::InitializeWithLbDocument(BcLbDocument& document)
{
    (void)document.LoadProperties(false);
    SetPicture(document.CreateDevelopedPixmap(1), document.GetImageSize());
}

void BfViewTrimAndInclination::SetPicture(const BfPrintPicture& preview, const XpSize& imageSize)
{
    m_previewSource = preview;
    m_imageSize = imageSize;
    m_imageDrawRect = XpRect({}, imageSize);
    m_imageDrawRect.FitInto({{}, areaSize});
    m_scaleX = float(imageSize.w) / float(std::max(m_imageDrawRect.Width(), 1));
    m_scaleY = float(imageSize.h) / float(std::max(m_imageDrawRect.Height(), 1));
    ResetParameters();
}

void BfViewTrimAndInclination::ResetParameters()
{
    m_status = BfGetConfiguration()->GetTrimmingSettings();
    m_aspectRatio = aspectRatios[m_status.aspectRatioPos].GetValue();
    const XpRect whole({}, m_imageSize);
    XpRect frame = m_status.TrimRect.IsRectEmpty() ? whole : m_status.TrimRect;
    if (frame.right > m_imageSize.w || frame.bottom > m_imageSize.h) { // it belongs to another picture
        frame = FindLargestRect(m_aspectRatio);
        if (frame.IsRectEmpty()) {
            frame = whole;
            m_status.aspectRatioPos = 0;
            m_aspectRatio = 0;
        }
    }
    SetFrame(frame);
    SetInclination(m_status.InclinationDegree);
}

void BfViewTrimAndInclination::SetInclination(double degrees)
{
    const double tenths = std::round(std::clamp(degrees, -largestAngle, largestAngle) * 10);
    m_angle = tenths == 0 ? 0 : tenths / 10; // no "-0.0"
    m_preview = TurnPrintPicture(m_previewSource, m_angle);
    UpdateUI();
}

void BfViewTrimAndInclination::SetFrame(const XpRect& frame)
{
    m_trimRect = frame;
    XpRect& drawn = m_trimDrawRect;
    drawn.left = xpint32(float(m_imageDrawRect.left) + float(frame.left) / m_scaleX);
    drawn.top = xpint32(float(m_imageDrawRect.top) + float(frame.top) / m_scaleY);
    drawn.right = xpint32(float(drawn.left) + float(frame.Width()) / m_scaleX);
    drawn.bottom = xpint32(float(drawn.top) + float(frame.Height()) / m_scaleY);
    UpdateUI();
}

XpRect BfViewTrimAndInclination::MakeCentredRect(xpint32 width, xpint32 height) const
{
    const auto [w, h] = m_imageSize;
    return {(w - width) / 2, (h - height) / 2, (w + width) / 2, (h + height) / 2};
}

// Half as wide and high as the picture for 0. Empty when it would be too small.
XpRect BfViewTrimAndInclination::FindLargestRect(float ratio) const
{
    XpSize size = m_imageSize;
    if (ratio == 0)
        size = {size.w / 2, size.h / 2};
    else if (ratio * float(size.h) >= float(size.w))
        size.h = xpint32(float(size.w) / ratio);
    else
        size.w = xpint32(ratio * float(size.h));
    return size.w < smallestSide || size.h < smallestSide ? XpRect() : MakeCentredRect(size.w, size.h);
}

bool BfViewTrimAndInclination::SetAspectRatio(float ratio)
{
    m_aspectRatio = ratio;
    const XpRect frame = FindLargestRect(ratio);
    if (frame.IsRectEmpty())
        return false;
    SetFrame(frame);
    return true;
}

void BfViewTrimAndInclination::SetTrimSize(int value, bool isWidth)
{
    const float ratio = m_aspectRatio;
    XpSize size = m_trimRect.Size();
    if (value == (isWidth ? size.w : size.h))
        return;
    if (isWidth) {
        size.w = std::min(std::max(value, smallestSide), m_imageSize.w);
        if (ratio != 0)
            size.h = xpint32(float(size.w) / ratio);
    } else {
        size.h = std::min(std::max(value, smallestSide), m_imageSize.h);
        if (ratio != 0)
            size.w = xpint32(float(size.h) * ratio);
    }
    if (size.h > m_imageSize.h)
        size = {xpint32(float(m_imageSize.h) * ratio), m_imageSize.h};
    if (size.w > m_imageSize.w)
        size = {m_imageSize.w, xpint32(float(m_imageSize.w) / ratio)};
    // The fields show the old numbers again when it would be too small.
    SetFrame(size.w < smallestSide || size.h < smallestSide ? m_trimRect : MakeCentredRect(size.w, size.h));
}

void BfViewTrimAndInclination::DragHandle(int dx, int dy)
{
    const auto right = xpint32(std::lround(float(dx) * m_scaleX));
    const auto down = xpint32(std::lround(float(dy) * m_scaleY));
    XpRect frame = m_handle >= Frame    ? MoveFrame(right, down)
                   : m_aspectRatio == 0 ? DragFreely(right, down)
                                        : DragInProportion(right, down);
    // Rounding can put the smallest frame a pixel outside of the picture, which prints would read.
    frame.IntersectRect(frame, {{}, m_imageSize});
    SetFrame(frame);
}

XpRect BfViewTrimAndInclination::MoveFrame(xpint32 dx, xpint32 dy) const
{
    XpRect rect = m_trimRect;
    rect.OffsetRect(std::clamp(dx, -rect.left, m_imageSize.w - rect.right),
                    std::clamp(dy, -rect.top, m_imageSize.h - rect.bottom));
    return rect;
}

XpRect BfViewTrimAndInclination::DragFreely(xpint32 dx, xpint32 dy) const
{
    XpRect rect = m_trimRect;
    const auto [x, y] = handles[m_handle];
    if (x) {
        rect.*x = std::clamp(rect.*x + dx, 0, m_imageSize.w);
        if (rect.Width() < smallestSide)
            SetWidth(rect, x, smallestSide);
    }
    if (y) {
        rect.*y = std::clamp(rect.*y + dy, 0, m_imageSize.h);
        if (rect.Height() < smallestSide)
            SetHeight(rect, y, smallestSide);
    }
    return rect;
}

// The dragged edge leads, and the other follows. If that one meets the picture's border, it leads instead.
XpRect BfViewTrimAndInclination::DragInProportion(xpint32 dx, xpint32 dy) const
{
    const float ratio = m_aspectRatio;
    const auto widthOf = [ratio](xpint32 height) { return float(height) * ratio; };
    const auto heightOf = [ratio](xpint32 width) { return float(width) / ratio; };
    XpRect rect = m_trimRect;
    const bool isByWidth = handles[m_handle].x;
    const Edge x = isByWidth ? handles[m_handle].x : &XpRect::right;
    const Edge y = handles[m_handle].y ? handles[m_handle].y : &XpRect::bottom;
    if (isByWidth) {
        rect.*x = std::clamp(rect.*x + dx, 0, m_imageSize.w);
        SetHeight(rect, y, heightOf(rect.Width()));
    } else {
        rect.*y = std::clamp(rect.*y + dy, 0, m_imageSize.h);
        SetWidth(rect, x, widthOf(rect.Height()));
    }

    if (rect.Height() < smallestSide) {
        SetHeight(rect, y, smallestSide);
        SetWidth(rect, x, widthOf(smallestSide));
    } else if (const xpint32 end = std::clamp(rect.*y, 0, m_imageSize.h); end != rect.*y) {
        rect.*y = end;
        SetWidth(rect, x, widthOf(rect.Height()));
    }
    if (rect.Width() < smallestSide) {
        SetWidth(rect, x, smallestSide);
        SetHeight(rect, y, heightOf(smallestSide));
    } else if (const xpint32 end = std::clamp(rect.*x, 0, m_imageSize.w); end != rect.*x) {
        rect.*x = end;
        SetHeight(rect, y, heightOf(rect.Width()));
    }
    return rect;
}

XpRect BfViewTrimAndInclination::GetHandlePoint(unsigned handle) const
{
    if (handle >= Frame)
        return {};
    const auto [x, y] = handles[handle];
    const XpRect& frame = m_trimDrawRect;
    XpRect square(
        {x ? frame.*x : frame.left + frame.Width() / 2, y ? frame.*y : frame.top + frame.Height() / 2},
        {0, 0});
    square.InflateRect(handleRadius, handleRadius);
    return square;
}

void BfViewTrimAndInclination::Close(bool enableTrimming, bool enableGrid, int aspectRatioPos)
{
    m_status = {enableTrimming, enableGrid, m_trimRect, m_angle, aspectRatioPos};
    BfGetConfiguration()->SetTrimmingSettings(m_status);
}

void BfViewTrimAndInclination::ClearTrimmingStatus()
{
    BfGetConfiguration()->SetTrimmingSettings({});
}
