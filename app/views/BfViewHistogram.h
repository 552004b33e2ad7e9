#pragma once

#include "BfHistogramImage.h"
#include "BfView.h"

// The histogram above the palettes, which follows the current document, or that in the large preview. It only
// asks its owner to paint the picture anew.
//
// Channels are 0 red, 1 green, 2 blue, 3 luminance. Any thread may call the methods.
class BfViewHistogram : public BfView
{
public:
    BfViewHistogram();

    // Called with the size of the picture in device pixels, and again when it changes. The second function
    // makes this the histogram of the large preview, for good.
    XpResult CreateImage(int width, int height) { return m_histogram.Resize(width, height); }
    XpResult CreateImageForLightbox(int width, int height);
    bool HasImage() const { return m_histogram.HasPixmap(); }
    // Empty when there is none. What was handed out never changes.
    XpSharedPtr<BfPixmap> GetImage() const { return m_histogram.GetPixmapCache(); }

    // These two show after Redraw.
    void SetChannelVisible(int channel, bool isVisible) { m_histogram.SetChannelVisible(channel, isVisible); }
    void BringChannelToFront(int channel) { m_histogram.BringChannelToFront(channel); }
    void Redraw() { m_histogram.Draw(); }

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    void FollowDocument(BfNotification& notification);
    void FollowLightbox(const BfNotification& notification);

    BfHistogramImage m_histogram{BfHistogramImage::Style::Colored};
    std::atomic<bool> m_isForLightbox = false;
};
