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
    // The bytes that change places with each other when the values go into a file of the other order. What
    // programs call numbers, but is a block with an order of its own, stays as it is.
    uint32_t GetGrain() const;
    unsigned char* GetRawData() { return m_values.data(); }
    const unsigned char* GetRawData() const { return m_values.data(); }
    int64_t GetRawDataSize() const { return int64_t{m_count} * GetSize(); }

    // All values, or none when a value of this type does not have T's size: look at the type first.
    template <class T>
    std::span<const T> GetValues() const
    {
        return {reinterpret_cast<const T*>(m_values.data()), sizeof(T) == GetSize() ? m_count : 0};
    }

    // A whole number of any type; 0 when there is none with this index.
    int64_t GetInteger(uint32_t index = 0) const;

    // Where the values of a camera's own record lay, counted from the start of the tags, when nobody here can
    // parse it: offsets in it may count from there, so that it is written to the same place. 0 for all
    // others.
    int64_t GetPlace() const { return m_place; }
    void SetPlace(int64_t place) { m_place = place; }

    // One value as a text; the whole of an ASCII (up to 255 bytes) or UNDEFINED tag.
    XpString ToString(uint32_t index = 0) const;
    virtual std::unique_ptr<XpTiffTagData> Clone() const;

    // Whether this is a directory, by how many of its entries a reader understands. Single ones are damaged
    // in the files of some cameras and cost nothing but themselves.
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
