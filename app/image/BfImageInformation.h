#pragma once

#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpJpegSegments.h"
#include "XpSharedPtr.h"

#include <atomic>
#include <mutex>
#include <optional>

class XpTiffTagManager;

// What a document knows about its file apart from the pixels. Any thread may read and write single values;
// changes that belong together need the document's write lock all the same.
class BfImageInformation
{
public:
    XpColorSpace GetColorSpace() const { return m_colorSpace; }
    void SetColorSpace(XpColorSpace colorSpace) { m_colorSpace = colorSpace; }
    XpColorSpace GetDisplayColorSpace() const { return m_displayColorSpace; }
    void SetDisplayColorSpace(XpColorSpace colorSpace) { m_displayColorSpace = colorSpace; }

    // Quarter turns counter-clockwise, 0 to 3, from the picture in the file to the one on screen.
    int GetOrientation() const { return m_orientation; }
    void SetOrientation(int orientation) { m_orientation = orientation; }

    const XpSize& GetTileSize() const { return m_tileSize; }

    // See ComputeAspectClass. 0 for JPEG and TIFF files, 0x80000000 for raw files without readable tags.
    uint32_t GetAspectClass() const { return m_aspectClass; }
    void SetAspectClass(uint32_t aspectClass) { m_aspectClass = aspectClass; }
    // For raw files: whether the camera may have framed the picture, that is, cut it to a shape such as 16:9.
    bool CanBeFramed() const;
    // The shape that is shown: a bfImageAspectMode, perhaps with the lower bits of the aspect class.
    uint32_t GetAspectMode() const { return m_aspectMode; }
    void SetAspectMode(uint32_t aspectMode) { m_aspectMode = aspectMode; }

    // The tags of the file; empty when it has none.
    XpSharedPtr<XpTiffTagManager> GetTagManager() const;
    void SetTagManager(XpSharedPtr<XpTiffTagManager> tags);
    // What other programs have put into a JPEG file beside its tags.
    XpForeignSegments GetForeignSegments() const;
    void SetForeignSegments(XpForeignSegments segments);

private:
    std::atomic<XpColorSpace> m_colorSpace = XpColorSpaceUnknown;
    std::atomic<XpColorSpace> m_displayColorSpace = XpColorSpaceSrgb;
    std::atomic<int> m_orientation = 0;
    const XpSize m_tileSize{256, 256};
    std::atomic<uint32_t> m_aspectClass = 0;
    std::atomic<uint32_t> m_aspectMode = 0;
    mutable std::mutex m_lock; // a leaf; guards the next two
    XpSharedPtr<XpTiffTagManager> m_tagManager;
    XpForeignSegments m_foreignSegments;
};

// The size of the preview that the camera has stored with a raw file; empty when the tags have no maker note,
// and 0 x 0 when that says nothing.
std::optional<XpSize> GetCameraPreviewSize(const XpSharedPtr<XpTiffTagManager>& tags);

// How the camera has framed a raw file: a bfImageAspectMode, and below it the size of its preview when that
// is one of the known ones (width in bits 12 to 23, height in bits 0 to 11). 0 without tags.
uint32_t ComputeAspectClass(const XpSharedPtr<XpTiffTagManager>& tags);

// The part of a raw picture that a bfImageAspectMode shows, unturned: cameras cut their pictures of other
// shapes out of the middle. `full` is where the whole picture lies on the sensor; the result counts from its
// corner. The lower bits of `aspectMode` are ignored. BF_ASPECT_FULL and unknown modes give the whole
// picture.
XpRect ComputeAspectRect(uint32_t aspectMode, const XpRect& full);
