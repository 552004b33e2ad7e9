#pragma once

#include "BfPixmap.h"
#include "BfView.h"

#include <atomic>

enum bfInterpolationMode : int
{
    BF_INTERPOLATION_SMOOTH = 1,
    BF_INTERPOLATION_NONE = 2,
};

// A pane of the document window: the picture, or its copy in the compare view. It has the picture developed
// whenever that is due, and hands on what the user does with the mouse.
//
// Pane coordinates are device pixels of the scaled picture, from its upper left corner. All others are pixels
// of the full picture as displayed. Without an open document every result is empty and nothing happens. All
// methods but Update belong to the main thread.
//
// The owner gets BF_NOTIFY_DOCUMENT_LOADED, _IMAGE_GEOMETRY_CHANGED, _ZOOM_CHANGED, _ZOOM_FIT,
// _VISIBLE_RECT_CHANGED, _VIEW_FRAME_CHANGED, _TWO_PANE_CHANGED and _TOOL_CHANGED, and UpdateUI when the
// picture is to be painted anew.
class BfViewImage : public BfView
{
public:
    BfViewImage();

    XpSharedPtr<BfDocument> GetOpenDocument() const;

    // 0 the picture, 1 the copy: that pane rests while there is no compare view.
    int GetImageIndex() const { return m_imageIndex; }
    void SetImageIndex(int index) { m_imageIndex = index; }
    // Has the picture developed. The owner calls it after it has set the document and the index.
    void RequestRendering();

    // What to paint: nothing before the engine has begun, and a smaller picture when there is no memory for
    // the full one. It is shared with the document: its pixels are read under a BfDisplayLock.
    XpSharedPtr<BfPixmap> GetDisplayPixmap() const;
    // None from 100 % on, where the user wants to see single pixels.
    int GetInterpolationMode() const;
    bool IsTwoPane() const;
    XpRect GetImageRect() const;
    XpRect GetVisibleRect() const;
    XpSize GetScaledImageSize() const;
    XpRect GetDrawRect() const; // of the selected area, in pane coordinates

    // The part of the picture below a rectangle of the pane.
    XpRect ViewRectToImageRect(const XpRect& rect) const;
    // The pane was scrolled.
    void SetVisibleRect(const XpRect& rect);

    // These take pane coordinates. The colour below the pointer arrives at the window with
    // BF_NOTIFY_PIXEL_INFO_READY; outside the picture no answer comes.
    void PostPixelInformation(const XpPoint& point) const;
    void ClearPixelInformation() const;
    void PickGrayPoint(const XpPoint& point) const;
    void PickGrayArea(const XpRect& rect) const;
    // Zooms by a step about the point of a click. After a drag, zooms in until the rectangle is as large as
    // the visible part was, or out by the same factor.
    void ZoomWithTool(const XpRect& rect, bool zoomIn) const;
    void SelectArea(const XpRect& rect) const;
    void UnselectArea() const;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    bool IsActive(BfDocument& document) const;
    XpRect GetImageRect(BfDocument& document) const;
    // From pane coordinates; the result may lie outside the picture.
    XpRect ToImage(BfDocument& document, const XpRect& rect) const;
    XpPoint ToImage(BfDocument& document, const XpPoint& point) const;
    // Whether it is handled.
    bool React(const XpSharedPtr<BfNotification>& notification);

    std::atomic<int> m_imageIndex = 0;
};
