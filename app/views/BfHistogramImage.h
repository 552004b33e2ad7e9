#pragma once

#include "BfImage.h"

#include <array>
#include <mutex>

class BfDocument;

// Draws how often each value occurs in a picture, as the program shows it. Red, green and blue are areas
// whose colours mix, the luminance is a line, and the channel in front has its line above all. Behind tone
// curves there is a grid instead, and the channel in front alone, in quiet grey.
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
    // The latest drawing, in sRGB; empty before Resize. Each drawing is another object, so whoever paints one
    // keeps it as it is.
    XpSharedPtr<BfPixmap> GetPixmapCache() const;

    // These two show with the next Draw.
    void SetChannelVisible(int channel, bool isVisible);
    void BringChannelToFront(int channel);

    // Whose histograms are drawn. Without a document they are those that were counted last.
    void SetDocument(const XpSharedPtr<BfDocument>& document);
    // Counts a part of a picture. Without pixels, all counts are 0 and the answer is XpErrGeneric.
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
