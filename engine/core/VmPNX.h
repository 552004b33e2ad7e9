#pragma once

#include "FileHandle.h"
#include "IVmImage.h"
#include "Property.h"
#include "VmDevelopmentCache.h"
#include "VmPlanar.h"
#include "VmUserParameter.h"
#include "XpColorSpace.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace quor_velmic {

// How a raw file packs its samples.
enum VmPackingKind
{
    VmPackingPlain16 = 0,
    VmPackingPacked12 = 1,
    VmPackingBlocks = 2,
    VmPackingDifference = 3,
};

// The formats of raw files, as the engine numbers them.
enum VmFormatVersion
{
    VmFormatVersionUnknown = 0,
    VmFormatVersion2100 = 0x2100,
    VmFormatVersion3100 = 0x3100, // first generation, converted when it was opened
    VmFormatVersion3200 = 0x3200,
    VmFormatVersion3210 = 0x3210,
    VmFormatVersion3220 = 0x3220,
    VmFormatVersion3230 = 0x3230,
    VmFormatVersion3FFF = 0x3FFF, // newer than we know
};

// A camera raw file. The parser fills it, Load unpacks the sensor's samples; then requests read it from any
// thread. The stored versions may change between requests, from one thread.
class VmPNX : public IVmImage
{
public:
    int GetRotation() const override { return m_rotation; }
    void SetRotation(int rotation) override { m_rotation = rotation; }
    const char* GetName() const override { return m_name ? m_name->c_str() : nullptr; }
    void SetName(const char* name) override
    {
        m_name = name ? std::optional<std::string>(name) : std::nullopt;
    }

    int GetWidth() const override { return m_width; }
    int GetHeight() const override { return m_height; }
    int GetPreviewWidth() const override { return m_previewWidth; }
    int GetPreviewHeight() const override { return m_previewHeight; }
    VmRectT<int> GetCropRect() const override { return m_cropRect; }
    VmSizeT<int> GetEighthSize() const override;
    VmSizeT<int> GetHalfSize() const override;

    int GetFormatVersion() const override { return m_formatVersion; }
    int GetStoredFormatVersion() const override { return m_storedFormatVersion; }
    int GetModelId() const override { return m_modelId; }
    XpColorSpace GetColorSpace() const override { return GetCameraColorSpace(m_colorSpace); }
    void SetColorSpace(XpColorSpace) override {}

    int GetPropertyCount() const override { return static_cast<int>(m_properties.size()); }
    int GetDefaultColorMode() const override { return m_defaultColorMode; }
    // Whether the user may choose this style. VmColorModeAsShot can have a record and still be unavailable.
    bool IsColorModeAvailable(int colorMode) const override;
    const Property* GetProperty(int colorMode) const override;

    error Load(FILE* file, const std::stop_token& stop = {}) override;
    VmPlanar* GetSourcePlanar() override { return &m_source; }
    int GetMaxValue() const override { return 0xFFFF; }

    int GetVersionCount() const override { return static_cast<int>(m_versions.size()); }
    int GetCurrentVersion() const override { return m_currentVersion; }
    int SetCurrentVersion(int index) override;
    VmUserParameter* GetVersion(int index) override;
    // The new version takes over the distortion correction of version 0, unless both say 1 (on) or 2 (off).
    error AddVersion(const VmUserParameter& version) override;
    error RemoveVersion(int index) override;

    VmDevelopmentCache& GetCache() override { return m_cache; }

    // Whether the packed samples at `offset` are the very ones that were loaded. If not, the file may still
    // hold the same picture, packed in another way.
    bool HasLoaded(FILE* file, uint32_t offset) const;
    uint32_t GetRawOffset() const { return m_rawOffset; }
    uint32_t GetRawLength() const { return m_rawLength; }
    int GetPackingKind() const { return m_packingKind; }
    int GetByteOrder() const { return m_byteOrder; }

    int m_modelId = -1;
    int m_cameraClass = 0;
    std::optional<std::string> m_name;
    int m_rotation = 0;
    int m_width = 0; // of the sensor's plane
    int m_height = 0;
    VmRectT<int> m_cropRect;
    int m_previewWidth = 0;
    int m_previewHeight = 0;
    int m_formatVersion = 0;
    int m_storedFormatVersion = 0;
    int m_defaultColorMode = 0;
    int m_colorSpace = -1;                  // see GetCameraColorSpace
    std::vector<Property> m_properties;     // one for each style of the file, and maybe an added sunset
    std::optional<Property> m_baseProperty; // for the style that was set in the camera
    uint32_t m_rawOffset = 0;
    uint32_t m_rawLength = 0;
    int m_packingKind = 0;
    int m_byteOrder = 0x4949;          // of packing 0: 0x4949 "II", 0x4D4D "MM"
    std::array<uint32_t, 4> m_kneeX{}; // thresholds of packing 2
    std::array<uint32_t, 4> m_kneeOffset{};
    VmPlanar m_source;
    uint64_t m_packedFingerprint = 0;
    int m_currentVersion = -1;
    std::vector<std::unique_ptr<VmUserParameter>> m_versions;
    VmDevelopmentCache m_cache;
    // What a first-generation file was converted to. It has no name any more and vanishes when it is closed.
    FileHandle m_convertedFile;
    bool m_isCutOff = false; // the first-generation file ended before its picture did
};

} // namespace quor_velmic
