#include "XpIccProfile.h"

#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpProfileText.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr uint32_t Signature(const char (&text)[5])
{
    return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
           uint32_t(uint8_t(text[2])) << 8 | uint8_t(text[3]);
}

// Reads numbers one after another; after the first failure it reads no more.
class Reader
{
public:
    explicit Reader(XpAbstractFile* file) : m_file(file) { (void)m_file->SetByteOrder(XpByteOrderBigEndian); }

    Reader& operator>>(uint32_t& value) { return Next(&XpAbstractFile::ReadUInt32, &value); }
    Reader& operator>>(uint16_t& value) { return Next(&XpAbstractFile::ReadUInt16, &value); }
    Reader& operator>>(s15Fixed16Number& number) { return Next(&XpAbstractFile::ReadInt32, &number.value); }
    Reader& operator>>(dateTimeNumber& date)
    {
        return *this >> date.year >> date.month >> date.day >> date.hours >> date.minutes >> date.seconds;
    }
    Reader& operator>>(XYZNumber& number) { return *this >> number.X >> number.Y >> number.Z; }

    Reader& Bytes(void* buffer, int64_t count)
    {
        if (m_result == XpOK)
            m_result = m_file->ReadExact(buffer, count);
        return *this;
    }
    Reader& Seek(int64_t position)
    {
        if (m_result == XpOK)
            m_result = m_file->Seek(position);
        return *this;
    }
    // The type signature of a tag and the reserved word behind it.
    Reader& Type(uint32_t expected)
    {
        uint32_t type = 0, reserved = 0;
        *this >> type;
        if (m_result == XpOK && type != expected)
            m_result = XpErrIccWrongType;
        return *this >> reserved;
    }
    // Refuses `count` values of `valueSize` bytes when they can't lie within `room` bytes.
    Reader& Fits(uint64_t count, uint64_t valueSize, uint64_t room)
    {
        if (m_result == XpOK && count * valueSize > room)
            m_result = XpErrFileEndOfFile;
        return *this;
    }
    // Reads as many values as the vector has.
    template <class T>
    Reader& operator>>(std::vector<T>& values)
    {
        for (T& value : values)
            *this >> value;
        return *this;
    }

    bool IsGood() const { return m_result == XpOK; }
    XpResult GetResult() const { return m_result; }

private:
    template <class T>
    Reader& Next(XpResult (XpAbstractFile::*read)(T*, int32_t), T* value)
    {
        if (m_result == XpOK)
            m_result = (m_file->*read)(value, XpByteOrderKeep);
        return *this;
    }

    XpAbstractFile* m_file;
    XpResult m_result = XpOK;
};

// The bytes of a tag's value behind its type and reserved word.
uint32_t ValueSize(uint32_t tagSize)
{
    return tagSize < 8 ? 0 : tagSize - 8;
}

// No profile holds more than its file.
uint64_t BytesLeft(XpAbstractFile* file)
{
    return uint64_t(std::max<int64_t>(file->GetSize() - file->Tell(), 0));
}

} // namespace

XpString icc_tools::SignatureToString(xpint32 signature)
{
    const auto bits = uint32_t(signature);
    const char text[5] = {char(bits >> 24), char(bits >> 16), char(bits >> 8), char(bits), 0};
    return XpString(std::string_view(text, 4));
}

xpint32 icc_tools::StringToSignature(const XpString& text)
{
    if (text.GetLength() != 4)
        return -1;
    return xpint32(Signature({text[0], text[1], text[2], text[3], 0}));
}

XpResult dateTimeNumber::Read(XpAbstractFile* file)
{
    return (Reader(file) >> *this).GetResult();
}

s15Fixed16Number::s15Fixed16Number(double number)
{
    if (!(number >= -32768 && number <= 32767.99998474121))
        return;
    const double size = std::fabs(number);
    const double whole = std::floor(size);
    const int64_t bits = int64_t(whole) << 16 | int64_t(std::floor((size - whole) * 65536));
    value = xpint32(number < 0 ? -bits : bits);
}

XpResult s15Fixed16Number::Read(XpAbstractFile* file)
{
    return (Reader(file) >> *this).GetResult();
}

XpResult XYZNumber::Read(XpAbstractFile* file)
{
    return (Reader(file) >> *this).GetResult();
}

XpResult curveType::Read(XpAbstractFile* file, uint32_t)
{
    Reader reader(file);
    uint32_t count = 0;
    (reader.Type(Signature("curv")) >> count).Fits(count, 2, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    entries.assign(count, 0);
    return (reader >> entries).GetResult();
}

XpResult parametricCurveType::Read(XpAbstractFile* file, uint32_t)
{
    static constexpr size_t counts[] = {1, 3, 4, 5, 7};
    Reader reader(file);
    uint16_t function = 0, reserved = 0;
    reader.Type(Signature("para")) >> function >> reserved;
    if (!reader.IsGood())
        return reader.GetResult();
    parameters.assign(counts[std::min<uint16_t>(function, 4)], {});
    return (reader >> parameters).GetResult();
}

XpResult s15Fixed16ArrayType::Read(XpAbstractFile* file, uint32_t size)
{
    Reader reader(file);
    reader.Type(Signature("sf32")).Fits(ValueSize(size), 1, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    values.assign(ValueSize(size) / 4, {});
    return (reader >> values).GetResult();
}

XpResult textType::Read(XpAbstractFile* file, uint32_t size)
{
    Reader reader(file);
    reader.Type(Signature("text")).Fits(ValueSize(size), 1, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    std::vector<char> characters(size_t{ValueSize(size)} + 1);
    if (reader.Bytes(characters.data(), ValueSize(size)).IsGood())
        text = characters.data();
    return reader.GetResult();
}

XpResult XYZType::Read(XpAbstractFile* file, uint32_t size)
{
    Reader reader(file);
    reader.Type(Signature("XYZ ")).Fits(ValueSize(size), 1, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    values.assign(ValueSize(size) / 12, {});
    return (reader >> values).GetResult();
}

XpResult textDescriptionType::Read(XpAbstractFile* file, uint32_t)
{
    Reader reader(file);
    const int64_t start = file->Tell();
    uint32_t type = 0, reserved = 0, count = 0;
    reader >> type;
    if (reader.IsGood() && type == Signature("mluc"))
        return ReadLocalized(file, start);
    if (reader.IsGood() && type != Signature("desc"))
        return XpErrIccWrongType;
    (reader >> reserved >> count).Fits(count, 1, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    std::vector<char> characters(size_t{count} + 1);
    if (reader.Bytes(characters.data(), count).IsGood())
        m_description = characters.data();
    return reader.GetResult();
}

XpResult textDescriptionType::ReadLocalized(XpAbstractFile* file, int64_t start)
{
    struct Record
    {
        uint8_t language[2] = {};
        uint8_t country[2] = {};
        uint32_t length = 0;
        uint32_t offset = 0;
    };
    Reader reader(file);
    uint32_t reserved = 0, count = 0, recordSize = 0;
    reader >> reserved >> count >> recordSize;
    if (reader.IsGood() && count == 0)
        return XpErrIccWrongType;

    char wanted[3] = {};
    XpGetUILanguageCode(wanted);
    Record chosen;
    for (uint32_t i = 0; i < count && reader.IsGood(); ++i) {
        Record record;
        reader.Seek(start + 16 + int64_t{12} * i).Bytes(record.language, 2).Bytes(record.country, 2) >>
            record.length >> record.offset;
        const bool isWanted = std::memcmp(record.language, wanted, sizeof record.language) == 0;
        if (i == 0 || isWanted)
            chosen = record;
        if (isWanted)
            break;
    }
    reader.Seek(start + chosen.offset).Fits(chosen.length, 1, BytesLeft(file));
    if (!reader.IsGood())
        return reader.GetResult();
    std::vector<char> text(chosen.length);
    if (!reader.Bytes(text.data(), chosen.length).IsGood())
        return reader.GetResult();
    for (size_t i = 1; i < text.size(); i += 2)
        std::swap(text[i - 1], text[i]); // from big-endian
    m_description = XpUTF16LEToUTF8(text.data(), int32_t(text.size()));
    return m_description.IsEmpty() ? XpErrIccWrongType : XpOK;
}

XpResult icc_profile_header::Read(XpAbstractFile* file)
{
    Reader reader(file);
    uint32_t attributes = 0;
    reader >> profileSize >> preferredCmm >> version >> deviceClass >> colorSpace >> connectionSpace >>
        created >> magic >> platform >> flags >> manufacturer >> model >> attributes >> attributes >>
        renderingIntent >> illuminant >> creator;
    uint8_t unused[28];
    return reader.Bytes(profileId.data(), 16).Bytes(unused, 28).GetResult();
}

icc_tag::icc_tag(const XpString& signature, const textDescriptionType& description)
{
    if (signature.GetLength() != 4)
        return;
    m_signature = icc_tools::StringToSignature(signature);
    m_description = description;
}

XpResult icc_profile::Read(XpAbstractFile* file)
{
    if (const XpResult result = m_header.Read(file))
        return result;
    Reader reader(file);
    uint32_t count = 0;
    reader >> count;
    for (uint32_t i = 0; i < count && reader.IsGood(); ++i) {
        uint32_t signature = 0, offset = 0, size = 0;
        reader >> signature >> offset >> size;
        // Only the first description is ever asked for, and thousands of tags may share one long text.
        if (signature != Signature("desc") || !m_tags.empty())
            continue;
        const int64_t next = file->Tell();
        if (!reader.Seek(offset).IsGood())
            break;
        textDescriptionType description;
        if (const XpResult result = description.Read(file, size))
            return result;
        m_tags.emplace_back("desc", description);
        reader.Seek(next);
    }
    return reader.GetResult();
}

XpResult icc_profile::Read(const XpString& path)
{
    XpFile file(path);
    const XpResult result = XpIsRegularFile(path) ? file.Open(XpOpenRead) : XpErrFileOpenFailed;
    return result == XpOK ? Read(&file) : result;
}

icc_tag icc_profile::GetTag(const XpString& signature) const
{
    for (const icc_tag& tag : m_tags) {
        if (tag.GetSignature() == signature)
            return tag;
    }
    return {};
}

XpString icc_profile::GetDescription() const
{
    const textDescriptionType description = GetTag("desc").GetTextDescription();
    return description.GetDescription().IsEmpty() ? description.GetUnicodeDescription().ToMultiByte()
                                                  : description.GetDescription();
}
