#include "PrivateBlock.h"

#include "HeaderIfd.h"
#include "PropertyTags.h"
#include "VmColorMode.h"
#include "VmPNX.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <string_view>

namespace PNXWriter {

namespace {

using namespace quor_velmic;

constexpr uint16_t styleName = 0x7770;

enum class Value
{
    Record, // the preset, or without one what the engine develops with
    Source, // as the source has it; else as for Record
    Usual,  // as the source has it, for this style or for all; else what most cameras say
};

// Neighbouring tags of one kind share a row.
struct Row
{
    uint16_t first;
    uint16_t last;
    TiffType type;
    uint32_t count;
    Value value;
    std::initializer_list<int32_t> preset = {}; // repeated up to the count
};

// What all picture styles share, and the settings of the one that was set in the camera.
constexpr Row mainRows[] = {
    // Black levels and white balance.
    {0x7310, 0x7310, TIFF_SHORT, 4, Value::Record},
    {0x7311, 0x7311, TIFF_SHORT, 1, Value::Record},
    {0x7312, 0x7313, TIFF_SSHORT, 4, Value::Record},
    {0x7314, 0x7315, TIFF_SSHORT, 3, Value::Record},
    {0x7316, 0x7316, TIFF_SHORT, 1, Value::Record, {0}},
    // The camera's table of colour corrections.
    {0x7841, 0x7846, TIFF_SSHORT, 8, Value::Record},
    {0x7847, 0x7848, TIFF_SSHORT, 4, Value::Record},
    // Tables of colour compensation; no stage reads these.
    {0x7861, 0x7866, TIFF_SSHORT, 9, Value::Record},
    {0x7867, 0x7868, TIFF_SSHORT, 4, Value::Record},
    // Colour matrix, weights of the luminance, and tone curves.
    {0x7800, 0x7800, TIFF_SSHORT, 9, Value::Record},
    {0x7801, 0x7801, TIFF_SSHORT, 3, Value::Record},
    {0x7802, 0x7803, TIFF_SSHORT, 512, Value::Record},
    {0x7804, 0x7804, TIFF_SSHORT, 3, Value::Record},
    // Colour space.
    {0x74C6, 0x74C6, TIFF_SHORT, 1, Value::Record},
    // White balance presets.
    {0x7820, 0x782D, TIFF_SSHORT, 3, Value::Record},
    // Demosaic and sharpness.
    {0x78B0, 0x78BC, TIFF_SHORT, 1, Value::Record},
    {0x78BD, 0x78BE, TIFF_SHORT, 2, Value::Record},
    {0x78BF, 0x78BF, TIFF_SHORT, 1, Value::Record},
    // Raw noise reduction.
    {0x78A0, 0x78A1, TIFF_SHORT, 1, Value::Record},
    {0x78C0, 0x78D7, TIFF_SHORT, 1, Value::Record},
    {0x78D8, 0x78DF, TIFF_SSHORT, 1, Value::Record},
    // More of the table of colour corrections.
    {0x7849, 0x784B, TIFF_SSHORT, 1, Value::Source},
    {0x784C, 0x784D, TIFF_SSHORT, 4, Value::Source},
    {0x784E, 0x784E, TIFF_SSHORT, 8, Value::Source},
    {0x784F, 0x784F, TIFF_SSHORT, 2, Value::Record, {6395, 33}},
    {0x7850, 0x7850, TIFF_SHORT, 1, Value::Record},
    // Colour reproduction: its variant (0x787D), and how colours fade in shadows and lights.
    {0x7870, 0x7871, TIFF_SHORT, 1, Value::Record},
    {0x787A, 0x787B, TIFF_SHORT, 1, Value::Record},
    {0x787D, 0x787D, TIFF_SHORT, 1, Value::Record},
    {0x787E, 0x787F, TIFF_SHORT, 3, Value::Record},
    {0x7880, 0x7881, TIFF_SHORT, 1, Value::Record},
    // The sensor's saturation, the knees of the advanced Y tone table, and Y/C compensation.
    {0x7882, 0x7889, TIFF_SSHORT, 1, Value::Record},
    {0x788A, 0x788A, TIFF_SHORT, 8, Value::Record},
    {0x788B, 0x788C, TIFF_SHORT, 29, Value::Record},
    {0x788D, 0x7890, TIFF_SHORT, 1, Value::Record},
    // Name and colour space of the style.
    {styleName, styleName, TIFF_ASCII, 7, Value::Record, {'A', 's', 'S', 'h', 'o', 't', 0}},
    {0x7771, 0x7771, TIFF_SHORT, 1, Value::Source},
    // Dynamic-range adjustment.
    {0x78E1, 0x78E1, TIFF_SHORT, 20, Value::Source},
    {0x78EB, 0x78EB, TIFF_SHORT, 1, Value::Source},
    {0x78EC, 0x78EF, TIFF_BYTE, 1, Value::Source},
    {0x78F0, 0x78F0, TIFF_SHORT, 7, Value::Source, {1024, 922, 717, 512, 307, 102, 0}},
    {0x78F1, 0x78F1, TIFF_SHORT, 7, Value::Source, {32767}},
    {0x78F2, 0x78F2, TIFF_SHORT, 7, Value::Source, {0}},
    {0x78F3, 0x78F3, TIFF_SHORT, 21, Value::Source, {2048, 2048, 4096}},
    {0x78F4, 0x78F4, TIFF_BYTE, 7, Value::Source, {3}},
    {0x78F5, 0x78F5, TIFF_BYTE, 7, Value::Source, {115}},
    {0x78F6, 0x78F6, TIFF_BYTE, 7, Value::Source, {0}},
    {0x78F7, 0x78F7, TIFF_BYTE, 4, Value::Usual},
    {0x78F8, 0x78F9, TIFF_SHORT, 1, Value::Usual},
    {0x78FA, 0x78FB, TIFF_BYTE, 1, Value::Usual},
    {0x78FC, 0x78FC, TIFF_BYTE, 2, Value::Usual},
    {0x78FD, 0x78FD, TIFF_BYTE, 25, Value::Usual},
    {0x78FE, 0x78FE, TIFF_SHORT, 1, Value::Usual},
    {0x7901, 0x7902, TIFF_BYTE, 1, Value::Usual},
    {0x7903, 0x7903, TIFF_SHORT, 1, Value::Usual},
    {0x7908, 0x7908, TIFF_BYTE, 1, Value::Usual},
    {0x7909, 0x790C, TIFF_SSHORT, 1, Value::Usual},
    {0x790D, 0x790F, TIFF_SHORT, 1, Value::Usual, {65535}},
    {0x7910, 0x7910, TIFF_SHORT, 1, Value::Usual, {1024}},
    {0x7911, 0x7912, TIFF_SHORT, 1, Value::Usual},
    {0x7913, 0x7915, TIFF_SHORT, 1, Value::Usual, {0}},
    {0x7916, 0x7918, TIFF_SHORT, 1, Value::Usual},
    {0x7919, 0x7919, TIFF_SSHORT, 1, Value::Usual},
    {0x791A, 0x791A, TIFF_SHORT, 1, Value::Usual, {640}},
    {0x791B, 0x791D, TIFF_BYTE, 1, Value::Usual},
    {0x791E, 0x791F, TIFF_SHORT, 1, Value::Usual, {65535}},
    {0x7920, 0x7920, TIFF_SHORT, 1, Value::Usual, {0}},
};

// What each picture style has of its own, under the same tags.
constexpr Row styleRows[] = {
    {0x7842, 0x7846, TIFF_SSHORT, 8, Value::Record},      {0x7862, 0x7866, TIFF_SSHORT, 9, Value::Source},
    {0x7312, 0x7313, TIFF_SSHORT, 4, Value::Record},      {0x7314, 0x7315, TIFF_SSHORT, 3, Value::Source},
    {0x7800, 0x7800, TIFF_SSHORT, 9, Value::Source},      {0x7801, 0x7801, TIFF_SSHORT, 3, Value::Source},
    {0x7802, 0x7803, TIFF_SSHORT, 512, Value::Source},    {0x7804, 0x7804, TIFF_SSHORT, 3, Value::Source},
    {0x78B0, 0x78BC, TIFF_SHORT, 1, Value::Source},       {0x78BD, 0x78BE, TIFF_SHORT, 2, Value::Source},
    {0x78BF, 0x78BF, TIFF_SHORT, 1, Value::Source},       {0x78A0, 0x78A1, TIFF_SHORT, 1, Value::Source},
    {0x78C0, 0x78D7, TIFF_SHORT, 1, Value::Source},       {0x78D8, 0x78DF, TIFF_SSHORT, 1, Value::Source},
    {0x7849, 0x784B, TIFF_SSHORT, 1, Value::Source},      {0x784C, 0x784D, TIFF_SSHORT, 4, Value::Source},
    {0x784E, 0x784E, TIFF_SSHORT, 8, Value::Source},      {0x784F, 0x784F, TIFF_SSHORT, 2, Value::Source},
    {0x7850, 0x7850, TIFF_SHORT, 1, Value::Source},       {0x7870, 0x7871, TIFF_SHORT, 1, Value::Source},
    {0x787A, 0x787B, TIFF_SHORT, 1, Value::Source},       {0x787D, 0x787D, TIFF_SHORT, 1, Value::Source},
    {0x787E, 0x787F, TIFF_SHORT, 3, Value::Source},       {0x7880, 0x7881, TIFF_SHORT, 1, Value::Source},
    {0x7882, 0x7889, TIFF_SSHORT, 1, Value::Source},      {0x788A, 0x788A, TIFF_SHORT, 8, Value::Source},
    {0x788B, 0x788C, TIFF_SHORT, 29, Value::Source},      {0x788D, 0x7890, TIFF_SHORT, 1, Value::Usual},
    {styleName, styleName, TIFF_ASCII, 1, Value::Source}, {0x7771, 0x7771, TIFF_SHORT, 1, Value::Source},
};

// Chroma noise reduction: format versions 3.2 and 3.3, in both kinds of directories.
constexpr Row chromaNoiseRows[] = {
    {0x794A, 0x794B, TIFF_SHORT, 1, Value::Source}, {0x794C, 0x794C, TIFF_SSHORT, 1, Value::Source},
    {0x794D, 0x794D, TIFF_SHORT, 1, Value::Source}, {0x794E, 0x794E, TIFF_SSHORT, 1, Value::Source},
    {0x794F, 0x794F, TIFF_SHORT, 1, Value::Source}, {0x7950, 0x7950, TIFF_SSHORT, 1, Value::Source},
    {0x7951, 0x795E, TIFF_SHORT, 1, Value::Source},
};

// Lens distortion: its samples for red and blue (0x7980) and for green (0x7982), and the camera's setting
// (0x7981). The engine only copies the other values.
constexpr Row lensRows[] = {
    {0x797C, 0x797C, TIFF_SHORT, 1, Value::Source, {255}},
    {0x797D, 0x797D, TIFF_SHORT, 17, Value::Source, {0}},
    {0x797F, 0x797F, TIFF_SHORT, 1, Value::Source, {255}},
    {0x7980, 0x7980, TIFF_SHORT, 33, Value::Source, {0}},
    {0x7981, 0x7981, TIFF_SHORT, 1, Value::Source, {255}},
    {0x7982, 0x7982, TIFF_SHORT, 17, Value::Source, {0}},
};

// The picture's area on the sensor, and the tint of sepia pictures.
constexpr Row placeRows[] = {
    {0x74C3, 0x74C3, TIFF_SHORT, 4, Value::Source},
    {0x74C5, 0x74C5, TIFF_SSHORT, 2, Value::Source},
};

// The level and the mode of the range adjustment, from cameras that name both in one number.
int32_t AdjustmentPreset(uint16_t tag, const TagTable& makerNote)
{
    const TagEntry* stored = makerNote.Find(0xB025);
    const int32_t setting = stored ? static_cast<int32_t>(stored->field) : 0;
    const bool isManual = setting >= 8 && setting <= 12;
    if (tag == 0x78EE)
        return isManual ? 20 * setting - 150 : 0;
    return isManual ? 3 : setting == 1 || setting == 2 ? setting : 0;
}

class Directory
{
public:
    Directory(int formatVersion, const SourceTags& source, const TagTable& stored, const VmPNX& image,
              const Property& record)
        : m_formatVersion(formatVersion), m_source(source), m_stored(stored), m_image(image), m_record(record)
    {
    }

    void Add(std::span<const Row> rows)
    {
        for (Row row : rows) {
            if (row.first == 0x787E && m_formatVersion < VmFormatVersion3220)
                row.count = 1;
            for (uint16_t tag = row.first; tag <= row.last; ++tag)
                entries.push_back(MakeEntry(row, tag));
        }
    }

    std::vector<IfdEntry> entries;

private:
    // The engine ignores many tags of older files, and develops with values of its own. In the new file it
    // would use those tags, and the picture would change.
    bool IsOld() const { return m_image.GetFormatVersion() < VmFormatVersion3210; }

    const TagEntry* FindStored(Value value, uint16_t tag) const
    {
        const bool isReadFromOldFiles = tag == styleName || tag >= lensRows[0].first;
        if (value == Value::Record || (IsOld() && !isReadFromOldFiles))
            return nullptr;
        const TagEntry* entry = m_stored.Find(tag);
        return entry || value == Value::Source ? entry : m_source.privateTable.Find(tag);
    }

    IfdEntry MakeEntry(const Row& row, uint16_t tag) const
    {
        if (const TagEntry* entry = FindStored(row.value, tag))
            return Copied(tag, *entry);
        std::vector<int32_t> values = row.preset;
        if (values.empty() || (row.value == Value::Usual && IsOld()))
            values = row.value == Value::Usual ? GetPropertyValues(Property(), tag) : Developed(tag);
        const size_t length = values.size();
        while (values.size() < row.count)
            values.push_back(values[values.size() - length]);
        values.resize(row.count);
        // Some readers take all four bytes of a single value.
        return row.count == 1 ? Number(tag, row.type, static_cast<uint32_t>(values[0]))
                              : Numbers(tag, row.type, values);
    }

    std::vector<int32_t> Developed(uint16_t tag) const
    {
        switch (tag) {
        case 0x74C3: {
            // In files, the right and bottom edges are the first column and row outside the picture.
            const VmRectT<int> crop = m_image.GetCropRect();
            return {crop.left, crop.top, crop.right + 1, crop.bottom + 1};
        }
        case 0x74C5: {
            // The tint of sepia pictures: that of the engine for format 3.0, else always the same.
            const Property* sepia = m_image.GetProperty(VmColorModeSepia);
            if (m_image.GetFormatVersion() != VmFormatVersion3200)
                return {-18, 13};
            return GetPropertyValues(sepia ? *sepia : m_record, tag);
        }
        case 0x74C6:
            return {m_image.m_colorSpace};
        case 0x78EE:
        case 0x78EF:
            return {AdjustmentPreset(tag, m_source.makerNote)};
        default:
            return GetPropertyValues(m_record, tag);
        }
    }

    int m_formatVersion;
    const SourceTags& m_source;
    const TagTable& m_stored;
    const VmPNX& m_image;
    const Property& m_record;
};

// What the engine develops with when a version asks for the camera's own settings.
const Property* FindShotRecord(const VmPNX& image)
{
    const int shotMode =
        image.IsColorModeAvailable(VmColorModeAsShot) ? int{VmColorModeAsShot} : image.GetDefaultColorMode();
    if (const Property* record = image.GetProperty(shotMode))
        return record;
    for (int mode = VmColorModeAsShot; mode <= VmColorModeSepia; ++mode)
        if (const Property* record = image.GetProperty(mode))
            return record;
    return nullptr;
}

const Property* FindStyleRecord(const TagTable& style, const VmPNX& image)
{
    const TagEntry* name = style.Find(styleName);
    if (!name)
        return nullptr;
    const std::string text(name->value.begin(), std::ranges::find(name->value, 0));
    return image.GetProperty(ColorModeFromName(text));
}

} // namespace

std::vector<uint8_t> PrivateBlock(uint32_t place, int formatVersion, const SourceTags& source,
                                  const VmPNX& image)
{
    const Property* shotRecord = FindShotRecord(image);
    if (!shotRecord)
        return {};

    std::vector<Directory> styles;
    for (const TagTable& style : source.styles) {
        const Property* record = FindStyleRecord(style, image);
        if (!record)
            continue;
        Directory& directory = styles.emplace_back(formatVersion, source, style, image, *record);
        directory.Add(styleRows);
        if (formatVersion >= VmFormatVersion3220)
            directory.Add(chromaNoiseRows);
    }

    Directory main(formatVersion, source, source.privateTable, image, *shotRecord);
    main.Add(mainRows);
    if (formatVersion >= VmFormatVersion3220)
        main.Add(chromaNoiseRows);
    if (formatVersion >= VmFormatVersion3230 || shotRecord->m_distortionCount > 0)
        main.Add(lensRows);
    main.Add(placeRows);
    // Black-and-white and sepia pictures of some cameras are known by this alone.
    if (const TagEntry* effect = source.privateTable.Find(0x74C4))
        main.entries.push_back(Copied(0x74C4, *effect));

    // The places of the styles follow from the size of the main directory, which holds them.
    std::vector<int32_t> stylePlaces(styles.size());
    main.entries.push_back(Numbers(0x74C0, TIFF_LONG, stylePlaces));
    uint32_t end = place + static_cast<uint32_t>(HeaderIfd(place, 0, main.entries).size());
    std::vector<uint8_t> styleBlocks;
    for (size_t i = 0; i < styles.size(); ++i) {
        stylePlaces[i] = static_cast<int32_t>(end);
        const std::vector<uint8_t> block = HeaderIfd(end, 0, styles[i].entries);
        styleBlocks.insert(styleBlocks.end(), block.begin(), block.end());
        end += static_cast<uint32_t>(block.size());
    }
    main.entries.back() = Numbers(0x74C0, TIFF_LONG, stylePlaces);
    std::vector<uint8_t> block = HeaderIfd(place, 0, main.entries);
    block.insert(block.end(), styleBlocks.begin(), styleBlocks.end());
    return block;
}

} // namespace PNXWriter
