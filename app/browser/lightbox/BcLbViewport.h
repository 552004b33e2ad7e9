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

    // The pane's point over the corner of the picture; it may lie outside.
    XpPointTemplate<double> ComputeImageOrigin() const;
    // Where two lines of a grid cross that moves with the picture, from the image's origin. Lines lie
    // spacing x the width of `draw` / the width of `area` apart.
    XpPointTemplate<double> ComputeGridStart(int spacing) const;
};

// The rules of zooming and panning. A value. What changes nothing answers false.
class BcLbViewport
{
public:
    // The middle of the shown part stays there; with another size of the picture, in proportion.
    bool SetPaneSize(const XpSize& size);
    bool SetImageSize(const XpSize& size);

    // Steps of 25, 33, 50, 100, 200 and 400 %, and below them the whole picture.
    bool ZoomIn();
    bool ZoomOut();
    // Small pictures are not enlarged.
    bool FitToWindow();
    bool ActualPixels();
    // By a step in the pane. Fractions of a pixel add up. Does nothing while the whole picture is shown.
    bool Scroll(int dx, int dy);

    const BcLbLayout& GetLayout() const { return m_layout; }

private:
    bool SetZoom(int zoom, bool fit);
    bool Update();

    XpSize m_paneSize;
    XpPointTemplate<double> m_center; // of the shown part, in the picture
    BcLbLayout m_layout;
};
