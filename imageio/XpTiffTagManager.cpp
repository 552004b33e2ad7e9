#include "XpTiffTagManager.h"

#include "XpDateTime.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpTiffTagReader.h"
#include "XpTiffTagWriter.h"
#include "XpTiffTags.h"

#include <algorithm>

namespace {

constexpr uint16_t tagGps = 34853;

// Returns the directory that a tag points to; null when `ifd` is null, or the tag or directory is missing.
XpTiffTagIFD* Below(const XpTiffTagIFD* ifd, uint16_t tag, int32_t index = 0)
{
    XpTiffTagData* data = ifd ? ifd->FindTag(tag) : nullptr;
    if (!data || data->GetType() != XpTiffTagIFDs)
        return nullptr;
    return static_cast<XpTiffTagDataIFD*>(data)->GetIFD(index);
}

} // namespace

XpTiffTagManager::XpTiffTagManager(const XpTiffTagManager& other) : m_isBigEndian(other.m_isBigEndian)
{
    if (other.m_root)
        m_root.reset(static_cast<XpTiffTagDataIFD*>(other.m_root->Clone().release()));
}

void XpTiffTagManager::Clear()
{
    m_root = std::make_unique<XpTiffTagDataIFD>(uint16_t{0});
}

bool XpTiffTagManager::Load(XpAbstractFile* file, int32_t kind)
{
    XpTiffTagReader reader(file, kind);
    m_root = reader.Read();
    m_isBigEndian = reader.IsBigEndian();
    return m_root != nullptr;
}

int64_t XpTiffTagManager::Write(XpMemoryFile* file)
{
    if (!m_root)
        return 0;
    const std::vector<unsigned char> bytes = XpTiffTagWriter(m_isBigEndian).Write(*m_root);
    int64_t count = 0;
    return file->Write(bytes.data(), int64_t(bytes.size()), &count) == XpOK ? count : 0;
}

XpTiffTagIFD* XpTiffTagManager::GetExifIFD() const
{
    return Below(GetIFD(0), tagExif);
}

XpTiffTagIFD* XpTiffTagManager::GetGPSIFD() const
{
    return Below(GetIFD(0), tagGps);
}

XpTiffTagIFD* XpTiffTagManager::GetMakerNoteIFD() const
{
    return Below(GetExifIFD(), tagMakerNote);
}

XpTiffTagIFD* XpTiffTagManager::GetStoredSettingsIFD() const
{
    return Below(Below(GetIFD(0), tagDngPrivateData), tagStoredSettings);
}

XpTiffTagIFD* XpTiffTagManager::GetVersionIFD(int32_t index) const
{
    return Below(GetStoredSettingsIFD(), tagVersions, index);
}

bool XpTiffTagManager::IsFirstGeneration() const
{
    const XpTiffTagIFD* ifd0 = GetIFD(0);
    return ifd0 && ::IsFirstGeneration(ifd0->GetAscii(tagSoftware).GetView());
}

uint16_t XpTiffTagManager::GetRawSampleKind() const
{
    const XpTiffTagIFD* raw = Below(GetIFD(0), tagSubIfds);
    if (!raw || raw->GetShort(259) == 1)
        return 0;
    const uint16_t kind = raw->GetShort(0x7000);
    return kind == 1 ? 0 : kind;
}

bool XpTiffTagManager::IsColorSpaceUncalibrated() const
{
    const XpTiffTagIFD* exif = GetExifIFD();
    return exif && exif->GetShort(tagColorSpace) == 65535;
}

const XpTiffTagData* XpTiffTagManager::GetMakerTag1003() const
{
    const XpTiffTagIFD* makerNote = GetMakerNoteIFD();
    return makerNote && makerNote->GetLong(0x1003, true) ? makerNote->FindTag(0x1003, true) : nullptr;
}

bool XpTiffTagManager::MakerDateMatchesDateTime(bool* matches) const
{
    if (matches)
        *matches = false;
    const XpTiffTagIFD* makerNote = GetMakerNoteIFD();
    const XpTiffTagData* copy = makerNote ? makerNote->FindTag(tagMakerDate) : nullptr;
    if (!copy)
        return false;
    if (matches && copy->GetRawDataSize() > 6) {
        const XpString date(reinterpret_cast<const char*>(copy->GetRawData() + 6));
        *matches = GetIFD(0)->GetAscii(tagDateTime).CompareNoCase(date) == 0;
    }
    return true;
}

XpString XpTiffTagManager::GetNowAsExifDate()
{
    return XpDateTime::GetCurrentTime().Format();
}

XpResult XpTiffTagManager::FormatLensName(XpString* name, const uint8_t* descriptor, int32_t length)
{
    if (length != 8 || std::all_of(descriptor, descriptor + 8, [](uint8_t byte) { return byte == 0; }))
        return XpErrImageTagMissing;
    // What each field of the descriptor adds, by its value.
    struct Designation
    {
        uint8_t byte, shift, mask;
        const char* texts[5];
    };
    static constexpr Designation prefixes[] = {{0, 0, 3, {"", "C ", "", "E "}}, {0, 6, 1, {"", "T "}}};
    static constexpr Designation suffixes[] = {
        {7, 5, 7, {"", " Silent", " Drive", " Pro", " Light"}},
        {7, 2, 7, {"", " Cine", " Stabilised"}},
        {7, 0, 3, {"", " II", " III"}},
        {0, 7, 1, {"", " Sealed"}},
        {0, 5, 1, {"", " Tilt"}},
        {0, 3, 3, {"", " Macro", " Soft", " Mirror"}},
    };
    const auto append = [&](const Designation& field) {
        const int value = descriptor[field.byte] >> field.shift & field.mask;
        if (value < 5 && field.texts[value])
            name->Append(field.texts[value]);
    };
    const auto digits = [&](int byte) { return 10 * (descriptor[byte] >> 4) + (descriptor[byte] & 15); };
    const int shortest = 100 * digits(1) + digits(2);
    const int longest = 100 * digits(3) + digits(4);

    *name = "";
    for (const Designation& field : prefixes)
        append(field);
    if (longest)
        name->AppendFormat("%d-%dmm F%01d.%01d", shortest, longest, descriptor[5] >> 4, descriptor[5] & 15);
    else
        name->AppendFormat("%dmm F%01d.%01d", shortest, descriptor[5] >> 4, descriptor[5] & 15);
    if (longest && descriptor[6])
        name->AppendFormat("-%01d.%01d", descriptor[6] >> 4, descriptor[6] & 15);
    for (const Designation& field : suffixes)
        append(field);
    return XpOK;
}
