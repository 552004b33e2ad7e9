#include "StoredVersions.h"

#include "TIFFTagParser.h"

#include <algorithm>
#include <utility>

namespace quor_velmic {
namespace {

using TIFFTagParser::TIFF;
using TIFFTagParser::TIFFIFD;

constexpr uint32_t mostVersions = 256;
constexpr int largestCoordinate = 511;
constexpr size_t longestText = 19;

// A curve needs two points: missing ones become (0, 0) and (1, 1).
void ReadToneCurve(const TIFFIFD& version, uint16_t tagX, uint16_t tagY, VmToneCurve& curve)
{
    std::vector<VmCurvePoint> points;
    const uint32_t count =
        std::min({version.GetCount(tagX), version.GetCount(tagY), uint32_t{largestCoordinate + 1}});
    for (uint32_t i = 0; i < count; ++i) {
        const int x = version.GetUnsigned(tagX, i);
        const int y = version.GetUnsigned(tagY, i);
        if (x >= 0 && x <= largestCoordinate && y >= 0 && y <= largestCoordinate)
            points.push_back({x / double{largestCoordinate}, y / double{largestCoordinate}});
    }
    if (points.empty() || (points.size() == 1 && points[0].x > 0))
        points.insert(points.begin(), {0, 0});
    if (points.size() == 1)
        points.push_back({1, 1});
    curve.SetPoints(std::move(points));
}

std::string ReadText(const TIFFIFD& version, uint16_t tag)
{
    std::string text = version.GetString(tag).value_or("");
    return text.size() <= longestText ? text : "";
}

std::unique_ptr<VmUserParameter> ReadVersion(const TIFFIFD& version)
{
    auto settings = std::make_unique<VmUserParameter>();
    for (const VersionTag& entry : versionTags)
        (*settings).*entry.setting = version.GetUnsigned(entry.tag);
    settings->GrayPointX0 = version.GetUnsigned(0x8021, 0);
    settings->GrayPointY0 = version.GetUnsigned(0x8021, 1);
    settings->GrayPointX1 = version.GetUnsigned(0x8021, 2);
    settings->GrayPointY1 = version.GetUnsigned(0x8021, 3);
    uint16_t tag = 0x9000;
    for (VmToneCurve& curve : settings->toneCurves) {
        ReadToneCurve(version, tag, tag + 4, curve);
        ++tag;
    }
    settings->shadingCorrection.Set(version.GetUnsigned(0x8030), version.GetUnsigned(0x8031),
                                    version.GetUnsigned(0x8032));
    settings->name = ReadText(version, 0xD100);
    settings->date = ReadText(version, 0xD101);
    return settings;
}

} // namespace

StoredVersions ReadStoredVersions(TIFF& file, uint32_t place)
{
    StoredVersions stored;
    const TIFFIFD directory = file.OpenIFD(place, place);
    const uint32_t count = std::min(directory.GetCount(0xD001), mostVersions);
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t start = place + directory.GetLong(0xD001, i);
        const TIFFIFD version = file.OpenIFD(start, start);
        if (!version.IsOpen())
            continue;
        stored.versions.push_back(ReadVersion(version));
        stored.previews.push_back({uint64_t{start} + version.GetLong(513), version.GetLong(514)});
    }
    const int last = static_cast<int>(stored.versions.size()) - 1;
    const int current = directory.GetUnsigned(0xD000);
    stored.current = current >= 0 && current <= last ? current : last;
    return stored;
}

std::unique_ptr<VmUserParameter> ReadCurrentStoredVersion(TIFF& file, uint32_t place)
{
    const TIFFIFD directory = file.OpenIFD(place, place);
    const auto current = static_cast<uint32_t>(directory.GetUnsigned(0xD000));
    if (!directory.HasTag(0xD000) || current >= directory.GetCount(0xD001))
        return nullptr;
    const uint32_t start = place + directory.GetLong(0xD001, current);
    const TIFFIFD version = file.OpenIFD(start, start);
    return version.IsOpen() ? ReadVersion(version) : nullptr;
}

} // namespace quor_velmic
