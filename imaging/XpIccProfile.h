#pragma once

#include "XpAbstractFile.h"
#include "XpString.h"

#include <vector>

// Reads what a colour profile says about itself (ICC.1 format, big-endian). Nothing here transforms colours,
// and of all tags a profile keeps only the description. A profile begins at position 0 of its file. A Read
// that fails returns the file's error or XpErrIccWrongType, and keeps what it has read until then.

class icc_tools
{
public:
    // Four characters, the first in the most significant byte.
    static XpString SignatureToString(xpint32 signature);
    // -1 unless the text has exactly four characters.
    static xpint32 StringToSignature(const XpString& text);
};

struct dateTimeNumber
{
    uint16_t year = 0, month = 0, day = 0, hours = 0, minutes = 0, seconds = 0;
    XpResult Read(XpAbstractFile* file);
};

// A signed number with 16 binary places.
struct s15Fixed16Number
{
    xpint32 value = 0;

    s15Fixed16Number() = default;
    // 0 when the number is out of range.
    explicit s15Fixed16Number(double number);
    XpResult Read(XpAbstractFile* file);
};

struct XYZNumber
{
    s15Fixed16Number X, Y, Z;
    XpResult Read(XpAbstractFile* file);
};

// The tag types. `size` is the one in the table of tags, and matters for types that hold no count of their
// own. A tag that goes beyond the end of its file gives XpErrFileEndOfFile.
struct curveType
{
    std::vector<uint16_t> entries;
    XpResult Read(XpAbstractFile* file, uint32_t size);
};

struct parametricCurveType
{
    std::vector<s15Fixed16Number> parameters{s15Fixed16Number(2.2)};
    XpResult Read(XpAbstractFile* file, uint32_t size);
};

struct s15Fixed16ArrayType
{
    std::vector<s15Fixed16Number> values;
    XpResult Read(XpAbstractFile* file, uint32_t size);
};

struct textType
{
    XpString text;
    XpResult Read(XpAbstractFile* file, uint32_t size);
};

struct XYZType
{
    std::vector<XYZNumber> values;
    XpResult Read(XpAbstractFile* file, uint32_t size);
};

// The name of a profile. Of a text in several languages the user's is taken, else the first.
class textDescriptionType
{
public:
    XpResult Read(XpAbstractFile* file, uint32_t size);
    const XpString& GetDescription() const { return m_description; }
    const XpStringT<wchar_t>& GetUnicodeDescription() const { return m_wideDescription; }

private:
    XpResult ReadLocalized(XpAbstractFile* file, int64_t start);

    XpString m_description;
    XpStringT<wchar_t> m_wideDescription;
};

class icc_profile_header
{
public:
    XpResult Read(XpAbstractFile* file);
    xpint32 GetDeviceClass() const { return xpint32(deviceClass); }
    xpint32 GetCreator() const { return xpint32(creator); }

    uint32_t profileSize = 0, preferredCmm = 0, version = 0, deviceClass = 0, colorSpace = 0,
             connectionSpace = 0;
    dateTimeNumber created;
    uint32_t magic = 0x61637370; // 'acsp'
    uint32_t platform = 0, flags = 0, manufacturer = 0, model = 0, renderingIntent = 0;
    XYZNumber illuminant;
    uint32_t creator = 0;
    std::vector<uint8_t> profileId = std::vector<uint8_t>(16);
};

class icc_tag
{
public:
    icc_tag() = default;
    // Stays empty unless the signature has four characters.
    icc_tag(const XpString& signature, const textDescriptionType& description);
    XpString GetSignature() const { return icc_tools::SignatureToString(m_signature); }
    const textDescriptionType& GetTextDescription() const { return m_description; }

private:
    xpint32 m_signature = 0;
    textDescriptionType m_description;
};

class icc_profile
{
public:
    XpResult Read(XpAbstractFile* file);
    // Opens the file and reads it. Fails for anything but a regular file.
    XpResult Read(const XpString& path);
    const icc_profile_header& GetHeader() const { return m_header; }
    // The first tag of that signature; an empty one when there is none. Only "desc" is ever held.
    icc_tag GetTag(const XpString& signature) const;
    // What users know the profile by.
    XpString GetDescription() const;

private:
    icc_profile_header m_header;
    std::vector<icc_tag> m_tags;
};
