#pragma once

#include "VmUserParameter.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace TIFFTagParser {
class TIFF;
class TIFFIFD;
} // namespace TIFFTagParser

namespace quor_velmic {

// A raw file that was saved holds its development versions after its samples: a directory for each, and an
// outer directory that lists them. Places in a directory are counted from its own start.

struct VersionTag
{
    uint16_t tag;
    int32_t VmUserParameter::*setting;
};

// The settings that are stored as one number each.
inline constexpr VersionTag versionTags[] = {
    {0x8000, &VmUserParameter::ColorModeByNum},
    {0x8001, &VmUserParameter::EffectMode},
    {0x8002, &VmUserParameter::WhiteBalanceMode},
    {0x8013, &VmUserParameter::ColorTemperature},
    {0x8014, &VmUserParameter::TemperatureAdjust},
    {0x8015, &VmUserParameter::ColorRendering},
    {0x8016, &VmUserParameter::Saturation},
    {0x8017, &VmUserParameter::Contrast},
    {0x8018, &VmUserParameter::Exposure},
    {0x8019, &VmUserParameter::Hue},
    {0x801A, &VmUserParameter::ApConGain},
    {0x801B, &VmUserParameter::OverShoot},
    {0x801C, &VmUserParameter::UnderShoot},
    {0x801D, &VmUserParameter::Threshold},
    {0x801E, &VmUserParameter::enableNR},
    {0x8022, &VmUserParameter::enableKVD},
    {0x8023, &VmUserParameter::KVDAnkle},
    {0x8024, &VmUserParameter::KVDShoulder},
    {0x8026, &VmUserParameter::FlagHueTurnBlock},
    {0x8027, &VmUserParameter::nrGain},
    {0x8028, &VmUserParameter::nrEdge},
    {0x8029, &VmUserParameter::nrChroma},
    {0x802D, &VmUserParameter::KVDShadowDetail},
    {0x8040, &VmUserParameter::DistortionCorrection},
};

// Where a version's JPEG preview stands, as the file says: it may not really be there.
struct StoredPreview
{
    uint64_t place;
    uint32_t length;
};

struct StoredVersions
{
    std::vector<std::unique_ptr<VmUserParameter>> versions;
    std::vector<StoredPreview> previews; // one for each version
    int current = -1;                    // index of a version; -1 only when there is none
};

// `place` is that of the outer directory. Both return nothing when it is 0 or can't be read.
StoredVersions ReadStoredVersions(TIFFTagParser::TIFF& file, uint32_t place);
std::unique_ptr<VmUserParameter> ReadCurrentStoredVersion(TIFFTagParser::TIFF& file, uint32_t place);

} // namespace quor_velmic
