#include "XpExport.h"

#include "XpAbstractFile.h"
#include "XpMakerNote.h"
#include "XpOrientation.h"
#include "XpTiffTagTexts.h"
#include "XpTiffTags.h"
#include "XpXmp.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>

namespace {

constexpr uint16_t tagCaptions = 33723;
constexpr uint16_t tagDateTimeDigitized = 36868;

// Where other programs keep the same data: the tag in TIFF files, and the segment in JPEG files.
struct ForeignPlace
{
    uint16_t tag;
    int marker;
    std::string_view header; // of the segment
    bool goesOn;             // whether data that are too long for one segment go on in others
};

constexpr ForeignPlace resourcesPlace{34377, XpJpeg::app0 + 13, {"Photoshop 3.0\0", 14}, true};
constexpr ForeignPlace foreignPlaces[] = {
    {tagXmp, XpJpeg::app0 + 1, {XpJpeg::xmpName.data(), XpJpeg::xmpName.size() + 1}, false}, // with its zero
    resourcesPlace,
};

bool IsAt(const XpForeignSegment& segment, const ForeignPlace& place)
{
    return segment.marker == place.marker && segment.bytes.size() > place.header.size() &&
           std::ranges::equal(place.header, std::span(segment.bytes).first(place.header.size()),
                              [](char a, unsigned char b) { return static_cast<unsigned char>(a) == b; });
}

std::unique_ptr<XpTiffTagData> MakeBytesTag(uint16_t tag, const std::vector<unsigned char>& bytes)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagByte, uint32_t(bytes.size()));
    std::ranges::copy(bytes, data->GetRawData());
    return data;
}

constexpr unsigned char captionMark = 0x1C; // the byte before each caption

// Returns the captions of the tag, or nothing when it has none. Some programs have written them as numbers of
// the other byte order.
std::vector<unsigned char> ReadCaptions(const XpTiffTagData& data)
{
    constexpr ptrdiff_t numberSize = 4;
    std::vector<unsigned char> bytes(data.GetRawData(), data.GetRawData() + data.GetRawDataSize());
    if (bytes.size() % numberSize == 0 && !bytes.empty() && bytes[0] != captionMark)
        for (auto number = bytes.begin(); number != bytes.end(); number += numberSize)
            std::reverse(number, number + numberSize);
    return !bytes.empty() && bytes[0] == captionMark ? bytes : std::vector<unsigned char>();
}

// Moves captions and keywords (IPTC) from their tag, where TIFF files have them, to the resources of editors,
// where JPEG files have them.
void MoveCaptions(XpTiffTagIFD& ifd0, XpForeignSegments* segments)
{
    constexpr std::string_view resource("8BIM\4\4\0\0", 8);
    const XpTiffTagData* const data = ifd0.FindTag(tagCaptions);
    const std::vector<unsigned char> captions = data ? ReadCaptions(*data) : std::vector<unsigned char>();
    if (captions.empty())
        return;
    auto segment = std::ranges::find_if(*segments, [](const auto& s) { return IsAt(s, resourcesPlace); });
    const std::string_view header = resourcesPlace.header;
    auto bytes = segment != segments->end() ? segment->bytes
                                            : std::vector<unsigned char>(header.begin(), header.end());
    if (std::search(bytes.begin(), bytes.end(), resource.begin(), resource.end()) != bytes.end())
        return;
    bytes.insert(bytes.end(), resource.begin(), resource.end());
    for (const int shift : {24, 16, 8, 0})
        bytes.push_back(static_cast<unsigned char>(captions.size() >> shift));
    bytes.insert(bytes.end(), captions.begin(), captions.end());
    bytes.resize(bytes.size() + captions.size() % 2);
    if (int64_t(bytes.size()) > XpJpeg::largestSegment)
        return;
    if (segment == segments->end())
        segment = segments->insert(segment, {resourcesPlace.marker, {}});
    segment->bytes = std::move(bytes);
    ifd0.RemoveTag(tagCaptions);
}

// Removes unwanted resources of editors, from `place` on. Returns where the last readable one ends.
size_t KeepResources(std::vector<unsigned char>& bytes, size_t place,
                     bool (*isWanted)(int id, std::span<unsigned char> content))
{
    constexpr std::string_view mark = "8BIM";
    constexpr size_t shortest = 12;
    size_t kept = place; // where the last wanted one ends
    while (place + shortest <= bytes.size() &&
           std::equal(mark.begin(), mark.end(), bytes.begin() + ptrdiff_t(place))) {
        const int id = bytes[place + 4] << 8 | bytes[place + 5];
        const size_t sizeAt = place + 6 + (bytes[place + 6] / 2 + 1) * 2; // behind a name
        const int64_t size =
            sizeAt + 4 <= bytes.size() ? XpReadTiffNumber<uint32_t>(&bytes[sizeAt], true) : INT64_MAX / 2;
        const int64_t end = int64_t(sizeAt) + 4 + size + size % 2;
        if (end > int64_t(bytes.size()))
            break; // it goes on in the next segment
        if (isWanted(id, std::span(bytes).subspan(sizeAt + 4, size_t(size)))) {
            std::memmove(&bytes[kept], &bytes[place], size_t(end) - place);
            kept += size_t(end) - place;
        }
        place = size_t(end);
    }
    bytes.erase(bytes.begin() + ptrdiff_t(kept), bytes.begin() + ptrdiff_t(place));
    return kept;
}

// Removes the small copies of the picture, which show it as it was.
void RemoveThumbnails(std::vector<unsigned char>& bytes, size_t place)
{
    (void)KeepResources(bytes, place, [](int id, auto) { return id != 1033 && id != 1036; });
}

// Removes the preview that some programs put among captions and keywords. Zeros fill up the space.
void ForgetPreview(std::span<unsigned char> captions)
{
    constexpr int firstOfPreview = 200;
    size_t kept = 0;
    for (size_t place = 0; place + 5 <= captions.size() && captions[place] == captionMark;) {
        const unsigned char* const entry = &captions[place];
        size_t header = 5;
        size_t length = size_t(entry[3] << 8 | entry[4]);
        if (length == 0x8004 && place + 9 <= captions.size()) { // the length of a long one follows
            header = 9;
            length = XpReadTiffNumber<uint32_t>(entry + 5, true);
        }
        if (header + length > captions.size() - place)
            break;
        if (entry[1] <= 2 && entry[2] < firstOfPreview) {
            std::copy_n(entry, header + length, &captions[kept]);
            kept += header + length;
        }
        place += header + length;
    }
    std::ranges::fill(captions.subspan(kept), static_cast<unsigned char>(0));
}

// Returns a tag's bytes without the pictures in them; nothing for tags whose content isn't known here.
std::vector<unsigned char> ForgetPictures(const XpTiffTagData& data)
{
    std::vector<unsigned char> bytes(data.GetRawData(), data.GetRawData() + data.GetRawDataSize());
    switch (data.GetTag()) {
    case tagXmp:
        XpForgetXmpPictures(&bytes);
        return bytes;
    case tagCaptions:
        bytes = ReadCaptions(data);
        ForgetPreview(bytes);
        return bytes;
    case resourcesPlace.tag:
        bytes.resize(KeepResources(bytes, 0, [](int id, std::span<unsigned char> content) {
            constexpr int captions = 1028, hasCopyright = 1034, address = 1035;
            if (id == captions)
                ForgetPreview(content);
            return id == captions || id == hasCopyright || id == address;
        }));
        return bytes;
    default:
        return {};
    }
}

bool IsText(const XpTiffTagData& data)
{
    constexpr uint16_t texts[] = {37510, 40091, 40092, 40093, 40094, 40095}; // texts, though of another type
    constexpr uint16_t others[] = {tagXmp, tagCaptions, resourcesPlace.tag, tagMakerNote};
    const auto isIn = [&](const auto& tags) {
        return std::ranges::find(tags, data.GetTag()) != std::end(tags);
    };
    const bool isTyped = data.GetType() == XpTiffTagAscii || data.GetType() == XpTiffTagUtf8;
    return isIn(texts) || (isTyped && !isIn(others));
}

void ForgetPictures(XpTiffTagIFD& ifd)
{
    constexpr int64_t shortest = 1000; // bytes; what is shorter can't be a picture
    for (int32_t i = ifd.GetTagCount() - 1; i >= 0; --i) {
        const XpTiffTagData& data = *ifd.GetTagAt(i);
        if (data.GetType() == XpTiffTagIFDs) {
            const auto& pointer = static_cast<const XpTiffTagDataIFD&>(data);
            for (int32_t k = 0; k < pointer.GetIFDCount(); ++k)
                ForgetPictures(*pointer.GetIFD(k));
        } else if (data.GetRawDataSize() >= shortest && !IsText(data)) {
            if (const std::vector<unsigned char> rest = ForgetPictures(data); rest.empty())
                ifd.RemoveTagAt(i);
            else
                ifd.AddTag(MakeBytesTag(data.GetTag(), rest));
        }
    }
}

// Joins the parts of XMP that was too long for its segment. Each part stands in a segment of its own, behind
// an id that the first segment names, and the part's position in the joined text.
std::vector<unsigned char> ReadMoreXmp(const XpForeignSegments& segments, std::span<const unsigned char> xmp)
{
    constexpr std::string_view name("http://ns.adobe.com/xmp/extension/\0", 35);
    constexpr size_t idLength = 32;
    constexpr size_t header = name.size() + idLength + 8;
    std::map<uint32_t, std::span<const unsigned char>> parts;
    for (const XpForeignSegment& segment : segments) {
        const std::span bytes(segment.bytes);
        if (bytes.size() <= header || !std::equal(name.begin(), name.end(), bytes.begin()))
            continue;
        const auto id = bytes.subspan(name.size(), idLength);
        if (std::search(xmp.begin(), xmp.end(), id.begin(), id.end()) != xmp.end())
            parts[XpReadTiffNumber<uint32_t>(&bytes[header - 4], true)] = bytes.subspan(header);
    }
    std::vector<unsigned char> more;
    for (const auto& [place, bytes] : parts)
        if (place == more.size())
            more.insert(more.end(), bytes.begin(), bytes.end());
    return more;
}

// Keeps the source's text in a tag, or sets `otherwise` when there is no such tag. A tag of another type
// becomes an empty text.
void KeepText(XpTiffTagIFD& ifd, uint16_t tag, const char* otherwise)
{
    if (const XpTiffTagData* const data = ifd.FindTag(tag); data && data->GetType() == XpTiffTagUtf8)
        return;
    ifd.SetAscii(tag, ifd.HasTag(tag) ? ifd.GetAscii(tag) : XpString(otherwise));
}

// Removes pointers to directories that could not be read, and tags without values: other programs refuse
// files with some of them.
void RemoveEmptyTags(XpTiffTagIFD& ifd)
{
    for (int32_t i = ifd.GetTagCount() - 1; i >= 0; --i) {
        const XpTiffTagData& data = *ifd.GetTagAt(i);
        const auto* const pointer =
            data.GetType() == XpTiffTagIFDs ? static_cast<const XpTiffTagDataIFD*>(&data) : nullptr;
        for (int32_t k = 0; pointer && k < pointer->GetIFDCount(); ++k)
            RemoveEmptyTags(*pointer->GetIFD(k));
        if (pointer ? pointer->GetIFDCount() == 0 : data.GetCount() == 0)
            ifd.RemoveTagAt(i);
    }
}

void SetColors(XpTiffTagIFD& ifd0, XpTiffTagIFD& exif, bool isSrgb)
{
    exif.SetShort(40961, isSrgb ? 1 : 65535);
    if (isSrgb) {
        // The source's white, primaries and gamma, which may be those of other colours.
        RemoveTags(ifd0, {318, 319});
        RemoveTags(exif, {42240});
        return;
    }
    SetRationals(ifd0, 318, {{313, 1000}, {329, 1000}});
    SetRationals(ifd0, 319, {{64, 100}, {33, 100}, {21, 100}, {71, 100}, {15, 100}, {6, 100}});
    exif.SetRational(42240, 22, 10);
}

} // namespace

XpResult XpExportProgress::Report(xpint32 row)
{
    const int percent = int(int64_t{row} * 100 / m_rows);
    if (!m_callback || std::abs(percent - m_percent) <= 4)
        return XpOK;
    m_percent = percent;
    return m_callback->OnProgress(percent) ? XpErrCancelled : XpOK;
}

void RemoveTags(XpTiffTagIFD& ifd, std::initializer_list<uint16_t> tags)
{
    for (const uint16_t tag : tags)
        ifd.RemoveTag(tag);
}

void RemovePixelTags(XpTiffTagIFD& ifd)
{
    RemoveTags(ifd, {254, 255, 256, 257, 258, 259, 262, 266, 273, 277, 278, 279, 280, 281, 284, 290,
                     291, 301, 317, 322, 323, 324, 325, 332, 333, 334, 336, 338, 339, 340, 341, 532});
}

void SetRationals(XpTiffTagIFD& ifd, uint16_t tag, std::initializer_list<XpTiffRational> values)
{
    auto data = std::make_unique<XpTiffTagData>(tag, XpTiffTagRational, uint32_t(values.size()));
    std::ranges::copy(values, reinterpret_cast<XpTiffRational*>(data->GetRawData()));
    ifd.AddTag(std::move(data));
}

XpTiffTagIFD& RequireIFD(XpTiffTagIFD& parent, uint16_t tag)
{
    const XpTiffTagData* data = parent.FindTag(tag);
    if (!data || data->GetType() != XpTiffTagIFDs)
        parent.AddTag(std::make_unique<XpTiffTagDataIFD>(tag));
    auto& pointer = static_cast<XpTiffTagDataIFD&>(*parent.FindTag(tag));
    XpTiffTagIFD* ifd = pointer.GetIFD(0);
    return ifd ? *ifd : *pointer.AddIFD(std::make_unique<XpTiffTagIFD>());
}

void UpdateExportTags(XpTiffTagManager& tags, const XpExportedPicture& picture)
{
    const XpString now = XpTiffTagManager::GetNowAsExifDate();
    const XpTiffTagIFD* const details = tags.GetExifIFD();
    // A picture that replaces its source keeps the date of change if it has no date taken: then that is its
    // only date.
    const bool isStamped =
        !picture.isIntoSource || (details && XpIsExifDate(details->GetAscii(tagDateTimeOriginal)));
    if (isStamped)
        UpdateMakerNoteDate(&tags, now);
    if (!tags.GetIFD(0)) {
        tags.Clear();
        tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    }
    XpTiffTagIFD& ifd0 = *tags.GetIFD(0);
    // The source's raw data, previews, private data and colour profile.
    RemoveTags(ifd0, {330, 513, 514, 34675, 50740});
    // Its layers, which show the picture as it was, and its credentials, which vouch for the old pixels.
    RemoveTags(ifd0, {37724, 52545});
    RemovePixelTags(ifd0);
    RemoveEmptyTags(ifd0);
    if (picture.quarterTurns >= 0 && picture.quarterTurns < 4)
        ifd0.SetShort(274, XpMakeOrientation(picture.quarterTurns));
    ifd0.SetAscii(305, picture.software);
    if (isStamped)
        ifd0.SetAscii(306, now);

    XpTiffTagIFD& exif = RequireIFD(ifd0, tagExif);
    RemoveTags(exif, {41728, 41729});
    if (!picture.isIntoSource) {
        KeepText(ifd0, 270, "                               ");
        KeepText(ifd0, 271, "QUOR");
        KeepText(ifd0, 272, picture.software);
        ifd0.SetRational(282, 350, 1);
        ifd0.SetRational(283, 350, 1);
        ifd0.SetShort(296, 2);
        for (const uint16_t date : {tagDateTimeOriginal, tagDateTimeDigitized})
            if (!exif.HasTag(date))
                exif.SetAscii(date, now);
    }
    exif.SetUndefined(40960, "0100", 4);
    SetColors(ifd0, exif, picture.isSrgb);

    if (XpTiffTagIFD* makerNote = tags.GetMakerNoteIFD()) {
        RemoveTags(*makerNote, {0x0002, 0x0080, 0x0088, 0x0089, 0x2001, 0xB028});
        const XpTiffTagData* record = makerNote->FindTag(0x3000);
        if (record && !MakerTag3000MatchesSize(picture.size, *record))
            makerNote->RemoveTag(0x3000);
    }
}

void MoveToTags(const XpForeignSegments& segments, XpTiffTagIFD& ifd0)
{
    for (const ForeignPlace& place : foreignPlaces) {
        std::vector<unsigned char> bytes;
        for (const XpForeignSegment& segment : segments)
            if (IsAt(segment, place) && (bytes.empty() || place.goesOn))
                bytes.insert(bytes.end(), segment.bytes.begin() + ptrdiff_t(place.header.size()),
                             segment.bytes.end());
        if (bytes.empty() || ifd0.HasTag(place.tag))
            continue;
        if (place.tag == tagXmp)
            XpJoinXmp(&bytes, ReadMoreXmp(segments, bytes));
        ifd0.AddTag(MakeBytesTag(place.tag, bytes));
    }
}

void MoveToSegments(XpTiffTagIFD& ifd0, XpForeignSegments* segments)
{
    for (const ForeignPlace& place : foreignPlaces) {
        const XpTiffTagData* const data = ifd0.FindTag(place.tag);
        const auto isHere = [&](const XpForeignSegment& segment) { return IsAt(segment, place); };
        if (!data || std::ranges::any_of(*segments, isHere))
            continue;
        std::vector<unsigned char> bytes(data->GetRawData(), data->GetRawData() + data->GetRawDataSize());
        const size_t room = size_t(XpJpeg::largestSegment) - place.header.size();
        if (place.tag == tagXmp)
            XpShortenXmp(&bytes, room);
        if (bytes.size() > room)
            continue;
        bytes.insert(bytes.begin(), place.header.begin(), place.header.end());
        segments->push_back({place.marker, std::move(bytes)});
        ifd0.RemoveTag(place.tag);
    }
    MoveCaptions(ifd0, segments);
}

void ForgetPictures(XpSharedPtr<XpTiffTagManager>* tags, XpForeignSegments* segments)
{
    auto known = *tags ? std::make_shared<XpTiffTagManager>(**tags) : std::make_shared<XpTiffTagManager>();
    if (!known->GetIFD(0)) {
        known->Clear();
        known->GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    }
    for (const ForeignPlace& place : foreignPlaces)
        if (std::ranges::any_of(*segments, [&](const auto& segment) { return IsAt(segment, place); }))
            known->GetIFD(0)->RemoveTag(place.tag);
    MoveToTags(*segments, *known->GetIFD(0));
    std::erase_if(*segments, [](const auto& segment) { return segment.marker != XpJpeg::comment; });
    for (int32_t i = 0; i < known->GetIFDCount(); ++i)
        ForgetPictures(*known->GetIFD(i));
    *tags = std::move(known);
}

void UpdateForeignData(XpTiffTagIFD& ifd0, std::span<XpForeignSegment> segments)
{
    const uint16_t orientation = ReadOrientation(ifd0);
    if (XpTiffTagData* const xmp = ifd0.FindTag(tagXmp))
        XpSetXmpOrientation({xmp->GetRawData(), size_t(xmp->GetRawDataSize())}, orientation);
    if (const XpTiffTagData* const data = ifd0.FindTag(resourcesPlace.tag)) {
        std::vector<unsigned char> resources(data->GetRawData(), data->GetRawData() + data->GetRawDataSize());
        RemoveThumbnails(resources, 0);
        if (resources.empty())
            ifd0.RemoveTag(resourcesPlace.tag);
        else if (int64_t(resources.size()) != data->GetRawDataSize())
            ifd0.AddTag(MakeBytesTag(resourcesPlace.tag, resources));
    }
    for (XpForeignSegment& segment : segments) {
        XpSetXmpOrientation(segment.bytes, orientation);
        if (IsAt(segment, resourcesPlace))
            RemoveThumbnails(segment.bytes, resourcesPlace.header.size());
    }
}

XpResult ReadProfile(XpAbstractFile* file, std::vector<unsigned char>* bytes)
{
    const int64_t size = file ? file->GetSize() : 0;
    // JPEG files hold a profile in at most 255 pieces of this size.
    if (size < 0 || size > int64_t{255} * 65519)
        return XpErrImageBadParameter;
    bytes->resize(size_t(size));
    if (size == 0)
        return XpOK;
    if (const XpResult result = file->Seek(0))
        return result;
    return file->ReadExact(bytes->data(), size);
}
