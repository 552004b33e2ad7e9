#include "RawFile.h"

#include "KeyStream.h"
#include "RawPacking.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t headerPlace = 8;
constexpr int64_t one = 1024;
// Keeps the colour differences as they are.
const std::vector<int64_t> neutralChroma{-167, -346, -167, -346, 512, 512, 512, 512};

uint32_t RoundUp(uint32_t size, uint32_t step)
{
    return (size + step - 1) / step * step;
}

std::vector<uint8_t> Pack(const RawFileOptions& options)
{
    switch (options.packing) {
    case 1:
        return PackPairs12(options.mosaic);
    case 2:
        return PackBlocks(options.mosaic);
    case 3:
        return PackDifferences(options.mosaic, options.width, options.height);
    default:
        return PackPlain16(options.mosaic, options.bigEndian);
    }
}

struct FormatCode
{
    int formatVersion;
    int major;
    int minor;
    bool needsStyle;
};

constexpr FormatCode formatCodes[] = {
    {0x2100, 2, 0, true},  {0x3200, 3, 0, true}, {0x3210, 3, 1, false}, {0x3220, 3, 2, false},
    {0x3230, 3, 3, false}, {0x3FFF, 3, 7, true}, {0, 4, 0, true},
};

const FormatCode& CodeOf(int formatVersion)
{
    const auto* const found = std::ranges::find(formatCodes, formatVersion, &FormatCode::formatVersion);
    return found == std::end(formatCodes) ? formatCodes[std::size(formatCodes) - 1] : *found;
}

struct Preset
{
    uint16_t tag;
    int red;
    int blue;
};

// 1024 = 1.0, green being 1024.
constexpr Preset presets[] = {
    {0x7820, 1840, 1580}, // daylight
    {0x7821, 1960, 1480}, // cloudy
    {0x7822, 1160, 2740}, // tungsten
    {0x7823, 1900, 1520}, // flash
    {0x7825, 2160, 1330}, // shade
    {0x7826, 1500, 2100}, // four fluorescent lamps
    {0x7827, 1620, 1900}, {0x7828, 1800, 1700},
    {0x7829, 1400, 2250}, {0x782D, 1100, 2900}, // 2500, 3200, 4500, 6000 and 8500 K
    {0x782C, 1300, 2300}, {0x7824, 1700, 1700},
    {0x782B, 2000, 1450}, {0x782A, 2300, 1250},
};

std::vector<int64_t> Curve(int slope, int64_t highest)
{
    std::vector<int64_t> points(512);
    for (int i = 0; i < 512; ++i)
        points[i] = std::min<int64_t>(int64_t{slope} * i, highest);
    return points;
}

} // namespace

RawFileOptions MakeVariedOptions(int width, int height)
{
    RawFileOptions options;
    options.width = width;
    options.height = height;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            options.mosaic.push_back(uint16_t(700 + (x * 7 + y * 3) % 9000));
    return options;
}

RawFile::RawFile(RawFileOptions options) : m_options(std::move(options))
{
    const size_t count = static_cast<size_t>(m_options.width) * m_options.height;
    if (m_options.mosaic.empty())
        m_options.mosaic.assign(count, 4096);
    m_samples = Pack(m_options);
    m_options.mosaic = {};

    DescribeSensor();
    DescribeCamera();
    if (CodeOf(m_options.formatVersion).needsStyle) {
        AddStyle("Standard");
        makerNote.SetText(0xB020, "Standard");
    }
}

void RawFile::DescribeSensor()
{
    header.SetPlace(330, TagType::Long, 1, 0);
    header.SetPlace(34665, TagType::Long, 1, 0);
    header.SetPlace(50740, TagType::Byte, 4, 0);

    raw.Set(256, TagType::Long, {m_options.width});
    raw.Set(257, TagType::Long, {m_options.height});
    raw.Set(259, TagType::Short, {m_options.packing == 0 ? 1 : 32767});
    raw.SetPlace(273, TagType::Long, 1, 0);
    raw.Set(279, TagType::Long, {static_cast<int64_t>(m_samples.size())});
    raw.Set(33421, TagType::Short, {2, 2});
    raw.Set(33422, TagType::Byte, {m_options.pattern.begin(), m_options.pattern.end()});
    raw.Set(0x7000, TagType::Short, {m_options.packing});
    raw.Set(0x7001, TagType::Short, {m_options.bigEndian ? 0 : 1});
    if (m_options.packing == 2) {
        raw.Set(0x7010, TagType::Short, {std::begin(kneeThresholds), std::end(kneeThresholds)});
        raw.Set(0x7011, TagType::Short, {std::begin(kneeOffsets), std::end(kneeOffsets)});
    }

    exif.SetPlace(37500, TagType::Undefined, 0, 0);
    const FormatCode& code = CodeOf(m_options.formatVersion);
    makerNote.Set(0xB000, TagType::Byte, {code.major, code.minor, 0, 0});
    makerNote.Set(0xB001, TagType::Short, {m_options.modelId});

    information.SetPlace(0x7200, TagType::Long, 1, 0);
    information.SetPlace(0x7201, TagType::Long, 1, 0);
    information.Set(0x7220, TagType::Short, {1});
    information.SetPlace(0x7221, TagType::Undefined, 4, m_options.key);
}

void RawFile::DescribeCamera()
{
    camera.Set(0x74C3, TagType::Short, {0, 0, m_options.width, m_options.height});
    camera.Set(0x74C6, TagType::Short, {1});
    camera.Set(0x7771, TagType::Short, {1});

    camera.Set(0x7310, TagType::Short, {0, 0, 0, 0});
    // 14 bits at full scale become 8191.
    camera.Set(0x7311, TagType::Short, {256});
    camera.Set(0x7312, TagType::SShort, {one, one, one, one});
    camera.Set(0x7313, TagType::SShort, {one, one, one, one});
    camera.Set(0x7314, TagType::SShort, {one, one, one});
    camera.Set(0x7315, TagType::SShort, {one, one, one});

    camera.Set(0x7800, TagType::SShort, {one, 0, 0, 0, one, 0, 0, 0, one});
    camera.Set(0x7801, TagType::SShort, {19, 38, 7});
    camera.Set(0x7802, TagType::SShort, Curve(2, 1022));
    camera.Set(0x7803, TagType::SShort, Curve(4, 1023));
    camera.Set(0x7804, TagType::SShort, {0, 0, 0});
    for (const uint16_t tag : {0x7841, 0x7842})
        camera.Set(tag, TagType::SShort, neutralChroma);
    camera.Set(0x7882, TagType::SShort, {16384});
    for (const uint16_t tag : {0x7883, 0x7884, 0x7885})
        camera.Set(tag, TagType::SShort, {16383});

    camera.Set(0x78B8, TagType::Short, {256});
    camera.Set(0x78B9, TagType::Short, {64});
    camera.Set(0x78BE, TagType::Short, {256, 256});
    for (const uint16_t tag : {0x78CC, 0x78CD, 0x78CE})
        camera.Set(tag, TagType::Short, {256});
    for (const uint16_t tag : {0x78CF, 0x78D0, 0x78D1})
        camera.Set(tag, TagType::Short, {8184});
}

TagSet& RawFile::AddStyle(std::string_view name)
{
    TagSet& style = styles.emplace_back();
    style.SetText(0x7770, name);
    style.Set(0x7771, TagType::Short, {1});
    style.Set(0x7842, TagType::SShort, neutralChroma);
    return style;
}

void RawFile::AddWhiteBalancePresets()
{
    for (const Preset& preset : presets)
        camera.Set(preset.tag, TagType::SShort, {preset.red, one, preset.blue});
}

void RawFile::AddRangeAdjustment(RangeAdjustment adjustment, int level)
{
    const bool manual =
        adjustment == RangeAdjustment::Manual || adjustment == RangeAdjustment::ManualByFormula;
    const int mode = adjustment == RangeAdjustment::Off ? 0 : manual ? 3 : 1;
    camera.Set(0x78EC, TagType::Byte, {0});
    camera.Set(0x78ED, TagType::Byte, {adjustment == RangeAdjustment::Automatic ? 0 : 1});
    camera.Set(0x78EE, TagType::Byte, {level});
    camera.Set(0x78EF, TagType::Byte, {mode});
    camera.Set(0x78F8, TagType::Short, {4095});
    camera.Set(0x78F9, TagType::Short, {8191});
    camera.Set(0x78FA, TagType::Byte, {0});
    camera.Set(0x78FB, TagType::Byte, {4});
    camera.Set(0x78FC, TagType::Byte, {9, 9});
    camera.Set(0x78FE, TagType::Short, {2048});
    camera.Set(0x7901, TagType::Byte, {38});
    camera.Set(0x7902, TagType::Byte, {38});
    camera.Set(0x7903, TagType::Short, {2048});
    camera.Set(0x7908, TagType::Byte, {7});

    constexpr int settings[24] = {32767, 32767, 32767, 32767, -1, -1,  -1, 16384, 8192, 8192, 2048, 2048,
                                  4096,  2048,  2048,  4096,  0,  512, 3,  77,    0,    -1,   -1,   512};
    for (int i = 0; i < 24; ++i)
        camera.Set(static_cast<uint16_t>(0x7909 + i), TagType::SShort, {settings[i]});
    if (adjustment == RangeAdjustment::Off || adjustment == RangeAdjustment::ManualByFormula)
        return;

    camera.Set(0x7909, TagType::SShort, {one});
    camera.Set(0x790C, TagType::SShort, {one / 2});
    // Seven levels from none to the strongest.
    camera.Set(0x78F0, TagType::SShort, {1024, 922, 717, 512, 307, 102, 0});
    camera.Set(0x78F1, TagType::SShort, std::vector<int64_t>(7, 512));
    camera.Set(0x78F2, TagType::SShort, std::vector<int64_t>(7, 0));
    std::vector<int64_t> knees(21, 2048);
    std::fill(knees.begin() + 14, knees.end(), 4096);
    camera.Set(0x78F3, TagType::Short, std::move(knees));
    camera.Set(0x78F4, TagType::Byte, std::vector<int64_t>(7, 3));
    camera.Set(0x78F5, TagType::Byte, std::vector<int64_t>(7, 115));
    camera.Set(0x78F6, TagType::Byte, std::vector<int64_t>(7, 0));
}

void RawFile::AddChromaNoiseReduction()
{
    constexpr int settings[20] = {1,   8192, -4, 1300, 0, 81, 0,  102, 384, 384,
                                  128, 128,  1,  1,    5, 30, 40, 30,  40,  205};
    for (int i = 0; i < 20; ++i)
        camera.Set(static_cast<uint16_t>(0x794A + i), TagType::SShort, {settings[i]});
    camera.Set(0x795E, TagType::Short, {0});
    camera.Set(0x78A0, TagType::Short, {1});
}

void RawFile::AddLens(const LensCorrection& lens)
{
    const auto count = static_cast<int64_t>(lens.green.size());
    std::vector<int64_t> green{count};
    green.insert(green.end(), lens.green.begin(), lens.green.end());
    std::vector<int64_t> colours{2 * count};
    colours.insert(colours.end(), lens.red.begin(), lens.red.end());
    colours.insert(colours.end(), lens.blue.begin(), lens.blue.end());
    camera.Set(0x7982, TagType::SShort, std::move(green));
    camera.Set(0x7980, TagType::SShort, std::move(colours));
    camera.Set(0x7981, TagType::Short, {lens.setting});
}

TagSet& RawFile::AddVersion(std::string_view name, std::string_view date)
{
    TagSet& version = versions.emplace_back();
    version.Set(0x8000, TagType::Long, {1});
    version.Set(0x8002, TagType::Long, {1});
    version.Set(0x8013, TagType::Short, {6000});
    version.Set(0x8024, TagType::SLong, {50});
    version.Set(0x802D, TagType::SLong, {50});
    version.Set(0x8030, TagType::SLong, {80});
    version.SetText(0xD100, name);
    version.SetText(0xD101, date);
    information.SetPlace(0x7241, TagType::Long, 1, 0);
    return version;
}

void RawFile::AddPreviews(std::vector<uint8_t> preview, int previewWidth, int previewHeight,
                          std::vector<uint8_t> thumbnailFile)
{
    m_preview = std::move(preview);
    m_thumbnail = std::move(thumbnailFile);
    header.SetPlace(513, TagType::Long, 1, 0);
    header.Set(514, TagType::Long, {static_cast<int64_t>(m_preview.size())});
    thumbnail.Set(259, TagType::Short, {6});
    thumbnail.SetPlace(513, TagType::Long, 1, 0);
    thumbnail.Set(514, TagType::Long, {static_cast<int64_t>(m_thumbnail.size())});
    makerNote.Set(0xB02B, TagType::Long, {m_options.height, m_options.width});
    makerNote.Set(0xB02C, TagType::Long, {previewHeight, previewWidth});
}

void RawFile::MakeRewritable()
{
    if (thumbnail.IsEmpty())
        thumbnail.Set(259, TagType::Short, {6});
    interoperability.SetText(1, "R98");
    interoperability.Set(2, TagType::Undefined, {'0', '1', '0', '0'});
    exif.SetPlace(40965, TagType::Long, 1, 0);
    currentSettings.Set(0x8002, TagType::Long, {1});
    information.SetPlace(0x7240, TagType::Long, 1, 0);
    if (!makerNote.Has(0xB020))
        makerNote.SetText(0xB020, "AsShot");
}

std::vector<uint8_t> RawFile::Bytes()
{
    std::vector<int64_t> stylePlaces(styles.size());
    if (!styles.empty())
        camera.Set(0x74C0, TagType::Long, stylePlaces);
    // A single value that a style lacks would be read as 0.
    for (TagSet& style : styles)
        style.AddSingleValues(camera, 0x7849, 0x795E);

    uint32_t end = headerPlace;
    const auto place = [&end](uint32_t size) { return std::exchange(end, RoundUp(end + size, 4)); };
    const auto placeOf = [&place](const TagSet& tags) { return tags.IsEmpty() ? 0 : place(tags.Size()); };

    placeOf(header);
    const uint32_t thumbnailPlace = placeOf(thumbnail);
    const uint32_t rawPlace = placeOf(raw);
    const uint32_t exifPlace = placeOf(exif);
    const uint32_t interoperabilityPlace = placeOf(interoperability);
    const uint32_t makerNotePlace = placeOf(makerNote);
    const uint32_t informationPlace = placeOf(information);
    const uint32_t currentSettingsPlace = placeOf(currentSettings);
    const uint32_t blockPlace = place(camera.Size());
    for (size_t i = 0; i < styles.size(); ++i)
        stylePlaces[i] = placeOf(styles[i]);
    const uint32_t blockEnd = end;
    const uint32_t previewPlace = place(static_cast<uint32_t>(m_preview.size()));
    const uint32_t thumbnailFilePlace = place(static_cast<uint32_t>(m_thumbnail.size()));
    const uint32_t samplesPlace = place(static_cast<uint32_t>(m_samples.size()));
    const uint32_t versionsPlace = end;

    header.Locate(330, rawPlace);
    header.Locate(513, previewPlace);
    header.Locate(34665, exifPlace);
    header.Locate(50740, informationPlace);
    thumbnail.Locate(513, thumbnailFilePlace);
    raw.Locate(273, samplesPlace);
    exif.Locate(37500, makerNote.Size(), makerNotePlace);
    exif.Locate(40965, interoperabilityPlace);
    information.Locate(0x7200, blockPlace);
    information.Locate(0x7201, blockEnd - blockPlace);
    information.Locate(0x7240, currentSettingsPlace);
    information.Locate(0x7241, versionsPlace);
    if (!styles.empty())
        camera.Set(0x74C0, TagType::Long, stylePlaces);

    ByteWriter writer(m_options.bigEndian);
    writer.Bytes().reserve(versionsPlace);
    const auto write = [&writer](const TagSet& tags, uint32_t at, uint32_t next = 0) {
        if (tags.IsEmpty())
            return;
        writer.PadTo(at);
        tags.Write(writer, at, next);
    };
    writer.Put16(m_options.bigEndian ? 0x4D4D : 0x4949);
    writer.Put16(42);
    writer.Put32(headerPlace);
    write(header, headerPlace, thumbnailPlace);
    write(thumbnail, thumbnailPlace);
    write(raw, rawPlace);
    write(exif, exifPlace);
    write(interoperability, interoperabilityPlace);
    write(makerNote, makerNotePlace);
    write(information, informationPlace);
    write(currentSettings, currentSettingsPlace);
    writer.PadTo(blockPlace);
    camera.Write(writer, blockPlace);
    for (size_t i = 0; i < styles.size(); ++i)
        write(styles[i], static_cast<uint32_t>(stylePlaces[i]));
    writer.PadTo(blockEnd);

    KeyStreamState state;
    KeyStreamInit(state, m_options.key);
    KeyStreamXor(state, writer.Bytes().data() + blockPlace, writer.Bytes().data() + blockEnd);

    writer.PutBytes(m_preview.data(), m_preview.size());
    writer.PadTo(thumbnailFilePlace);
    writer.PutBytes(m_thumbnail.data(), m_thumbnail.size());
    writer.PadTo(samplesPlace);
    writer.PutBytes(m_samples.data(), m_samples.size());
    if (!versions.empty()) {
        writer.PadTo(versionsPlace);
        WriteVersions(writer);
    }
    return std::move(writer.Bytes());
}

void RawFile::WriteVersions(ByteWriter& writer) const
{
    TagSet directory;
    directory.Set(0xD000, TagType::Long, {currentVersion});
    std::vector<int64_t> places(versions.size());
    directory.Set(0xD001, TagType::Long, places);
    uint32_t end = directory.Size();
    for (size_t i = 0; i < versions.size(); ++i) {
        places[i] = end;
        end += versions[i].Size();
    }
    directory.Set(0xD001, TagType::Long, places);
    // Offsets inside the directory and each version count from their own beginnings.
    directory.Write(writer, 0);
    for (const TagSet& version : versions)
        version.Write(writer, 0);
}

bool RawFile::Save(const std::string& path)
{
    return SaveBytes(path, Bytes());
}
