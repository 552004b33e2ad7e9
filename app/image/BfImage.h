#pragma once

#include "BfDevelopmentParameters.h"
#include "BfPixmap.h"
#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpHistogram.h"

#include <array>
#include <map>
#include <mutex>
#include <vector>

// The part of the picture that is shown; what lies outside it is darker. Cameras store one with each raw
// file.
enum bfImageAspectMode : uint32_t
{
    BF_ASPECT_FULL = 0x1000000,
    BF_ASPECT_16_9 = 0x2000000,
    BF_ASPECT_4_3 = 0x4000000,
    BF_ASPECT_1_1 = 0x8000000,
};
constexpr uint32_t BF_ASPECT_MODE_MASK = 0xFF000000; // the lower bits may hold the camera preview's size

constexpr bool IsFramed(uint32_t aspectMode)
{
    return aspectMode & (BF_ASPECT_16_9 | BF_ASPECT_4_3 | BF_ASPECT_1_1);
}

// Red, green, blue and luminance of a picture.
using BfHistograms = std::array<XpHistogram, 4>;

// Counts the pixels of a picture that lie inside `area`.
BfHistograms CountHistograms(const XpPixmapNSImageRGBA8& pixmap, const XpRect& area);

// All that a document keeps for one pane of its window: the pixmaps by resolution and type, the areas on
// them, the histograms and the development settings.
//
// Any thread may call the methods, except for those of the settings, which say what they need. A leaf lock
// guards everything else. Changes that belong together need the document's write lock all the same.
class BfImage
{
public:
    BfImage() = default;
    BfImage(const BfImage&) = delete;
    BfImage& operator=(const BfImage&) = delete;

    // Replaces the pixmap of the same type. A primary pixmap (see BfPixmap::IsPrimary) also sets the size of
    // its resolution. Any pixmap at BF_RESOLUTION_PREVIEW is counted for the histograms.
    void SetPixmap(const XpSharedPtr<BfPixmap>& pixmap, bfImageResolution resolution);
    // These are empty when there is no such pixmap.
    XpSharedPtr<BfPixmap> GetPixmap(bfPixmapType type, bfImageResolution resolution) const;
    XpSharedPtr<BfPixmap> GetAnyPixmap(bfImageResolution resolution) const;
    XpSharedPtr<BfPixmap> GetSourcePixmap(bfImageResolution resolution) const; // a primary one
    void RemovePixmapType(bfPixmapType type);
    void SetColorSpace(bfPixmapType type, XpColorSpace colorSpace);
    bool HasResolution(bfImageResolution resolution) const;
    // Forgets pixmaps and areas; histograms and settings stay.
    void Clear();

    // The first two mark tiles as outdated. All three then mark the pixmaps that were made from outdated
    // ones.
    void InvalidatePixmapType(bfPixmapType type);
    void InvalidateDerivedPixmaps();
    void PropagateInvalidTiles();

    void SetFullSize(const XpSize& size);
    // Where the picture lies in the pixmaps of a resolution; empty if that is missing. Only the one for
    // BF_RESOLUTION_FULL is sure not to be turned.
    void SetImageRect(bfImageResolution resolution, const XpRect& rect);
    XpRect GetImageRect(bfImageResolution resolution) const;
    void SetAspectRect(bfImageResolution resolution, uint32_t aspectMode, const XpRect& rect);
    XpRect GetAspectRect(bfImageResolution resolution, uint32_t aspectMode) const;
    xpint32 GetMargin(bfImageResolution resolution) const;
    // These return the same areas, turned as the pixmap of this type is.
    XpRect GetPixmapRect(bfPixmapType type, bfImageResolution resolution) const;
    XpRect GetPixmapAspectRect(bfPixmapType type, bfImageResolution resolution, uint32_t aspectMode) const;
    // Moves a point from one resolution to another; false when one of them lacks such a pixmap.
    bool MapPoint(XpPoint& point, bfPixmapType type, bfImageResolution from, bfImageResolution to) const;

    // Channels are 0 red, 1 green, 2 blue, 3 luminance.
    void ComputeHistograms(const XpPixmapNSImageRGBA8* pixmap); // does nothing with null
    XpHistogram GetHistogram(int channel) const;
    // The histogram of a selected area: always empty, since nothing selects one.
    XpHistogram GetSecondaryHistogram(int channel) const;
    void ClearHistograms();

    // To be used with the document's locks held. Threads without them only take a copy, with Clone.
    BfDevelopmentParameters& GetDevelopmentParameters() { return m_parameters; }
    const BfDevelopmentParameters& GetDevelopmentParameters() const { return m_parameters; }
    void SetDevelopmentParameters(const BfDevelopmentParameters& parameters) { m_parameters = parameters; }

    // What the pane shows: a bfImageAspectMode. Its lower bits may hold the size of the camera's preview.
    uint32_t GetAspectMode() const;
    void SetAspectMode(uint32_t mode);

    // Makes the target a copy that shares the pixmaps. The aspect mode is not copied.
    void CopyTo(BfImage& target) const;
    // Replaces the first pixmap of each resolution by a copy, which nobody else changes. XpErrNoMemory when a
    // pixmap could not be copied: it is removed then.
    XpResult DetachPixmaps();
    // Makes the target a copy with pixels of its own: CopyTo, and then DetachPixmaps.
    XpResult CloneTo(BfImage& target) const;

private:
    struct ResolutionPixmaps
    {
        std::map<bfPixmapType, XpSharedPtr<BfPixmap>> pixmaps;
        XpSize size;
        XpRect imageRect;
        xpint32 margin = 0;
        std::map<uint32_t, XpRect> aspectRects;

        void SetSize(const XpSize& newSize);
        XpRect TurnAsShown(XpRect rect, bfPixmapType type) const;
    };

    const ResolutionPixmaps* Find(bfImageResolution resolution) const; // with the lock held
    std::vector<XpSharedPtr<BfPixmap>> GetAllPixmaps() const;

    mutable std::mutex m_lock;
    std::map<bfImageResolution, ResolutionPixmaps> m_resolutions;
    BfHistograms m_histograms;
    BfHistograms m_secondaryHistograms;
    uint32_t m_aspectMode = BF_ASPECT_FULL;

    BfDevelopmentParameters m_parameters;
};
