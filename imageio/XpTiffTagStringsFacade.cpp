#include "XpTiffTagStringsFacade.h"

#include "XpFormatText.h"
#include "XpImageIo.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpPathText.h"

#include <algorithm>
#include <cmath>

namespace {

template <class T>
XpString ShowInteger(T value)
{
    XpString text;
    text.Format("%lld", static_cast<long long>(value));
    return text;
}

const XpTiffTagData* FindTag(const XpTiffTagIFD* ifd, uint16_t tag, XpTiffTagType type)
{
    const XpTiffTagData* data = ifd ? ifd->FindTag(tag) : nullptr;
    const bool isType =
        data && (data->GetType() == type || (XpIsTiffInteger(data->GetType()) && XpIsTiffInteger(type)));
    return isType && data->GetCount() > 0 ? data : nullptr;
}

// A tree without anything, for files that have none.
XpSharedPtr<XpTiffTagManager> OrEmpty(const XpSharedPtr<XpTiffTagManager>& tags)
{
    return tags ? tags : std::make_shared<XpTiffTagManager>();
}

} // namespace

XpTiffTagStringsFacade::XpTiffTagStringsFacade(const XpString& path,
                                               const XpSharedPtr<XpTiffTagManager>& tags,
                                               const XpStringsManagerList& strings,
                                               const XpStringsManager& lensTable)
    : m_path(path), m_kind(XpGetPictureKind(path)), m_tags(OrEmpty(tags)), m_strings(strings),
      m_texts(*m_tags, strings, lensTable)
{
}

XpString XpTiffTagStringsFacade::GetFileTypeText() const
{
    if (m_kind == XpPictureKind::Jpeg)
        return m_strings.GetString("Strings/FileFilter/Jpeg/Type");
    if (m_kind == XpPictureKind::Tiff)
        return m_strings.GetString("Strings/FileFilter/Tiff/Type");
    const XpString extension = XpGetExtension(m_path);
    if (extension.CompareNoCase(".KTF") == 0)
        return m_strings.GetString("Strings/FileFilter/Ktf/Type");
    if (extension.CompareNoCase(".KT2") == 0)
        return m_strings.GetString("Strings/FileFilter/Kt2/Type");
    if (extension.CompareNoCase(".PNX") != 0)
        return {};
    if (m_tags->IsFirstGeneration())
        return m_strings.GetString("Strings/FileFilter/Pnx/Type");
    const uint16_t packing = m_tags->GetRawSampleKind();
    const char* key = packing == 0   ? "Strings/FileFilter/PnxX_Normal/Type"
                      : packing == 3 ? "Strings/FileFilter/PnxX/Type"
                                     : "Strings/FileFilter/PnxX_Comp/Type";
    const XpTiffTagIFD* makerNote = m_tags->GetMakerNoteIFD();
    const int generation = makerNote ? makerNote->GetByte(0xB000, false, 0) : 0;
    if (generation == 0)
        return {};
    return XpFormatText(m_strings.GetString(key), generation - 1, int{makerNote->GetByte(0xB000, false, 1)});
}

void XpTiffTagStringsFacade::GetImageSize(XpString* width, XpString* height) const
{
    const XpTiffTagIFD* ifd0 = m_tags->GetIFD(0);
    if (m_kind == XpPictureKind::Jpeg) {
        XpSize size;
        const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(m_path); // a folder has none
        if (codec && codec->GetDimension(m_path, &size) == XpOK) {
            *width = ShowInteger(size.w);
            *height = ShowInteger(size.h);
        }
        return;
    }
    if (m_kind == XpPictureKind::Tiff && ifd0) {
        uint32_t w = 0, h = 0;
        static_cast<void>(ReadIntegerTag(*ifd0, 256, &w));
        static_cast<void>(ReadIntegerTag(*ifd0, 257, &h));
        *width = ShowInteger(w);
        *height = ShowInteger(h);
        return;
    }
    std::vector<uint32_t> values;
    const XpTiffTagIFD* makerNote = m_tags->GetMakerNoteIFD();
    if (makerNote && ReadIntegerArrayTag(*makerNote, 0xB02B, &values) == XpOK && values.size() == 2) {
        *height = ShowInteger(values[0]);
        *width = ShowInteger(values[1]);
        return;
    }
    const XpSize size = GetPictureSizeOfModel(m_texts.TiffToString(272));
    if (size.w) {
        *width = ShowInteger(size.w);
        *height = ShowInteger(size.h);
    }
}

XpString XpTiffTagStringsFacade::GetISOText() const
{
    const XpTiffTagIFD* exif = m_tags->GetExifIFD();
    if (!FindTag(exif, 34855, XpTiffTagShort))
        return {};
    if (const uint32_t speed = exif->GetLong(34855); speed != 65535)
        return ShowInteger(speed);
    // Higher sensitivities, which don't fit into that tag, stand in one of three others.
    static constexpr uint16_t byType[] = {0, 34865, 34866, 34867, 34865, 34865, 34865, 34865};
    const uint16_t type = exif->GetShort(34864);
    std::vector<uint16_t> tags{34867, 34866, 34865};
    if (type > 0 && type < std::size(byType))
        tags = {byType[type]};
    for (const uint16_t tag : tags) {
        if (FindTag(exif, tag, XpTiffTagLong))
            return ShowInteger(exif->GetLong(tag));
    }
    return {};
}

XpString XpTiffTagStringsFacade::GetColorModeText() const
{
    constexpr int other = 6;
    // By maker tag 0xB029.
    static constexpr int modes[] = {2,     4,     8,     9, 13, 14, 16, 5,  other,
                                    other, other, other, 7, 10, 11, 12, 15, 17};
    static constexpr std::pair<const char*, int> styles[] = {
        {"Standard", 2}, {"Real", 3}, {"Vivid", 4}, {"Adobe", 5}};
    const XpTiffTagIFD* makerNote = m_tags->GetMakerNoteIFD();
    if (!makerNote)
        return {};
    int mode = other;
    if (FindTag(makerNote, 0xB029, XpTiffTagLong)) {
        const uint32_t value = makerNote->GetLong(0xB029);
        mode = value < std::size(modes) ? modes[value] : other;
    } else if (m_kind == XpPictureKind::Raw && makerNote->HasTag(0xB020)) {
        const XpString style = makerNote->FindTag(0xB020)->ToString();
        for (const auto& [name, number] : styles) {
            if (style.Left(xpint32(std::string_view(name).size())).CompareNoCase(name) == 0)
                mode = number;
        }
    }
    return m_strings.GetString("ColorMode", ShowInteger(mode));
}

XpString XpTiffTagStringsFacade::GetWhiteBalance() const
{
    XpString text = m_texts.MakerNoteToString(0x0115);
    if (text.IsEmpty()) {
        text = m_texts.ExifToString(41987);
        if (!(text == m_strings.GetString("ExifTag/41987/0")))
            text = m_texts.ExifToString(37384);
    }
    const XpString adjustment = m_texts.MakerNoteToString(0x0112);
    return text.IsEmpty() || adjustment.IsEmpty() ? text : text + " (" + adjustment + ")";
}

XpString XpTiffTagStringsFacade::GetColorSpace() const
{
    if (m_kind == XpPictureKind::None)
        return {};
    // The tag only knows sRGB and "another one". Cameras mean Adobe RGB by that, but phones any profile.
    const XpSharedPtr<XpImageIo> codec =
        m_kind == XpPictureKind::Raw ? nullptr : XpImageIo::CreateByPathname(m_path); // a folder has none
    const std::unique_ptr<XpMemoryFile> bytes = codec ? codec->GetICCProfileAsBytes(m_path) : nullptr;
    if (!bytes)
        return m_texts.ExifToString(40961);
    icc_profile profile;
    const bool isRead = bytes->Seek(0) == XpOK && profile.Read(bytes.get()) == XpOK;
    const XpString name = isRead ? profile.GetDescription() : XpString();
    return name.IsEmpty() ? m_strings.GetString("ExifTag/40961/Other") : name;
}

void XpTiffTagStringsFacade::GetFileProperties(std::map<XpString, XpString>* properties) const
{
    XpString width, height;
    GetImageSize(&width, &height);
    const std::pair<const char*, XpString> pairs[] = {
        {"File name", XpGetFileName(m_path)},           {"File type", GetFileTypeText()},
        {"Date taken", m_texts.ExifToString(36867)},    {"Date modified", m_texts.TiffToString(306)},
        {"Model Name", m_texts.TiffToString(272)},      {"Lens Name", m_texts.MakerNoteToString(0xB027)},
        {"Shutter Speed", m_texts.ExifToString(37377)}, {"Aperture", m_texts.ExifToString(33437)},
        {"Exposure bias", m_texts.ExifToString(37380)}, {"ISO speed rating", GetISOText()},
        {"Image size", width + " x " + height},
    };
    for (const auto& [name, value] : pairs)
        properties->emplace(name, value);
}

void XpTiffTagStringsFacade::GetInformationPanelRows(std::vector<TagDataPair>* rows) const
{
    const auto add = [&](int label, const XpString& value) {
        XpString key;
        key.Format("InformationPanel/%d", label);
        rows->push_back({m_strings.GetString(key), value});
    };
    const auto addKnown = [&](int label, const XpString& value) {
        if (!value.IsEmpty())
            add(label, value);
    };
    const auto tiff = [&](uint16_t tag) { return m_texts.TiffToString(tag); };
    const auto exif = [&](uint16_t tag) { return m_texts.ExifToString(tag); };
    const auto maker = [&](uint16_t tag) { return m_texts.MakerNoteToString(tag); };
    const auto makerOrExif = [&](uint16_t makerTag, uint16_t exifTag) {
        const XpString text = maker(makerTag);
        return text.IsEmpty() ? exif(exifTag) : text;
    };
    XpString width, height;
    GetImageSize(&width, &height);
    std::vector<XpString> flash = m_texts.GetFlashTexts();
    flash.resize(3);

    add(0, XpGetFileName(m_path));
    add(1, GetFileTypeText());
    add(2, exif(36867));
    add(3, tiff(306));
    add(4, width);
    add(5, height);
    add(6, tiff(274));
    add(7, tiff(271));
    add(8, tiff(272));
    add(37, maker(0xB027));
    add(9, exif(37381));
    add(10, exif(37386));
    addKnown(50, exif(41989));
    add(11, exif(37377));
    add(12, exif(33437));
    add(13, exif(37380));
    add(52, maker(0x0104));
    add(14, exif(34850));
    add(15, exif(37383));
    add(16, GetISOText());
    addKnown(58, maker(0x200B));
    add(17, GetWhiteBalance());
    const XpString shift = maker(0x2014);
    addKnown(36, shift.IsEmpty() ? maker(0xB022) : shift);
    add(35, maker(0xB021));
    add(19, flash[0]);
    add(20, flash[1]);
    add(21, flash[2]);
    add(22, makerOrExif(0x2005, 41993));
    add(23, makerOrExif(0x2004, 41992));
    add(24, makerOrExif(0x2006, 41994));
    addKnown(54, maker(0x2007));
    add(25, GetColorSpace());
    add(48, GetColorModeText());
    add(47, maker(0xB023));
    add(34, maker(0xB024));
    add(39, maker(0xB025));
    addKnown(57, maker(0x200A));
    addKnown(56, maker(0x2009));
    addKnown(55, maker(0x2008));
    addKnown(59, maker(0x2013));
    addKnown(60, maker(0x2012));
    addKnown(61, maker(0x2011));
    add(38, maker(0xB026));
    if (m_kind != XpPictureKind::Raw)
        addKnown(53, maker(0x0102));
    AddGPSRows(rows);
}

XpString XpTiffTagStringsFacade::GetPosition(const XpTiffTagIFD& gps, uint16_t tag,
                                             const XpString& reference) const
{
    const std::span<const XpTiffRational> parts = gps.FindTag(tag)->GetValues<XpTiffRational>();
    if (parts.size() != 3 ||
        std::ranges::any_of(parts, [](const auto& part) { return part.denominator == 0; }))
        return {};
    const auto quotient = [&](size_t i) { return double(parts[i].numerator) / parts[i].denominator; };
    double degrees = quotient(0);
    double minutes = (degrees - std::trunc(degrees)) * 60 + quotient(1);
    double seconds = (minutes - std::trunc(minutes)) * 60 + quotient(2);
    const double carriedMinutes = std::floor(seconds / 60);
    seconds -= 60 * carriedMinutes;
    minutes += carriedMinutes;
    const double carriedDegrees = std::floor(minutes / 60);
    minutes -= 60 * carriedDegrees;
    degrees += carriedDegrees;

    XpString secondsText;
    secondsText.Format("%.1f", seconds);
    if (secondsText.Right(2) == ".0")
        secondsText = secondsText.Left(secondsText.GetLength() - 2);
    XpString text = m_strings.GetString("InformationPanel/DegreeFormat");
    text.Replace("%2", ShowInteger(int64_t(degrees)));
    text.Replace("%3", ShowInteger(int64_t(minutes)));
    text.Replace("%4", secondsText);
    text.Replace("%1", reference);
    return text;
}

void XpTiffTagStringsFacade::AddGPSRows(std::vector<TagDataPair>* rows) const
{
    const XpTiffTagIFD* gps = m_tags->GetGPSIFD();
    if (!gps)
        return;
    const auto add = [&](const char* label, const XpString& value) {
        rows->push_back({m_strings.GetString(label), value});
    };
    const auto addPosition = [&](const char* label, uint16_t tag, const char* references) {
        const XpTiffTagData* data = FindTag(gps, tag - 1, XpTiffTagAscii);
        const XpString reference = data ? m_strings.GetString(references, data->ToString()) : XpString();
        if (!reference.IsEmpty() && FindTag(gps, tag, XpTiffTagRational))
            add(label, GetPosition(*gps, tag, reference));
    };
    addPosition("GPSTag/2", 2, "GPSTag/1");
    addPosition("GPSTag/4", 4, "GPSTag/3");
    if (const XpTiffTagData* datum = FindTag(gps, 18, XpTiffTagAscii))
        add("GPSTag/18", datum->ToString());
    if (const XpTiffTagData* unit = FindTag(gps, 16, XpTiffTagAscii)) {
        const XpString unitText = m_strings.GetString("GPSList/unit/track/" + unit->ToString());
        const XpTiffTagData* direction = FindTag(gps, 17, XpTiffTagRational);
        const XpTiffRational value = direction ? direction->GetValues<XpTiffRational>()[0] : XpTiffRational{};
        if (!unitText.IsEmpty() && value.denominator && direction->GetCount() == 1) {
            XpString text;
            text.FormatLocalized("%s %.2f", unitText.c_str(), double(value.numerator) / value.denominator);
            add("GPSTag/17", text);
        }
    }
    if (const XpTiffTagData* version = gps->FindTag(0); version && version->GetType() == XpTiffTagByte) {
        uint32_t count = version->GetCount() == 4 ? 4 : 0;
        while (count > 1 && version->GetRawData()[count - 1] == 0)
            --count;
        XpString text;
        for (uint32_t i = 0; i < count; ++i)
            text += (i ? "." : "") + version->ToString(i);
        add("GPSTag/0", text);
    }
}
