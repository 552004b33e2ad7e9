#include "XpTiffTagTexts.h"

#include "XpDateTime.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace {

constexpr uint16_t tagExposureTime = 33434;
constexpr uint16_t tagFNumber = 33437;
constexpr uint16_t tagShutterSpeed = 37377;
constexpr uint16_t tagAperture = 37378;
constexpr uint16_t tagExposureBias = 37380;
constexpr uint16_t tagMaxAperture = 37381;
constexpr uint16_t tagFlash = 37385;
constexpr uint16_t tagFocalLength = 37386;
constexpr uint16_t tagFocalLength35mm = 41989;

constexpr const char* exifDate = "%04d:%02d:%02d %02d:%02d:%02d";

// Tags whose values have names.
constexpr uint16_t keyedExifTags[] = {34850, 37383, 37384, 40961, 41987, 41990, 41992, 41993, 41994};
constexpr uint16_t keyedMakerTags[] = {0x0115, 0x2009, 0xB024, 0xB025};

bool Contains(std::span<const uint16_t> tags, uint16_t tag)
{
    return std::ranges::find(tags, tag) != tags.end();
}

template <class T>
std::optional<T> FirstValue(const XpTiffTagData* data, XpTiffTagType type)
{
    if (!data || data->GetType() != type || data->GetCount() == 0)
        return std::nullopt;
    return data->GetValues<T>()[0];
}

// The value of a signed or unsigned fraction, 0 for one without a denominator.
std::optional<double> ReadFraction(const XpTiffTagData& data)
{
    const auto quotient = [](auto value) {
        return value.denominator ? double(value.numerator) / value.denominator : 0.0;
    };
    if (const auto value = FirstValue<XpTiffRational>(&data, XpTiffTagRational))
        return quotient(*value);
    if (const auto value = FirstValue<XpTiffSRational>(&data, XpTiffTagSRational))
        return quotient(*value);
    return std::nullopt;
}

// An aperture in APEX units is an unsigned fraction; without a denominator it says nothing.
bool HasDenominator(const XpTiffTagData& data)
{
    const auto value = FirstValue<XpTiffRational>(&data, XpTiffTagRational);
    return value && value->denominator;
}

XpString ShowNumber(double value)
{
    XpString text;
    text.FormatLocalized("%.1f", value);
    return text;
}

XpString ShowInteger(int32_t value)
{
    XpString text;
    text.Format("%d", value);
    return text;
}

XpString WithSign(const XpString& number)
{
    return number.Left(1) == "-" ? number : "+" + number;
}

// A letter for each direction, with the amount's own sign: "B-2", "A3", "0".
XpString ShowShift(int32_t value, const char* below, const char* above)
{
    return value == 0 ? XpString("0") : (value < 0 ? below : above) + ShowInteger(value);
}

} // namespace

XpString XpReformatExifDate(const XpString& date)
{
    XpDateTime parsed;
    return parsed.Parse(date, exifDate) ? parsed.Format() : date;
}

bool XpIsExifDate(const XpString& text)
{
    return XpDateTime().Parse(text, exifDate);
}

XpString XpTiffTagTexts::GetKeyedText(const char* family, const XpTiffTagData& data) const
{
    XpString section;
    section.Format("%s/%d", family, data.GetTag());
    XpString text = data.ToString(0);
    if (m_strings.Exists(section + "/Other"))
        return m_strings.GetString(section, text);
    const bool isText = data.GetType() == XpTiffTagAscii || data.GetType() == XpTiffTagUtf8 ||
                        data.GetType() == XpTiffTagUndefined;
    for (uint32_t i = 1; !isText && i < data.GetCount(); ++i)
        text += ", " + data.ToString(i);
    return text;
}

XpString XpTiffTagTexts::TiffToString(uint16_t tag) const
{
    const XpTiffTagIFD* ifd = m_tags.GetIFD(0);
    const XpTiffTagData* data = ifd ? ifd->FindTag(tag) : nullptr;
    if (!data)
        return {};
    switch (tag) {
    case 271:
    case 272:
    case 315:
    case 33432:
        return data->ToString();
    case 306:
        return XpReformatExifDate(data->ToString());
    case 274:
        return GetKeyedText("TiffTag", *data);
    default:
        return {};
    }
}

XpString XpTiffTagTexts::GetExposureTime(const XpTiffTagIFD& exif) const
{
    // The usual times, from 30 seconds to 1/4000.
    static constexpr XpTiffRational times[] = {{30, 1},  {15, 1},  {8, 1},   {4, 1},    {2, 1},    {1, 1},
                                               {1, 2},   {1, 4},   {1, 8},   {1, 15},   {1, 30},   {1, 60},
                                               {1, 125}, {1, 250}, {1, 500}, {1, 1000}, {1, 2000}, {1, 4000}};
    constexpr int firstTime = -5; // its value in the units of ShutterSpeedValue
    auto time = FirstValue<XpTiffRational>(exif.FindTag(tagExposureTime), XpTiffTagRational);
    if (!time) {
        const auto speed = FirstValue<XpTiffSRational>(exif.FindTag(tagShutterSpeed), XpTiffTagSRational);
        if (!speed || speed->denominator == 0)
            return {};
        const int64_t index = int64_t(double(speed->numerator) / speed->denominator + 0.5) - firstTime;
        if (index < 0 || index >= std::ssize(times))
            return {};
        time = times[index];
    }
    const double n = time->numerator;
    const double d = time->denominator;
    if (n == 0 || d == 0)
        return {};
    XpString text;
    if (n >= d)
        text = ShowNumber(n / d);
    else if (time->denominator / time->numerator > 2)
        text.Format("1/%u", time->denominator / time->numerator);
    else if (d == 2 * n)
        text = "1/2";
    else
        text = "1/" + ShowNumber(d / n < 1.1 ? 1.0 : d / n > 2.9 ? 3.0 : d / n);
    return text + " " + m_strings.GetString("InformationPanel/Second");
}

XpString XpTiffTagTexts::ExifToString(uint16_t tag) const
{
    const XpTiffTagIFD* exif = m_tags.GetExifIFD();
    if (!exif || tag == tagFlash)
        return {};
    if (tag == tagExposureTime || tag == tagShutterSpeed)
        return GetExposureTime(*exif);
    const XpTiffTagData* data = exif->FindTag(tag);
    if (!data && tag == tagFNumber) {
        tag = tagAperture;
        data = exif->FindTag(tag);
    }
    if (!data)
        return {};
    if (Contains(keyedExifTags, tag))
        return GetKeyedText("ExifTag", *data);

    const bool isApex = tag == tagAperture || tag == tagMaxAperture;
    const bool isAperture = isApex || tag == tagFNumber;
    XpString text;
    if (const std::optional<double> value = ReadFraction(*data)) {
        const double number = isApex && HasDenominator(*data) ? std::pow(std::sqrt(2.0), *value) : *value;
        // What cameras write for lenses that tell them nothing.
        if (isAperture && (number <= 0 || !std::isfinite(number)))
            return {};
        text = ShowNumber(number);
    } else if (tag == 36867 || tag == 36868)
        text = XpReformatExifDate(data->ToString());
    else if (tag == tagFocalLength35mm)
        text = exif->GetShort(tag) ? ShowNumber(exif->GetShort(tag)) : XpString();
    else
        text = data->ToString();
    if (text.IsEmpty())
        return text;
    if (tag == tagExposureBias)
        return WithSign(text) + " EV";
    if (isAperture)
        return "F" + text;
    if (tag == tagFocalLength || tag == tagFocalLength35mm)
        return text + " mm";
    return text;
}

std::vector<XpString> XpTiffTagTexts::GetFlashTexts() const
{
    const XpTiffTagIFD* exif = m_tags.GetExifIFD();
    if (!exif)
        return {};
    const int flags = exif->GetShort(tagFlash);
    return {m_strings.GetString(flags & 1 ? "InformationPanel/Flash/Used" : "InformationPanel/Flash/NotUsed"),
            m_strings.GetString("InformationPanel/Flash", ShowInteger(flags >> 3 & 3)),
            m_strings.GetString(flags & 0x40 ? "InformationPanel/Flash/On" : "InformationPanel/Flash/Off")};
}

XpString XpTiffTagTexts::GetLensName(const XpTiffTagIFD& makerNote) const
{
    XpString name;
    const XpTiffTagData* descriptor = makerNote.FindTag(tagMakerLens);
    if (descriptor && descriptor->GetSize() == 1 &&
        XpTiffTagManager::FormatLensName(&name, descriptor->GetRawData(), int32_t(descriptor->GetCount())) ==
            XpOK &&
        !name.IsEmpty())
        return name;
    const auto number = FirstValue<uint32_t>(makerNote.FindTag(tagMakerLensNumber), XpTiffTagLong);
    if (!number)
        return {};
    name = m_lensTable.GetString("LensTable", ShowInteger(int32_t(*number > 255 ? *number / 10 : *number)));
    return name.IsEmpty() ? m_strings.GetString("InformationPanel/Lens/Unknown") : name;
}

XpString XpTiffTagTexts::GetQuorText(uint16_t tag, int32_t value) const
{
    XpString section;
    section.Format("QuorTag/%d", tag);
    return m_strings.GetString(section, ShowInteger(value));
}

XpString XpTiffTagTexts::GetMakerLong(const XpTiffTagData& data) const
{
    const uint32_t value = data.GetValues<uint32_t>()[0];
    const auto lower = int16_t(value);
    switch (data.GetTag()) {
    case 0x0102:
        return value == 2 || value == 3 || value == 5 || value == 6 || value == 8
                   ? GetQuorText(0x0102, int32_t(value))
                   : XpString();
    case 0x0112:
        return int32_t(value) > 0 ? "+" + data.ToString() : data.ToString();
    case 0x2008:
        return GetQuorText(0x2008, lower);
    case 0x200A:
        return GetQuorText(0x200A, value >> 16 ? lower : 0);
    case 0x200B:
    case 0xB023:
        return GetQuorText(data.GetTag(), int32_t(value));
    case 0x2011:
    case 0x2012:
    case 0x2013: {
        static constexpr const char* states[] = {"InformationPanel/AntiShake/Off",
                                                 "InformationPanel/AntiShake/On",
                                                 "Strings/PaletteFixedString/Auto"};
        return value < std::size(states) ? m_strings.GetString(states[value]) : XpString();
    }
    case 0xB021:
        return value ? ShowInteger(int32_t(value)) + "K" : XpString("----");
    case 0xB022: {
        const char* direction = lower > 0   ? "InformationPanel/CCIndex/+"
                                : lower < 0 ? "InformationPanel/CCIndex/-"
                                            : "InformationPanel/CCIndex/0";
        const XpString text = "G-M: " + m_strings.GetString(direction);
        return lower ? text + ShowInteger(std::abs(int32_t{lower})) : text;
    }
    case 0xB026:
        return m_strings.GetString("InformationPanel/AntiShake", value & 1 ? "On" : "Off");
    default:
        return {};
    }
}

XpString XpTiffTagTexts::GetMakerSLong(const XpTiffTagData& data) const
{
    const std::span<const int32_t> values = data.GetValues<int32_t>();
    switch (data.GetTag()) {
    case 0x2004:
    case 0x2005:
    case 0x2006:
    case 0x2007:
        if (values[0] == 0)
            return GetKeyedText("QuorTag", data);
        return values[0] > 0 ? "+" + data.ToString() : data.ToString();
    case 0x2008:
        return GetQuorText(0x2008, int16_t(values[0]));
    case 0x2014:
        if (values.size() < 2)
            return {};
        return "A-B: " + ShowShift(values[0], "B", "A") + " G-M: " + ShowShift(values[1], "G", "M");
    default:
        return {};
    }
}

XpString XpTiffTagTexts::MakerNoteToString(uint16_t tag) const
{
    const XpTiffTagIFD* makerNote = m_tags.GetMakerNoteIFD();
    if (!makerNote)
        return {};
    if (tag == tagMakerLensNumber)
        return GetLensName(*makerNote);
    const XpTiffTagData* data = makerNote->FindTag(tag);
    if (!data || data->GetCount() == 0)
        return {};
    if (Contains(keyedMakerTags, tag))
        return GetKeyedText("QuorTag", *data);
    if (tag == 0x0104)
        return data->GetType() == XpTiffTagSRational ? WithSign(ShowNumber(*ReadFraction(*data))) + " EV"
                                                     : XpString();
    if (data->GetType() == XpTiffTagLong)
        return GetMakerLong(*data);
    return data->GetType() == XpTiffTagSLong ? GetMakerSLong(*data) : XpString();
}
