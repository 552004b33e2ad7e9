#include "SourceTags.h"

#include "LittleEndian.h"
#include "TIFFSourceAccessorDecrypted.h"
#include "XpTiffType.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace PNXWriter {

namespace {

using quor_velmic::U16;
using quor_velmic::U32;
using TIFFTagParser::ITIFFSourceAccessor;

// The most bytes that the long values of one table may take; what goes beyond is left out. No camera writes
// so much.
constexpr uint64_t largestValues = 16 << 20;
constexpr uint32_t mostStyles = 15;

constexpr uint16_t pixelWidth = 0xA002;
constexpr uint16_t pixelHeight = 0xA003;
constexpr uint16_t styleName = 0x7770;
constexpr uint16_t stylePlaces = 0x74C0;

// The table that a tag of another one points to.
bool ReadFrom(ITIFFSourceAccessor& file, const TagTable& parent, uint16_t tag, TagTable& table)
{
    const TagEntry* place = parent.Find(tag);
    return place && table.Read(file, place->field);
}

// Whether a camera leaves out the style "Sunset", by its model and the number of styles in its file.
bool LacksSunsetStyle(uint32_t model, uint32_t styles)
{
    return (model == 258 && styles == 13) || (model >= 259 && model <= 261 && styles == 7);
}

TagTable SunsetStyle(TagTable style)
{
    constexpr std::string_view name = "Sunset";
    if (const auto entry = style.entries.find(styleName); entry != style.entries.end()) {
        entry->second.count = std::max(entry->second.count, static_cast<uint32_t>(name.size() + 1));
        entry->second.value.assign(entry->second.count, 0);
        std::ranges::copy(name, entry->second.value.begin());
    }
    return style;
}

} // namespace

const TagEntry* TagTable::Find(uint16_t tag) const
{
    const auto entry = entries.find(tag);
    return entry == entries.end() ? nullptr : &entry->second;
}

bool TagTable::Read(ITIFFSourceAccessor& file, uint32_t offset)
{
    std::array<uint8_t, 2> count;
    if (!file.Read(count.data(), offset, count.size()))
        return false;
    std::vector<uint8_t> stored(12 * size_t{U16(count.data())} + 4);
    if (!file.Read(stored.data(), uint64_t{offset} + count.size(), stored.size()))
        return false;

    uint64_t room = largestValues;
    next = U32(&stored[stored.size() - 4]);
    for (size_t at = 0; at + 4 < stored.size(); at += 12) {
        const uint8_t* field = &stored[at + 8];
        TagEntry entry{U16(&stored[at + 2]), U32(&stored[at + 4]), U32(field), {field, field + 4}};
        const uint64_t size = uint64_t{std::max(XpGetTiffTypeSize(entry.type), 1U)} * entry.count;
        if (size > entry.value.size()) {
            if (!file.Holds(entry.field, size))
                return false;
            if (size <= room) {
                room -= size;
                entry.value.resize(size);
                if (!file.Read(entry.value.data(), entry.field, size))
                    return false;
            } else {
                entry = {entry.type, 0, 0, std::vector<uint8_t>(4)};
            }
        }
        entries.emplace(U16(&stored[at]), std::move(entry));
    }
    return true;
}

bool SourceTags::Read(ITIFFSourceAccessor& file)
{
    if (!ReadTables(file))
        return false;
    // Converted first-generation files name this size for every picture.
    const TagEntry* const width = exif.Find(pixelWidth);
    const TagEntry* const height = exif.Find(pixelHeight);
    if (width && width->field == 640 && height && height->field == 480) {
        exif.entries.erase(pixelWidth);
        exif.entries.erase(pixelHeight);
    }
    return true;
}

bool SourceTags::ReadTables(ITIFFSourceAccessor& file)
{
    return ifd0.Read(file, TIFFTagParser::TIFF(file).FindFirstIFD()) && ReadFrom(file, ifd0, 34665, exif) &&
           (!ifd0.Find(34853) || ReadFrom(file, ifd0, 34853, gps)) &&
           ReadFrom(file, exif, 37500, makerNote) && ReadFrom(file, exif, 40965, interoperability) &&
           (ifd0.next == 0 || ifd1.Read(file, ifd0.next)) &&
           ReadFrom(file, ifd0, 50740, developingInformation) && ReadFrom(file, ifd0, 330, raw) &&
           raw.Find(273) && raw.Find(279) && ReadFrom(file, developingInformation, 0x7240, currentVersion) &&
           ReadPrivate(file);
}

void SourceTags::AddFromOriginal(ITIFFSourceAccessor& original, std::span<const uint16_t> mainTags)
{
    TagTable main;
    TagTable details;
    if (!main.Read(original, TIFFTagParser::TIFF(original).FindFirstIFD()))
        return;
    for (const uint16_t tag : mainTags)
        if (const TagEntry* entry = main.Find(tag))
            ifd0.entries.insert_or_assign(tag, *entry);
    if (ReadFrom(original, main, 34665, details))
        exif.entries.merge(details.entries);
    if (!ReadFrom(original, main, 34853, gps))
        gps = {};
}

bool SourceTags::ReadPrivate(ITIFFSourceAccessor& file)
{
    const TIFFTagParser::TIFFIFD information = TIFFTagParser::TIFF(file).OpenIFD(ifd0.Find(50740)->field);
    const auto plain = quor_velmic::TIFFSourceAccessorDecrypted::Open(file, information);
    if (!plain || !privateTable.Read(*plain, plain->GetBlockStart()))
        return false;
    const TagEntry* places = privateTable.Find(stylePlaces);
    if (!places)
        return true;
    if (places->count > mostStyles || places->value.size() < 4 * size_t{places->count})
        return false;
    for (uint32_t i = 0; i < places->count; ++i)
        if (!styles.emplace_back().Read(*plain, U32(&places->value[4 * size_t{i}])))
            return false;
    const TagEntry* model = makerNote.Find(0xB001);
    if (model && LacksSunsetStyle(model->field & 0xFFFF, places->count))
        styles.push_back(SunsetStyle(styles.front()));
    return true;
}

} // namespace PNXWriter
