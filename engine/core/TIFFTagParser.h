#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <vector>

// The engine's reader for raw files and the private block inside them, which are built like TIFF files. It
// reads values only when they are asked for, and trusts nothing that a file says about itself. A file, its
// reader and its directories belong to one thread at a time.
namespace TIFFTagParser {

class ITIFFSourceAccessor
{
public:
    virtual ~ITIFFSourceAccessor() = default;
    // Copies exactly `length` bytes from the position, or answers false.
    [[nodiscard]] virtual bool Read(void* destination, uint64_t offset, size_t length) = 0;

    // Whether the range lies inside the source. Ask before taking memory for a length that a file gives.
    [[nodiscard]] bool Holds(uint64_t offset, uint64_t length);
};

class TIFFSourceAccessorFILE : public ITIFFSourceAccessor
{
public:
    explicit TIFFSourceAccessorFILE(FILE* file) : m_file(file) {}
    FILE* GetFile() const { return m_file; }
    bool Read(void* destination, uint64_t offset, size_t length) override;

private:
    FILE* m_file;
};

class TIFFSourceAccessorMemory : public ITIFFSourceAccessor
{
public:
    explicit TIFFSourceAccessorMemory(std::span<const uint8_t> bytes) : m_bytes(bytes) {}
    bool Read(void* destination, uint64_t offset, size_t length) override;

private:
    std::span<const uint8_t> m_bytes;
};

// One image file directory. A directory that could not be read has no entries, and a tag that is missing
// reads as 0, as does an element that the tag does not have. Of two entries with one tag the first counts.
class TIFFIFD
{
public:
    bool IsOpen() const { return !m_entries.empty(); }
    bool HasTag(uint16_t tag) const { return Find(tag) != nullptr; }
    uint32_t GetCount(uint16_t tag) const;
    // Where the tag's value stands in the file. A value of up to four bytes stands in the entry itself: then
    // these bytes are returned as a number, to which the directory's base is added, too.
    uint32_t GetOffset(uint16_t tag) const;

    // An element of any whole-number type, sign-extended where the type has a sign; 0 for other types. Prefer
    // it to the next three, which read as many bytes as they return, whatever type the tag has.
    int32_t GetUnsigned(uint16_t tag, uint32_t index = 0) const;
    uint8_t GetByte(uint16_t tag, uint32_t index = 0) const;
    uint16_t GetShort(uint16_t tag, uint32_t index = 0) const;
    uint32_t GetLong(uint16_t tag, uint32_t index = 0) const;

    // The text up to its first zero byte.
    std::optional<std::string> GetString(uint16_t tag) const;
    // Only for tags whose elements are single bytes.
    std::optional<std::vector<uint8_t>> GetBytes(uint16_t tag) const;

private:
    friend class TIFF;

    struct Entry
    {
        uint16_t tag;
        uint16_t type;
        uint32_t count;
        std::array<uint8_t, 4> field; // as stored
    };

    const Entry* Find(uint16_t tag) const;
    bool Fetch(const Entry& entry, uint32_t index, std::span<uint8_t> bytes) const;
    uint32_t Fetch(uint16_t tag, uint32_t index, size_t width) const;

    ITIFFSourceAccessor* m_accessor = nullptr;
    std::vector<Entry> m_entries; // sorted by tag
    uint32_t m_base = 0;
    bool m_bigEndian = false;
};

class TIFF
{
public:
    // The source has to outlive the reader and its directories.
    explicit TIFF(ITIFFSourceAccessor& accessor);
    bool IsBigEndian() const { return m_bigEndian; }

    // Returns where the first directory stands, or 0 when this is no TIFF file.
    uint32_t FindFirstIFD();
    TIFFIFD OpenFirstIFD() { return OpenIFD(FindFirstIFD()); }
    // Offset 0 stands for a missing directory and opens an empty one. `base` is added to the places of all
    // values that lie outside their entries.
    TIFFIFD OpenIFD(uint32_t offset, uint32_t base = 0);

private:
    ITIFFSourceAccessor& m_accessor;
    bool m_isTiff = false;
    bool m_bigEndian = false;
};

} // namespace TIFFTagParser
