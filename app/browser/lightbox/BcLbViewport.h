#pragma once

#include "XpGeometry.h"

// Which part of a picture the pane shows, and where. The pane counts device pixels from its upper left
// corner, the picture its own pixels from the upper left corner of the upright picture.
struct BcLbLayout
{
    XpRect draw; // in the pane
    XpRect area; // in the picture
    XpSize imageSize;
    int zoom = 100; // percent
    bool fit = true;

    bool operator==(const BcLbLayout&) const = default;

    // Returns where the picture's upper left corner lies in the pane's coordinates, perhaps outside the pane.
    XpPointTemplate<double> ComputeImageOrigin() const;
    // Returns a point where two lines of the grid cross, in device pixels from ComputeImageOrigin. The grid
    // moves with the picture. Its lines lie spacing x the width of `draw` / the width of `area` apart.
    XpPointTemplate<double> ComputeGridStart(int spacing) const;
};

// The rules of zooming and panning. A value type. The methods return false when they change nothing.
class BcLbViewport
{
public:
    // Both keep the middle of the shown part in the middle of the pane, if the picture reaches far enough. In
    // a picture of another size, this is the same point in proportion.
    bool SetPaneSize(const XpSize& size);
    bool SetImageSize(const XpSize& size);

    // Steps of 25, 33, 50, 100, 200 and 400 %, and below them the whole picture.
    bool ZoomIn();
    bool ZoomOut();
    // Small pictures are not enlarged.
    bool FitToWindow();
    bool ActualPixels();
    // Moves the shown part by device pixels of the pane. Fractions of the picture's pixels add up. Does
    // nothing while the whole picture is shown.
    bool Scroll(int dx, int dy);

    const BcLbLayout& GetLayout() const { return m_layout; }

private:
    bool SetZoom(int zoom, bool fit);
    bool Update();

    XpSize m_paneSize;
    XpPointTemplate<double> m_center; // of the shown part, in the picture
    BcLbLayout m_layout;
};
