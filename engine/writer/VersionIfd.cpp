#include "VersionIfd.h"

#include "StoredVersions.h"
#include "TIFFWriter.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

constexpr size_t textSize = 20;
constexpr int largestCoordinate = 511;

TiffType TypeOf(uint16_t tag)
{
    switch (tag) {
    case 0x8000:
    case 0x8001:
    case 0x8002:
        return TIFF_LONG;
    case 0x8013:
    case 0x801E:
    case 0x8022:
    case 0x8026:
        return TIFF_SHORT;
    default:
        return TIFF_SLONG;
    }
}

// Zeros fill the rest. A character of several bytes is stored whole or not at all.
IfdEntry Text(uint16_t tag, const std::string& text)
{
    size_t length = std::min(text.size(), textSize - 1);
    while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80)
        --length;
    std::vector<uint8_t> value(text.begin(), text.begin() + static_cast<ptrdiff_t>(length));
    value.resize(textSize);
    return {tag, TIFF_ASCII, textSize, std::move(value)};
}

// Copied settings come as floating point numbers that may lie a little below the step they stand for.
int32_t ToCoordinate(double number)
{
    return static_cast<int32_t>(std::lround(number * largestCoordinate));
}

std::vector<IfdEntry> Entries(const VmUserParameter& settings)
{
    std::vector<IfdEntry> entries;
    const auto addNumber = [&entries](uint16_t tag, int32_t number) {
        entries.push_back(Number(tag, TypeOf(tag), static_cast<uint32_t>(number)));
    };
    for (const VersionTag& entry : versionTags)
        addNumber(entry.tag, settings.*entry.setting);
    entries.push_back(
        Numbers(0x8021, TIFF_SHORT,
                {settings.GrayPointX0, settings.GrayPointY0, settings.GrayPointX1, settings.GrayPointY1}));
    int radius = 0;
    int centralStrength = 0;
    int peripheralStrength = 0;
    settings.shadingCorrection.Get(&radius, &centralStrength, &peripheralStrength);
    addNumber(0x8030, radius);
    addNumber(0x8031, centralStrength);
    addNumber(0x8032, peripheralStrength);
    std::ranges::sort(entries, {}, &IfdEntry::tag);

    uint16_t tag = 0x9000;
    for (const VmToneCurve& curve : settings.toneCurves) {
        std::vector<int32_t> x;
        std::vector<int32_t> y;
        // Each point gets an x of its own: older readers exchange two that share one.
        int32_t highest = largestCoordinate - curve.GetPointCount();
        for (const VmCurvePoint& point : curve.GetPoints()) {
            const int32_t lowest = x.empty() ? 0 : x.back() + 1;
            x.push_back(std::max(lowest, std::min(ToCoordinate(point.x), ++highest)));
            y.push_back(ToCoordinate(point.y));
        }
        entries.push_back(Numbers(tag, TIFF_SHORT, x));
        entries.push_back(Numbers(tag + 4, TIFF_SHORT, y));
        ++tag;
    }
    return entries;
}

} // namespace

bool AreStoredAlike(const VmUserParameter& one, const VmUserParameter& other)
{
    return std::ranges::equal(Entries(one), Entries(other), {}, &IfdEntry::value, &IfdEntry::value);
}

std::vector<IfdEntry> CurrentVersionEntries(const VmUserParameter& settings)
{
    std::vector<IfdEntry> entries = Entries(settings);
    std::erase_if(entries, [](const IfdEntry& entry) { return entry.tag == 0x8001 || entry.tag == 0x8040; });
    return entries;
}

std::vector<uint8_t> VersionBlock(const VmUserParameter& settings, std::vector<uint8_t> preview)
{
    // Unlike the header, a version stores the numbers of the shading in 16 bits, except negative ones.
    const auto isShortShading = [](const IfdEntry& entry) {
        return entry.tag >= 0x8030 && entry.tag <= 0x8032 && entry.value[2] == 0 && entry.value[3] == 0;
    };
    TIFFWriter block;
    block.Add(Number(514, TIFF_LONG, static_cast<uint32_t>(preview.size())));
    block.AddJpeg(513, std::move(preview));
    for (IfdEntry& entry : Entries(settings)) {
        if (isShortShading(entry))
            entry.type = TIFF_SHORT;
        if (entry.count > 0)
            block.Add(std::move(entry));
    }
    block.Add(Text(0xD100, settings.name));
    block.Add(Text(0xD101, settings.date));
    return block.SerializeIFD();
}

std::vector<uint8_t> VersionDirectory(int currentVersion, const std::vector<std::vector<uint8_t>>& blocks)
{
    const auto directory = [currentVersion](const std::vector<int32_t>& places) {
        TIFFWriter writer;
        writer.Add(Number(0xD000, TIFF_LONG, static_cast<uint32_t>(currentVersion)));
        writer.Add(Numbers(0xD001, TIFF_LONG, places));
        return writer.SerializeIFD();
    };
    std::vector<int32_t> places(blocks.size());
    size_t place = directory(places).size();
    for (size_t i = 0; i < blocks.size(); ++i) {
        places[i] = static_cast<int32_t>(place);
        place += blocks[i].size();
    }
    return directory(places);
}

} // namespace PNXWriter
