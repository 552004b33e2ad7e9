#pragma once

#include "BfDevelopmentParameters.h"
#include "BfVersionLook.h"
#include "XpDateTime.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"

#include <mutex>

namespace quor_velmic {
class IVmImage;
}

// One development version of a raw file: its settings and how it looks. A leaf lock guards pictures and date.
// The settings change under the document's write lock.
class BfVersionData
{
public:
    BfVersionData() = default;
    BfVersionData& operator=(const BfVersionData&) = delete;

    xpint32 GetId() const { return m_id; }

    BfDevelopmentParameters* GetParameters() { return &m_parameters; }
    const BfDevelopmentParameters* GetParameters() const { return &m_parameters; }
    void SetParameters(const BfDevelopmentParameters& parameters) { m_parameters = parameters; }

    // The date of the last change, the only one that files keep for a version.
    XpDateTime GetModified() const;
    void SetModified(const XpDateTime& date);

    // Takes over the version at this place of the file; the place becomes its id.
    void Set(quor_velmic::IVmImage& image, xpint32 id);

    // How the version looks. Copies of the version share it until the settings of one of them change.
    XpSharedPtr<BfVersionLook> GetLook() const;
    XpSharedPtr<XpPixmapNSImageRGBA8> GetThumbnail() const { return GetLook()->GetThumbnail(); }
    void MakeThumbnail(const XpPixmapNSImageRGBA8* source) { GetLook()->MakeThumbnail(source); }

    // The developed picture that SetPreview was given; empty when the settings have changed since.
    XpSharedPtr<XpPixmapNSImageRGBA8> GetPreview() const;
    void SetPreview(const XpPixmapNSImageRGBA8* picture); // null changes nothing
    // To be called when the settings change: from then on the thumbnail is outdated, too.
    void ClearPreview();

    XpSharedPtr<BfVersionData> Clone() const;

private:
    friend class BfVersionStack; // gives ids

    BfVersionData(const BfVersionData& other);

    xpint32 m_id = 0;
    BfDevelopmentParameters m_parameters;

    mutable std::mutex m_lock; // guards what follows
    XpSharedPtr<BfVersionLook> m_look = std::make_shared<BfVersionLook>();
    XpSharedPtr<XpPixmapNSImageRGBA8> m_preview;
    XpDateTime m_modified;
};
