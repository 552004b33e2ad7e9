#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

enum class TagType : uint16_t
{
    Byte = 1,
    Ascii = 2,
    Short = 3,
    Long = 4,
    Rational = 5,
    Undefined = 7,
    SShort = 8,
    SLong = 9,
    SRational = 10,
};

// Collects the bytes of a file, with numbers in one of the two byte orders.
class ByteWriter
{
public:
    explicit ByteWriter(bool bigEndian) : m_bigEndian(bigEndian) {}

    void Put16(uint32_t value);
    void Put32(uint32_t value);
    void PutBytes(const uint8_t* first, size_t count) { m_bytes.insert(m_bytes.end(), first, first + count); }
    void PadTo(size_t size) { m_bytes.resize(size); }
    size_t Size() const { return m_bytes.size(); }
    std::vector<uint8_t>& Bytes() { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
    bool m_bigEndian;
};

// False when the file could not be written in full.
[[nodiscard]] bool SaveBytes(const std::string& path, const std::vector<uint8_t>& bytes);

// Returns a little-endian file as a program leaves it that has moved the first directory to the end.
std::vector<uint8_t> WithMovedDirectory(std::vector<uint8_t> file);

// The tags of one image file directory, which tests set, change and remove at will before a file
// is written.
class TagSet
{
public:
    // Rationals take two numbers for each value.
    void Set(uint16_t tag, TagType type, std::vector<int64_t> numbers);
    void SetText(uint16_t tag, std::string_view text);
    // A tag whose four value bytes are a place in the file (or any 32-bit number), whatever its type.
    void SetPlace(uint16_t tag, TagType type, uint32_t count, uint32_t place);
    // Fills in the place of a tag made by SetPlace. A tag that a test has removed stays away.
    void Locate(uint16_t tag, uint32_t place);
    void Locate(uint16_t tag, uint32_t count, uint32_t place);
    void Remove(uint16_t tag) { m_tags.erase(tag); }
    bool Has(uint16_t tag) const { return m_tags.contains(tag); }
    bool IsEmpty() const { return m_tags.empty(); }
    // Copies the tags from `first` to `last` that have a single value in `other` and are missing here.
    void AddSingleValues(const TagSet& other, uint16_t first, uint16_t last);

    // In bytes, always even: the entries, the next directory's place and all values outside the entries.
    uint32_t Size() const;
    // Appends the directory. `place` is where it lies, counted like the offsets in it.
    void Write(ByteWriter& writer, uint32_t place, uint32_t nextDirectory = 0) const;

private:
    struct Value
    {
        TagType type;
        uint32_t count;
        std::vector<int64_t> numbers;
        bool isPlace;
        uint32_t place;

        uint32_t ByteCount() const;
        void Write(ByteWriter& writer) const;
    };

    std::map<uint16_t, Value> m_tags;
};
