#pragma once

#include "XpTiffTagManager.h"

#include <optional>
#include <set>

// Reads the tag tree of one TIFF structure for XpTiffTagManager::Load. Files are not to be trusted: no
// directory is read twice, and there are limits to how deep they nest and how much memory they take.
class XpTiffTagReader
{
public:
    XpTiffTagReader(XpAbstractFile* file, int32_t kind);

    // Null when there is no TIFF header at the file's position.
    std::unique_ptr<XpTiffTagDataIFD> Read();
    bool IsBigEndian() const { return m_isBigEndian; }

private:
    struct Entry
    {
        uint16_t tag;
        uint16_t type;
        uint32_t count;
        const unsigned char* value; // the four bytes of the entry
    };

    int64_t ReadHeader();
    bool ReadEntries(XpTiffTagIFD& ifd, int64_t position, int64_t* next);
    bool ReadEntry(XpTiffTagIFD& ifd, Entry entry);
    std::unique_ptr<XpTiffTagData> ReadValues(XpTiffTagIFD& ifd, const Entry& entry);
    void ReadSubIFDs(XpTiffTagIFD& ifd, int32_t depth);
    void ReadSubIFDs(const XpTiffTagIFD& parent, XpTiffTagDataIFD& pointer, int32_t depth);
    // Whether the maker note there has the "QUOR CAM " form of the header; nothing without a header.
    std::optional<bool> ReadMakerNoteHeader(int64_t position);
    bool ReadAt(int64_t position, void* buffer, int64_t length);
    template <class T>
    T Number(const unsigned char* bytes) const
    {
        return XpReadTiffNumber<T>(bytes, m_isBigEndian);
    }

    XpAbstractFile* m_file;
    int32_t m_kind;
    int64_t m_base;
    int64_t m_size;
    int64_t m_bytesLeft;
    int64_t m_entriesLeft = 16384; // each directory counts as one more; real files have some hundred in all
    bool m_isBigEndian = false;
    std::set<int64_t> m_positions;
};
