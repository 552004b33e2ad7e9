#pragma once

#include "XpString.h"
#include "XpTiffType.h"

#include <memory>
#include <span>
#include <vector>

struct XpTiffRational
{
    uint32_t numerator;
    uint32_t denominator;
};

struct XpTiffSRational
{
    int32_t numerator;
    int32_t denominator;
};

// One tag with its values, which are in the byte order of this machine.
class XpTiffTagData
{
public:
    // The values are 0.
    XpTiffTagData(uint16_t tag, XpTiffTagType type, uint32_t count);
    virtual ~XpTiffTagData() = default;
    XpTiffTagData& operator=(const XpTiffTagData&) = delete;

    uint16_t GetTag() const { return m_tag; }
    XpTiffTagType GetType() const { return m_type; }
    // As in the file: ASCII counts its terminating zero, UNDEFINED its bytes.
    uint32_t GetCount() const { return m_count; }
    uint32_t GetSize() const { return XpGetTiffTypeSize(m_type); }
    // The size of the units whose bytes are reversed for a file of the other byte order. It is 1 for tags
    // that hold a block with a byte order of its own, such as XMP, even if their type is one of numbers.
    uint32_t GetGrain() const;
    unsigned char* GetRawData() { return m_values.data(); }
    const unsigned char* GetRawData() const { return m_values.data(); }
    int64_t GetRawDataSize() const { return int64_t{m_count} * GetSize(); }

    // All values, read as T: callers check the type first. None when T has another size than the type.
    template <class T>
    std::span<const T> GetValues() const
    {
        return {reinterpret_cast<const T*>(m_values.data()), sizeof(T) == GetSize() ? m_count : 0};
    }

    // A whole number of any type; 0 when there is none with this index.
    int64_t GetInteger(uint32_t index = 0) const;

    // For a maker note that can't be parsed: where it lay, counted from the TIFF header. Offsets in it may
    // count from there, so it is written to the same place again if that is near the start. 0 for all other
    // tags.
    int64_t GetPlace() const { return m_place; }
    void SetPlace(int64_t place) { m_place = place; }

    // One value as a text. ASCII and UNDEFINED tags give all text up to a zero, ASCII at most 255 bytes and
    // UNDEFINED at most 64 KB.
    XpString ToString(uint32_t index = 0) const;
    virtual std::unique_ptr<XpTiffTagData> Clone() const;

    // Whether something is a directory: a reader has to understand at least half of its entries. Some cameras
    // write single damaged ones, which are skipped.
    static bool IsDirectory(int64_t understood, int64_t all) { return 2 * understood >= all; }

protected:
    XpTiffTagData(const XpTiffTagData&) = default;
    void SetCount(uint32_t count);

private:
    uint16_t m_tag;
    XpTiffTagType m_type;
    uint32_t m_count;
    int64_t m_place = 0;
    // One element more than the count: it ends texts and fills up values of odd size.
    std::vector<unsigned char> m_values;
};
