#pragma once

#include "XpTiffTagData.h"

// One image file directory: a list of tags, each id once, in the order of the file or of adding.
class XpTiffTagIFD
{
public:
    bool hasRelativeOffsets = false; // offsets of values count from this directory, not from the TIFF header
    bool isMakerNote = false;        // it is written behind a header of 12 bytes
    bool hasCamHeader = false;       // that header begins with "QUOR CAM " instead of "QUOR DSC "
    uint8_t makerNoteHeaderByte = 0; // byte 10 of that header; if 2 or more, offsets count from the header
    bool isCutOff = false;           // the file lacks a part of it or of its values
    int64_t offset = 0;              // where it was read; 0 for one made in memory

    XpTiffTagIFD() = default;
    XpTiffTagIFD& operator=(const XpTiffTagIFD&) = delete;

    int32_t GetTagCount() const { return int32_t(m_tags.size()); }
    // Null when the index is out of range.
    XpTiffTagData* GetTagAt(int32_t index) const;
    void RemoveTagAt(int32_t index);
    // Removes the tag from this directory; does nothing when it is absent.
    void RemoveTag(uint16_t tag);
    // Adds the tag, or replaces the one with the same id.
    void AddTag(std::unique_ptr<XpTiffTagData> data);

    // Null when absent. A recursive search looks into the directories below each tag before it goes on to the
    // next one, and skips maker notes.
    XpTiffTagData* FindTag(uint16_t tag, bool recursive = false) const;
    bool HasTag(uint16_t tag, bool recursive = false) const { return FindTag(tag, recursive) != nullptr; }

    // These return 0 or an empty text when the tag is absent or has too few values. GetLong, GetShort and
    // GetByte take whole numbers of any type, if they fit.
    uint32_t GetLong(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint16_t GetShort(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint8_t GetByte(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    uint8_t GetUndefined(uint16_t tag, bool recursive = false, uint32_t index = 0) const;
    XpString GetAscii(uint16_t tag, bool recursive = false) const;

    // With a length of -1, the tag holds the text and a zero at its end. Any other length cuts the text off,
    // or fills it up with zeros.
    void SetAscii(uint16_t tag, const char* text, int32_t length = -1);
    void SetShort(uint16_t tag, uint16_t value);
    void SetLong(uint16_t tag, uint32_t value);
    void SetRational(uint16_t tag, uint32_t numerator, uint32_t denominator);
    void SetUndefined(uint16_t tag, const void* bytes, int32_t length);

    // Sorts the tags by id, as files need them, and updates the count of all pointers to directories.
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
    // Whether the tag points to directories even if its type is one of plain numbers.
    static bool IsPointerTag(uint16_t tag);
    // Sets the count to the number of directories. Until then it includes those that couldn't be read.
    void UpdateCount() { SetCount(uint32_t(m_ifds.size())); }
    std::unique_ptr<XpTiffTagData> Clone() const override;

private:
    XpTiffTagDataIFD(const XpTiffTagDataIFD& other);

    std::vector<std::unique_ptr<XpTiffTagIFD>> m_ifds;
};
