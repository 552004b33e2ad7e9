#pragma once

#include "XpTiffTagData.h"

// One image file directory: a list of tags, each id once, in the order of the file or of adding.
class XpTiffTagIFD
{
public:
    bool hasRelativeOffsets = false; // out-of-line values count from this directory, not from the header
    bool isMakerNote = false;        // it stands behind a header of 12 bytes
    bool hasCamHeader = false;       // which begins with "QUOR CAM " instead of "QUOR DSC "
    uint8_t makerNoteHeaderByte = 0; // byte 10 of that header; from 2 on, offsets count from the header
    bool isCutOff = false;           // the file ended before it, or before one of its values
    int64_t offset = 0;              // where it was read; 0 for one made in memory

    XpTiffTagIFD() = default;
    XpTiffTagIFD& operator=(const XpTiffTagIFD&) = delete;

    int32_t GetTagCount() const { return int32_t(m_tags.size()); }
    // Null when the index is out of range.
    XpTiffTagData* GetTagAt(int32_t index) const;
    void RemoveTagAt(int32_t index);
    // Removes the tag from this directory; does nothing when it is absent.
    void RemoveTag(uint16_t tag);
    // Takes the place of a tag with the same id.
    void AddTag(std::unique_ptr<XpTiffTagData> data);

    // Null when absent. A recursive search looks into the directories below each tag before it goes on to
    // the next one, but never into maker notes and what they hold.
    XpTiffTagData* FindTag(uint16_t tag, bool recursive = false) const;
    bool HasTag(uint16_t tag, bool recursive = false) const { return FindTag(tag, recursive) != nullptr; }

    // 0 or empty when the tag is absent or has too few values. Whole numbers of any type that fit are read as
    // the first three.
    uint32_t GetLong(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint16_t GetShort(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint8_t GetByte(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint8_t GetUndefined(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    XpString GetAscii(uint16_t tag, bool recursive = false) const;

    // A length of -1 takes the text with its terminating zero; a longer one fills up with zeros.
    void SetAscii(uint16_t tag, const char* text, int32_t length = -1);
    void SetShort(uint16_t tag, uint16_t value);
    void SetLong(uint16_t tag, uint32_t value);
    void SetRational(uint16_t tag, uint32_t numerator, uint32_t denominator);
    void SetUndefined(uint16_t tag, const void* bytes, int32_t length);

    // By ascending id, as files want them. Pointers to directories then count those they really have.
    void Sort();
    // The bytes it takes in a file, with those of all directories below it when recursive.
    int64_t GetSerializedSize(bool recursive) const;
    std::unique_ptr<XpTiffTagIFD> Clone() const
    {
        return std::unique_ptr<XpTiffTagIFD>(new XpTiffTagIFD(*this));
    }

private:
    XpTiffTagIFD(const XpTiffTagIFD& other);

    std::vector<std::unique_ptr<XpTiffTagData>> m_tags;
};

// A tag whose values are the offsets of directories; it owns these.
class XpTiffTagDataIFD : public XpTiffTagData
{
public:
    explicit XpTiffTagDataIFD(uint16_t tag, uint32_t count = 0) : XpTiffTagData(tag, XpTiffTagIFDs, count) {}

    int32_t GetIFDCount() const { return int32_t(m_ifds.size()); }
    // Null when the index is out of range.
    XpTiffTagIFD* GetIFD(int32_t index) const;
    XpTiffTagIFD* AddIFD(std::unique_ptr<XpTiffTagIFD> ifd);
    void RemoveIFD(int32_t index);
    // Whether the tag points to directories whatever its type says.
    static bool IsPointerTag(uint16_t tag);
    // Until then the count is that of the file, where single directories may have been unreadable.
    void UpdateCount() { SetCount(uint32_t(m_ifds.size())); }
    std::unique_ptr<XpTiffTagData> Clone() const override;

private:
    XpTiffTagDataIFD(const XpTiffTagDataIFD& other);

    std::vector<std::unique_ptr<XpTiffTagIFD>> m_ifds;
};
