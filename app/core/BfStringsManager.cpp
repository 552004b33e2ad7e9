#include "BfStringsManager.h"

#include <iterator>

namespace {

constexpr xpint32 longestText = 1022;

// The sections of the messages, by bits 8 to 14 of a result code.
constexpr const char* errorSections[] = {
    "Errors/Generic", "Errors/File", "Errors/Thread",       nullptr,
    "Errors/Memory",  "Errors/Ini",  "Errors/DocumentRead",
};

const char* GetErrorSection(int code)
{
    const unsigned domain = (code >> 8) & 0x7f;
    if (domain == 0x40)
        return "Errors/DocumentRead";
    return domain < std::size(errorSections) ? errorSections[domain] : nullptr;
}

} // namespace

XpString BfStringsManager::FindErrorText(int code) const
{
    const char* section = GetErrorSection(code);
    if (!section)
        return GetString("Errors/Generic", "Other");
    XpString number;
    number.Format("%d", code & 0x3f);
    return GetString(section, number);
}

XpString BfStringsManager::LimitLength(const XpString& text)
{
    if (text.GetLength() <= longestText)
        return text;
    xpint32 length = longestText;
    while (length > 0 && (text[length] & 0xc0) == 0x80) // no half characters
        --length;
    return text.Left(length);
}

XpString BfGetString(const char* path)
{
    const BfStringsManager* strings = BfGetStringsManager();
    return strings ? strings->GetString(path) : XpString();
}

XpString BfGetString(const char* section, const char* key)
{
    const BfStringsManager* strings = BfGetStringsManager();
    return strings ? strings->GetString(section, key) : XpString();
}

XpString BfGetColorSpaceName(XpColorSpace colorSpace)
{
    switch (colorSpace) {
    case XpColorSpaceSrgb:
        return BfGetString("Strings/ColorSpace/sRGB");
    case XpColorSpaceAdobeRgb:
        return BfGetString("Strings/ColorSpace/AdobeRGB");
    case XpColorSpaceWideGamut:
        return BfGetString("Strings/ColorSpace/WideGamutRGBD50");
    case XpColorSpaceWideGamutD65:
        return BfGetString("Strings/ColorSpace/WideGamutRGBD65");
    default:
        return {};
    }
    return {};
}
