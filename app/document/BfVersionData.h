#pragma once

#include "BfDevelopmentParameters.h"
#include "VmRectT.h"
#include "XpDateTime.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"

#include <mutex>

namespace quor_velmic {
class IVmImage;
class VmPlanarSet;
} // namespace quor_velmic

// One development version of a raw file: its settings and how it looks. The engine makes the thumbnail while
// windows draw it, so a leaf lock guards pictures and date. The settings change under the document's write
// lock.
class BfVersionData
{
public:
    BfVersionData() = default;
    BfVersionData& operator=(const BfVersionData&) = delete;

    xpint32 GetId() const { return m_id; }

    BfDevelopmentParameters* GetParameters() { return &m_parameters; }
    const BfDevelopmentParameters* GetParameters() const { return &m_parameters; }
    void SetParameters(const BfDevelopmentParameters& parameters) { m_parameters = parameters; }

    // Of the last change. Files know no other date of a version.
    XpDateTime GetModified() const;
    void SetModified(const XpDateTime& date);

    // Takes over the version at this place of the file; the place becomes its id.
    void Set(quor_velmic::IVmImage& image, xpint32 id);

    // At most 48 x 32 pixels in sRGB; empty until it has been developed. What was handed out never changes.
    XpSharedPtr<XpPixmapNSImageRGBA8> GetThumbnail() const;
    // From any picture in sRGB; null, and one that is too narrow, changes nothing.
    void MakeThumbnail(const XpPixmapNSImageRGBA8* source);
    // From a result of the engine that shows the whole picture.
    void MakeThumbnail(const quor_velmic::VmPlanarSet* planes, const quor_velmic::VmRectT<int>& planeRect,
                       const quor_velmic::VmRectT<int>& imageRect);

    // The developed picture of the version as it was left; empty when its settings have changed since.
    XpSharedPtr<XpPixmapNSImageRGBA8> GetPreview() const;
    void SetPreview(const XpPixmapNSImageRGBA8* picture); // null changes nothing
    void ClearPreview();

    XpSharedPtr<BfVersionData> Clone() const;

private:
    friend class BfVersionStack; // gives ids

    BfVersionData(const BfVersionData& other);

    xpint32 m_id = 0;
    BfDevelopmentParameters m_parameters;

    mutable std::mutex m_lock; // guards what follows
    XpSharedPtr<XpPixmapNSImageRGBA8> m_thumbnail;
    XpSharedPtr<XpPixmapNSImageRGBA8> m_preview;
    XpDateTime m_modified;
};
