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
    // Of a raw file: whether its camera could have cut it to another shape.
    bool CanBeFramed() const;
    // What is shown: a bfImageAspectMode, or the whole aspect class.
    uint32_t GetAspectMode() const { return m_aspectMode; }
    void SetAspectMode(uint32_t aspectMode) { m_aspectMode = aspectMode; }

    // May be empty.
    XpSharedPtr<XpTiffTagManager> GetTagManager() const;
    void SetTagManager(XpSharedPtr<XpTiffTagManager> tags);
    // Of a JPEG file.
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
// shapes out of the middle. `full` is where the whole picture lies on the sensor, and the answer counts from
// its corner. What stands below the mode is not looked at; the whole for BF_ASPECT_FULL and for unknown
// modes.
XpRect ComputeAspectRect(uint32_t aspectMode, const XpRect& full);
