#pragma once

#include "XpAbstractFile.h"
#include "XpTiffTagData.h"

#include <utility>
#include <vector>

// Finds single tags in the TIFF structure of a file without reading the rest: for changes in place and for
// quick looks at many files. Positions count from the start of the file.
class XpTiffWalker
{
public:
    struct Wanted
    {
        uint16_t tag;
        uint16_t type; // any type of whole numbers matches all the others, too
        uint32_t minCount = 1;
        uint32_t maxCount = 1;
    };

    struct Entry
    {
        uint16_t type;
        uint32_t count;
        int64_t fieldAt; // the position of its value field
        uint32_t value;  // that field as a number: an offset when the values don't fit in
    };

    struct MakerNote
    {
        int64_t position;
        bool hasHeader;
        int8_t headerByte; // byte 10 of the header; above 0, the note is left alone

        int64_t GetIFD() const { return position + (hasHeader ? 12 : 0); }
        bool IsPatchable() const { return hasHeader && headerByte <= 0; }
    };

    XpTiffWalker(XpAbstractFile* file, int64_t header)
        : m_file(file), m_header(header), m_size(file->GetSize())
    {
    }

    // Finds IFD0; XpErrImageUnsupported when this is no TIFF structure.
    XpResult ReadHeader();
    int32_t GetOrder() const { return m_order; }
    int64_t GetIFD0() const { return m_ifd0; }
    int64_t At(uint32_t offset) const { return m_header + offset; }
    // The directory chained to this one. 0 in *next when there is none; XpErrImageUnsupported when it lies
    // outside the file.
    XpResult FindNextIFD(int64_t ifd, int64_t* next);
    XpResult FindIFD1(int64_t* ifd1) { return FindNextIFD(m_ifd0, ifd1); }
    // All directories of a TIFF file that may have pictures: the first, those below it, and those chained to
    // it.
    std::vector<int64_t> FindPages();
    // Finds the directory of the opened picture: the first, unless that has only a small copy of another.
    int64_t FindPicture();
    // IsPage: whether a directory has a picture of its own, not a small copy of another one. IsMask: whether
    // it tells where another picture is transparent.
    bool IsPage(int64_t ifd);
    bool IsMask(int64_t ifd);

    // Finds the first entry that is as wanted and whose values begin inside the file.
    bool Find(int64_t ifd, const Wanted& wanted, Entry* found);
    // Finds all such entries: when two have the same tag, some readers take the first and some the last.
    std::vector<Entry> FindAll(int64_t ifd, const Wanted& wanted);
    // The first entry of the tag, whatever it holds.
    bool Find(int64_t ifd, uint16_t tag, Entry* found);
    // 0 when there is none.
    int64_t FindExifIFD();
    // Whether one of the two headers that maker notes can have stands there.
    bool HasMakerNoteHeader(int64_t position);
    bool FindMakerNote(MakerNote* note);

    // A whole number of any type; 0 when there is none. Writing keeps the type.
    uint32_t ReadInteger(const Entry& entry, uint32_t index = 0);
    // All whole numbers of an entry; none when one lies outside the file.
    std::vector<uint32_t> ReadIntegers(const Entry& entry);
    XpResult WriteInteger(const Entry& entry, uint32_t value);
    // A text of up to 30 bytes; empty when it is longer or can't be read.
    XpString ReadText(const Entry& entry);

    bool ReadAt(int64_t position, void* bytes, int64_t length);
    XpResult WriteAt(int64_t position, const void* bytes, int64_t length);
    template <class T>
    bool ReadNumber(int64_t position, T* number);

private:
    // The entries that can be understood; none when this is no directory.
    std::vector<std::pair<uint16_t, Entry>> ReadDirectory(int64_t ifd);
    bool IsWanted(const Wanted& wanted, uint16_t tag, const Entry& entry) const;
    int64_t FindValues(const Entry& entry) const;
    uint32_t ReadPageKind(int64_t ifd);

    XpAbstractFile* m_file;
    int64_t m_header;
    int64_t m_size;
    int64_t m_ifd0 = 0;
    int32_t m_order = XpByteOrderBigEndian;
};

template <class T>
bool XpTiffWalker::ReadNumber(int64_t position, T* number)
{
    if (m_file->Seek(position) != XpOK)
        return false;
    if constexpr (sizeof(T) == 2)
        return m_file->ReadUInt16(number, m_order) == XpOK;
    else
        return m_file->ReadUInt32(number, m_order) == XpOK;
}
