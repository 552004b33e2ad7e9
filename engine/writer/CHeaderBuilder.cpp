#include "CHeaderBuilder.h"

#include "HeaderIfd.h"
#include "IVmImage.h"
#include "KeyStream.h"
#include "LittleEndian.h"
#include "PrivateBlock.h"
#include "VersionIfd.h"
#include "VmPNX.h"
#include "XpDateTime.h"
#include "XpOrientation.h"
#include "XpTiffTagTexts.h"

#include <algorithm>
#include <limits>
#include <map>
#include <string_view>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

// Readers find the key in the file.
constexpr uint32_t privateKey = 0x50E7A1C3;

// Where a section starts, and how far it moves: when the source has a GPS directory, for format versions 3.2
// and 3.3, and for 3.3 alone.
constexpr std::array<uint32_t, 4> headerPlaces[] = {
    {8, 0, 0, 0},
    {322, 12, 0, 0},
    {1352, 12, 32, 0},
    {49664, 12, 32, 0},
    {49664, 2060, 32, 0},
    {49696, 2060, 32, 0},
    {51746, 2060, 32, 0},
    {54432, 2060, 32, 0},
    {54624, 2060, 296, 0},
    {111968, 2060, 3728, 206},
    {122208, 2060, 3728, 121038},
    {133360, 2060, 3728, 121038},
    {174659, 2060, 3728, 121038},
    {576032, 2060, 3728, 121038},
};

// What owners and their programs write into the main directory. Of its other entries, those that describe the
// file itself are made anew, and the rest is left out.
constexpr uint16_t ownersTags[] = {
    269,   // name of the document
    270,   // description
    315,   // artist
    700,   // XMP
    18246, // stars
    18249, // the same in percent
    33432, // copyright
    33723, // IPTC
    34377, // IPTC as picture editors store it
    40091, // title
    40092, // comment
    40093, // author
    40094, // keywords
    40095, // subject
};

// In these Exif entries, programs that write in place note how much room they have, and how far they have
// moved the maker note. Neither holds for the new file.
constexpr uint16_t notesOfEditors[] = {0xEA1C, 0xEA1D};

constexpr size_t DirectorySize(size_t entries)
{
    return 2 + 12 * entries + 4;
}

// With its terminator.
IfdEntry Text(uint16_t tag, std::string_view text)
{
    std::vector<uint8_t> value(text.begin(), text.end());
    value.push_back(0);
    return {tag, TIFF_ASCII, static_cast<uint32_t>(value.size()), std::move(value)};
}

IfdEntry Zeros(uint16_t tag, TiffType type, uint32_t count)
{
    return {tag, type, count, std::vector<uint8_t>(count)};
}

IfdEntry Offset(uint16_t tag, uint32_t place)
{
    return Number(tag, TIFF_LONG, place);
}

// The entry that the source has under the preset's tag, or the preset. Some files store a short number as a
// long one.
IfdEntry CopiedOr(const TagTable& source, IfdEntry preset)
{
    const TagEntry* stored = source.Find(preset.tag);
    if (!stored)
        return preset;
    IfdEntry entry = Copied(preset.tag, *stored);
    if (preset.type == TIFF_SHORT && entry.type == TIFF_LONG && entry.count == 1 && stored->field <= 0xFFFF)
        entry.type = TIFF_SHORT;
    return entry;
}

// Some programs mirror a picture by this tag alone. The engine doesn't show that, but it stays.
IfdEntry Orientation(const IVmImage& image, const SourceTags& source)
{
    const TagEntry* stored = source.ifd0.Find(274);
    const bool isMirrored = stored && XpIsMirrored(static_cast<int>(stored->field & 0xFFFF));
    return Number(274, TIFF_SHORT, XpMakeOrientation(image.GetRotation(), isMirrored));
}

// The date of change becomes now, unless the picture has no date taken: then it is its only date, and stays.
IfdEntry DateTime(const SourceTags& source)
{
    constexpr xpint32 length = 19;
    const auto read = [](const TagTable& table, uint16_t tag) {
        const TagEntry* const stored = table.Find(tag);
        return stored ? XpString(std::string(stored->value.begin(), stored->value.end()).c_str()).Left(length)
                      : XpString();
    };
    const XpString date = read(source.ifd0, 306);
    const bool isOnlyDate = XpIsExifDate(date) && !XpIsExifDate(read(source.exif, 0x9003));
    return Text(306, (isOnlyDate ? date : XpDateTime::GetCurrentTime().Format()).GetView());
}

// Some cameras write their model without a terminator, some with several.
IfdEntry Model(const TagTable& source)
{
    const TagEntry* stored = source.Find(272);
    if (!stored)
        return Text(272, "         ");
    const std::string text(stored->value.begin(),
                           stored->value.begin() + std::min<size_t>(stored->count, stored->value.size()));
    return Text(272, text.substr(0, text.find_last_not_of('\0') + 1));
}

// The sensitivity in its newer place, which older cameras leave empty.
IfdEntry ExposureIndex(const TagTable& exif)
{
    const auto single = [&exif](uint16_t tag, uint16_t type) {
        const TagEntry* stored = exif.Find(tag);
        return stored && stored->type == type && stored->count == 1 ? stored : nullptr;
    };
    if (const TagEntry* index = single(0x8832, TIFF_LONG))
        return Number(0x8832, TIFF_LONG, index->field);
    const TagEntry* speed = single(0x8827, TIFF_SHORT);
    return Number(0x8832, TIFF_LONG, speed ? speed->field & 0xFFFF : 0);
}

IfdEntry LensModel(const TagTable& exif)
{
    constexpr size_t longest = 255;
    const TagEntry* stored = exif.Find(0xA434);
    if (!stored)
        return Zeros(0xA434, TIFF_ASCII, 40);
    const std::string text(stored->value.begin(), std::ranges::find(stored->value, 0));
    return Text(0xA434, std::string_view(text).substr(0, longest));
}

// Older formats become 3.1, which holds all that the engine knows of them, and newer ones 3.3, the last that
// it understands.
int WrittenFormat(int formatVersion)
{
    return std::clamp<int>(formatVersion, VmFormatVersion3210, VmFormatVersion3230);
}

} // namespace

bool CHeaderBuilder::ReadSource(TIFFTagParser::ITIFFSourceAccessor& source, const VmPNX& image)
{
    if (!m_source.Read(source))
        return false;
    const TIFFTagParser::TIFFIFD sensor = TIFFTagParser::TIFF(source).OpenIFD(m_source.ifd0.Find(330)->field);
    m_width = sensor.GetUnsigned(256);
    m_height = sensor.GetUnsigned(257);
    m_sourceRawOffset = static_cast<uint32_t>(sensor.GetUnsigned(273));
    // In old formats, the length follows from the size of the plane, whatever the file says.
    m_rawLength = image.GetRawLength();
    return m_width == image.GetWidth() && m_height == image.GetHeight() &&
           source.Holds(m_sourceRawOffset, m_rawLength);
}

uint32_t CHeaderBuilder::GetSourceVersions() const
{
    const TagEntry* place = m_source.developingInformation.Find(0x7241);
    return place ? place->field : 0;
}

void CHeaderBuilder::AddFromOriginal(TIFFTagParser::ITIFFSourceAccessor& original)
{
    m_source.AddFromOriginal(original, ownersTags);
}

bool CHeaderBuilder::Build(VmPNX& image, const std::string& software)
{
    m_formatVersion = WrittenFormat(image.GetFormatVersion());
    PlaceSections();
    // The versions lie behind the samples, and their places must fit into 32 bits.
    if (uint64_t{m_places[RawData]} + GetRawLength() > std::numeric_limits<int32_t>::max())
        return false;
    m_fits = true;
    m_header.assign(m_places[RawData], 0);
    std::ranges::copy(std::array{'I', 'I', '*', '\0', '\x08'}, m_header.begin());

    // This one is first, because long values of the next ones may go into the room that it leaves.
    PutThumbnailIfd(image);
    PutMainIfd(image, software);
    PutExifIfd(image);
    PutMakerNote(image);
    PutGpsIfd();
    PutIfd(InteroperabilityIfd,
           {
               CopiedOr(m_source.interoperability, Text(1, "R98")),
               CopiedOr(m_source.interoperability, Numbers(2, TIFF_UNDEFINED, {'0', '1', '0', '0'})),
           });
    PutDevelopingInformation();
    PutPrivateIfd(image);
    PutIfd(CurrentVersion, CurrentVersionEntries(*image.GetVersion(image.GetCurrentVersion())));
    PutRawIfd(image);
    return m_fits;
}

void CHeaderBuilder::PlaceSections()
{
    const bool isNew = m_formatVersion >= VmFormatVersion3220;
    const bool hasGps = !m_source.gps.entries.empty();
    for (size_t i = 0; i < m_places.size(); ++i) {
        const auto& [place, forGps, forNewFormats, for3230] = headerPlaces[i];
        m_places[i] = place + (hasGps ? forGps : 0) + (isNew ? forNewFormats : 0) +
                      (m_formatVersion == VmFormatVersion3230 ? for3230 : 0);
    }
}

std::span<uint8_t> CHeaderBuilder::Area(Section section)
{
    return std::span(m_header).subspan(m_places[section], m_places[section + 1] - m_places[section]);
}

void CHeaderBuilder::Put(Section section, std::span<const uint8_t> bytes)
{
    const std::span<uint8_t> area = Area(section);
    if (bytes.size() <= area.size())
        std::ranges::copy(bytes, area.begin());
    else
        m_fits = false;
}

void CHeaderBuilder::PutIfd(Section section, std::vector<IfdEntry> entries, uint32_t next)
{
    Put(section, HeaderIfd(m_places[section], next, std::move(entries)));
}

void CHeaderBuilder::PutOpenIfd(Section section, std::vector<IfdEntry> entries, uint32_t next)
{
    std::ranges::sort(entries, {}, &IfdEntry::tag);
    size_t room = Area(section).size() - std::min(Area(section).size(), DirectorySize(entries.size()));
    for (size_t i = 0; i < entries.size(); ++i) {
        IfdEntry& entry = entries[i];
        const size_t size = (entry.value.size() + 1) / 2 * 2;
        if (entry.value.size() <= 4)
            continue;
        if (size <= room) {
            room -= size;
            continue;
        }
        entry.value.resize(size);
        uint32_t place = 0;
        if (m_sparePlace + size <= m_places[Thumbnail]) {
            place = m_sparePlace;
            std::ranges::copy(entry.value, &m_header[place]);
            m_sparePlace += static_cast<uint32_t>(size);
        } else {
            place = static_cast<uint32_t>(m_appendix.size());
            m_appendix.insert(m_appendix.end(), entry.value.begin(), entry.value.end());
            m_appendixFields.push_back(m_places[section] + 2 + 12 * i + 8);
        }
        entry = Number(entry.tag, entry.type, place, entry.count);
    }
    PutIfd(section, std::move(entries), next);
}

bool CHeaderBuilder::PlaceAppendix(uint64_t place)
{
    if (m_appendix.empty())
        return true;
    if (place % 2 != 0) {
        m_appendix.insert(m_appendix.begin(), 0);
        ++place;
    }
    if (place + m_appendix.size() > std::numeric_limits<uint32_t>::max())
        return false;
    for (const size_t field : m_appendixFields) {
        const uint32_t start = U32(&m_header[field]);
        std::ranges::copy(Offset(0, start + static_cast<uint32_t>(place)).value, &m_header[field]);
    }
    return true;
}

void CHeaderBuilder::PutMainIfd(const IVmImage& image, const std::string& software)
{
    std::vector<IfdEntry> entries{
        Number(254, TIFF_LONG, 1),
        Number(259, TIFF_SHORT, 6),
        Text(271, "QUOR "),
        Model(m_source.ifd0),
        Orientation(image, m_source),
        CopiedOr(m_source.ifd0, Numbers(282, TIFF_RATIONAL, {350, 1})),
        CopiedOr(m_source.ifd0, Numbers(283, TIFF_RATIONAL, {350, 1})),
        Number(296, TIFF_SHORT, 2),
        Text(305, software),
        DateTime(m_source),
        Offset(330, m_places[RawIfd]),
        Offset(513, m_places[Preview]),
        Number(514, TIFF_LONG, static_cast<uint32_t>(GetPreviewArea().size())),
        Number(50740, TIFF_BYTE, m_places[DevelopingInformation], 4),
    };
    if (!m_source.gps.entries.empty())
        entries.push_back(Offset(34853, m_places[GpsIfd]));
    if (!m_source.ifd0.Find(270))
        entries.push_back(Text(270, "QUOR DSC"));
    for (const uint16_t tag : ownersTags)
        if (const TagEntry* entry = m_source.ifd0.Find(tag))
            entries.push_back(Copied(tag, *entry));
    // The directory that follows makes way for more entries than cameras write.
    m_places[ExifIfd] = std::max(
        m_places[ExifIfd], m_places[MainIfd] + static_cast<uint32_t>(DirectorySize(entries.size() + 1)));
    entries.push_back(Offset(34665, m_places[ExifIfd]));
    PutOpenIfd(MainIfd, std::move(entries), m_places[ThumbnailIfd]);
}

void CHeaderBuilder::PutExifIfd(const IVmImage& image)
{
    const auto area = image.GetCropRect();
    const bool isNew = m_formatVersion >= VmFormatVersion3220;
    const auto copied = [this](IfdEntry preset) { return CopiedOr(m_source.exif, std::move(preset)); };
    const auto number = [&](uint16_t tag, TiffType type, uint32_t preset) {
        return copied(Number(tag, type, preset));
    };
    const auto fraction = [&](uint16_t tag, TiffType type, int32_t numerator, int32_t denominator) {
        return copied(Numbers(tag, type, {numerator, denominator}));
    };
    std::vector<IfdEntry> entries{
        fraction(0x829A, TIFF_RATIONAL, 0, 0),
        fraction(0x829D, TIFF_RATIONAL, 0, 0),
        number(0x8822, TIFF_SHORT, 0),
        number(0x8827, TIFF_SHORT, 0),
    };
    if (isNew) {
        entries.push_back(number(0x8830, TIFF_SHORT, 2));
        entries.push_back(ExposureIndex(m_source.exif));
    }
    entries.insert(entries.end(), {
                                      copied(Numbers(0x9000, TIFF_UNDEFINED, {'0', '2', '2', '1'})),
                                      copied(Text(0x9003, "0000:00:00 00:00:00")),
                                      copied(Text(0x9004, "0000:00:00 00:00:00")),
                                      copied(Numbers(0x9101, TIFF_UNDEFINED, {1, 2, 3, 0})),
                                      fraction(0x9102, TIFF_RATIONAL, 8, 1),
                                      fraction(0x9203, TIFF_SRATIONAL, 0, 1),
                                      fraction(0x9204, TIFF_SRATIONAL, 0, 10),
                                      fraction(0x9205, TIFF_SRATIONAL, 0, 100),
                                      number(0x9207, TIFF_SHORT, 0),
                                      number(0x9208, TIFF_SHORT, 0),
                                      number(0x9209, TIFF_SHORT, 0),
                                      fraction(0x920A, TIFF_SRATIONAL, 0, 10),
                                      Number(0x927C, TIFF_UNDEFINED, m_places[MakerNote],
                                             m_places[InteroperabilityIfd] - m_places[MakerNote]),
                                      copied(Zeros(0x9286, TIFF_UNDEFINED, 64)),
                                      Numbers(0xA000, TIFF_UNDEFINED, {'0', '1', '0', '0'}),
                                      number(0xA001, TIFF_SHORT, 1),
                                      number(0xA002, TIFF_LONG, static_cast<uint32_t>(area.GetWidth())),
                                      number(0xA003, TIFF_LONG, static_cast<uint32_t>(area.GetHeight())),
                                      Offset(0xA005, m_places[InteroperabilityIfd]),
                                      number(0xA300, TIFF_UNDEFINED, 3),
                                      number(0xA301, TIFF_UNDEFINED, 1),
                                      number(0xA401, TIFF_SHORT, 0),
                                      number(0xA402, TIFF_SHORT, 0),
                                      number(0xA403, TIFF_SHORT, 0),
                                      fraction(0xA404, TIFF_RATIONAL, 0, 1),
                                      number(0xA405, TIFF_SHORT, 0),
                                      number(0xA406, TIFF_SHORT, 0),
                                      number(0xA408, TIFF_SHORT, 0),
                                      number(0xA409, TIFF_SHORT, 0),
                                      number(0xA40A, TIFF_SHORT, 0),
                                  });
    if (isNew) {
        entries.push_back(copied(Numbers(0xA432, TIFF_RATIONAL, {0, 1, 0, 1, 0, 1, 0, 1})));
        entries.push_back(LensModel(m_source.exif));
    }
    for (const auto& [tag, entry] : m_source.exif.entries)
        if (std::ranges::find(notesOfEditors, tag) == std::end(notesOfEditors) &&
            std::ranges::find(entries, tag, &IfdEntry::tag) == entries.end())
            entries.push_back(Copied(tag, entry));
    PutOpenIfd(ExifIfd, std::move(entries));
}

void CHeaderBuilder::PutMakerNote(const IVmImage& image)
{
    std::map<uint16_t, IfdEntry> entries;
    const auto add = [&entries](IfdEntry entry) { entries.insert_or_assign(entry.tag, std::move(entry)); };
    for (const uint16_t tag : {0x0010, 0x0018, 0x0020, 0x0114, 0x0116})
        add(Zeros(tag, TIFF_UNDEFINED, 0));
    // Lens and picture style get no 0, which would name a certain one. Nor do the stars: a 0 would hide those
    // that are kept beside a file without a place for them.
    for (const uint16_t tag :
         {0x0102, 0x0105, 0x0112, 0x0115, 0xB021, 0xB022, 0xB023, 0xB024, 0xB025, 0xB026})
        add(Number(tag, TIFF_LONG, 0));
    add(Numbers(0x0104, TIFF_SRATIONAL, {0, 1}));
    add(Number(0x2000, TIFF_UNDEFINED, 0));
    add(Zeros(0x2003, TIFF_ASCII, 256));
    add(Number(0xB001, TIFF_SHORT, 256));
    add(Text(0xB020, "-"));
    add(Zeros(0xB02A, TIFF_BYTE, 8));
    add(Numbers(0xB02B, TIFF_LONG, {image.GetCropRect().GetHeight(), image.GetCropRect().GetWidth()}));
    add(Numbers(0xB02C, TIFF_LONG, {1080, 1616}));

    for (const auto& [tag, entry] : m_source.makerNote.entries)
        add(Copied(tag, entry));
    entries.erase(0x1003);
    if (entries.contains(0xB028))
        add(Offset(0xB028, 0)); // a place in the source
    const uint32_t minor = m_formatVersion >> 4 & 0xF;
    add(Number(0xB000, TIFF_BYTE, minor << 8 | 3, 4));

    std::vector<IfdEntry> sorted;
    sorted.reserve(entries.size());
    for (auto& [tag, entry] : entries)
        sorted.push_back(std::move(entry));
    PutIfd(MakerNote, std::move(sorted));
}

void CHeaderBuilder::PutGpsIfd()
{
    std::vector<IfdEntry> entries;
    for (const auto& [tag, entry] : m_source.gps.entries)
        entries.push_back(Copied(tag, entry));
    if (!entries.empty())
        PutOpenIfd(GpsIfd, std::move(entries));
}

void CHeaderBuilder::PutThumbnailIfd(const IVmImage& image)
{
    const auto copied = [this](IfdEntry preset) { return CopiedOr(m_source.ifd1, std::move(preset)); };
    const std::vector<uint8_t> block =
        HeaderIfd(m_places[ThumbnailIfd], 0,
                  {
                      copied(Number(254, TIFF_LONG, 1)),
                      Number(259, TIFF_SHORT, 6),
                      copied(Text(271, "QUOR ")),
                      copied(Text(272, "         ")),
                      Orientation(image, m_source),
                      copied(Numbers(282, TIFF_RATIONAL, {72, 1})),
                      copied(Numbers(283, TIFF_RATIONAL, {72, 1})),
                      Number(296, TIFF_SHORT, 2),
                      DateTime(m_source),
                      Offset(513, m_places[Thumbnail]),
                      Number(514, TIFF_LONG, static_cast<uint32_t>(GetThumbnailArea().size())),
                  });
    Put(ThumbnailIfd, block);
    m_sparePlace = m_places[ThumbnailIfd] + static_cast<uint32_t>(block.size());
}

void CHeaderBuilder::PutDevelopingInformation()
{
    IfdEntry data = Number(0x7250, TIFF_SHORT, 0, 0);
    if (const TagEntry* stored = m_source.developingInformation.Find(0x7250)) {
        if (stored->value.size() > 4) {
            Put(DevelopingData, stored->value);
            data = Number(0x7250, TIFF_SHORT, m_places[DevelopingData], stored->count);
        } else {
            data = Copied(0x7250, *stored);
        }
    }
    PutIfd(DevelopingInformation,
           {
               Offset(0x7200, m_places[PrivateIfd]),
               Number(0x7201, TIFF_LONG, m_formatVersion >= VmFormatVersion3220 ? 65544 : 62112),
               Number(0x7202, TIFF_SHORT, 0),
               Number(0x7220, TIFF_SHORT, 1),
               Number(0x7221, TIFF_UNDEFINED, privateKey, 4),
               Offset(0x7240, m_places[CurrentVersion]),
               Offset(0x7241, m_places[RawData] + GetRawLength()),
               std::move(data),
               CopiedOr(m_source.developingInformation, Number(0x7251, TIFF_SHORT, 0)),
           });
}

void CHeaderBuilder::PutPrivateIfd(const VmPNX& image)
{
    std::vector<uint8_t> block = PrivateBlock(m_places[PrivateIfd], m_formatVersion, m_source, image);
    if (block.empty()) {
        m_fits = false;
        return;
    }
    // The key stream works on whole words. Only what is written here may be enciphered: the length that the
    // file gives reaches into the data behind.
    block.resize((block.size() + 3) / 4 * 4);
    KeyStreamState state;
    KeyStreamInit(state, privateKey);
    KeyStreamXor(state, block.data(), block.data() + block.size());
    Put(PrivateIfd, block);
}

void CHeaderBuilder::PutRawIfd(const VmPNX& image)
{
    const auto copied = [this](IfdEntry preset) { return CopiedOr(m_source.raw, std::move(preset)); };
    // A pattern, packing or byte order that the source leaves out is written as the engine has assumed it. So
    // is the packing of all formats before 3.0, where the engine ignores the entry for it.
    const auto& pattern = image.m_baseProperty->m_cfaPattern;
    const IfdEntry packing = Number(0x7000, TIFF_SHORT, static_cast<uint32_t>(image.GetPackingKind()));
    PutIfd(RawIfd, {
                       Number(254, TIFF_LONG, 0),
                       Number(256, TIFF_SHORT, static_cast<uint32_t>(m_width)),
                       Number(257, TIFF_SHORT, static_cast<uint32_t>(m_height)),
                       copied(Number(258, TIFF_SHORT, 12)),
                       copied(Number(259, TIFF_SHORT, 0)),
                       copied(Number(262, TIFF_SHORT, 0)),
                       copied(Number(277, TIFF_SHORT, 1)),
                       copied(Number(284, TIFF_SHORT, 1)),
                       copied(Numbers(282, TIFF_RATIONAL, {350, 1})),
                       copied(Numbers(283, TIFF_RATIONAL, {350, 1})),
                       Number(296, TIFF_SHORT, 2),
                       copied(Numbers(33421, TIFF_SHORT, {2, 2})),
                       copied(Numbers(33422, TIFF_BYTE, {pattern.begin(), pattern.end()})),
                       image.GetFormatVersion() < 0x3000 ? packing : copied(packing),
                       copied(Number(0x7001, TIFF_SHORT, image.GetByteOrder() == 0x4949 ? 1 : 0)),
                       copied(Numbers(0x7010, TIFF_SHORT, {8000, 10400, 12900, 14100})),
                       copied(Numbers(0x7011, TIFF_SHORT, {4000, 7200, 10050, 12075})),
                       copied(Number(0x7020, TIFF_SSHORT, 3)),
                       Offset(273, m_places[RawData]),
                       copied(Number(278, TIFF_SHORT, static_cast<uint32_t>(m_height))),
                       Number(279, TIFF_LONG, m_rawLength),
                   });
}

} // namespace PNXWriter
