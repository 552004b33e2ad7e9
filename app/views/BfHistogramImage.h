#pragma once

#include "BfImage.h"

#include <array>
#include <mutex>

class BfDocument;

// Draws the histograms of a picture. Red, green and blue are areas whose colours mix, the luminance is a
// line, and the channel in front has its line above all. Behind tone curves, only the channel in front is
// drawn, in quiet grey on a grid.
//
// Channels are 0 red, 1 green, 2 blue, 3 luminance, which is in front at first. Any thread may call the
// methods; the lock is taken before that of a BfImage.
class BfHistogramImage
{
public:
    enum class Style
    {
        Colored,
        BehindCurves
    };

    explicit BfHistogramImage(Style style) : m_style(style) {}

    // In device pixels. Draws at once; without memory there is no pixmap any more.
    XpResult Resize(xpint32 width, xpint32 height);
    bool HasPixmap() const { return GetPixmapCache() != nullptr; }
    // The latest drawing, in sRGB; empty before Resize. It never changes: the next one is another object.
    XpSharedPtr<BfPixmap> GetPixmapCache() const;

    // These two show with the next Draw.
    void SetChannelVisible(int channel, bool isVisible);
    void BringChannelToFront(int channel);

    // The document whose histograms are drawn. Without one, those of ComputeHistograms are.
    void SetDocument(const XpSharedPtr<BfDocument>& document);
    // Counts a part of a picture. Without pixels, all counts are 0 and the result is XpErrGeneric.
    XpResult ComputeHistograms(const XpPixmapNSImageRGBA8* pixmap, const XpRect& area);

    void Draw();

private:
    XpSharedPtr<BfPixmap> MakeDrawing() const; // with the lock held

    const Style m_style;

    mutable std::mutex m_lock; // guards what follows
    XpSize m_size;
    XpSharedPtr<BfPixmap> m_drawing;
    std::array<int, 4> m_order{3, 0, 1, 2}; // channels, the one in front first
    std::array<bool, 4> m_isVisible{true, true, true, true};
    XpSharedPtr<BfDocument> m_document;
    BfHistograms m_histograms;
};
