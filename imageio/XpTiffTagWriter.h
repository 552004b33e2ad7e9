#pragma once

#include "XpTiffTagManager.h"

// Lays out a tag tree as a TIFF structure for XpTiffTagManager::Write: a header, then each directory followed
// by its values and the directories below it. XpTiffTagIFD::GetSerializedSize tells the same sizes
// beforehand, unless the tree has a maker note that must keep its place (XpTiffTagData::GetPlace): then the
// rest lies before and behind it.
class XpTiffTagWriter
{
public:
    explicit XpTiffTagWriter(bool isBigEndian) : m_isBigEndian(isBigEndian) {}

    std::vector<unsigned char> Write(const XpTiffTagDataIFD& root);

private:
    // Returns the position of the directory. `base` is what the offsets in it count from.
    int64_t WriteIFD(XpTiffTagIFD& ifd, int64_t base);
    // Reserves so many bytes and returns their position.
    int64_t Take(int64_t size);
    template <class T>
    void Put(int64_t position, T number);
    void PutValues(int64_t position, const XpTiffTagData& data);

    bool m_isBigEndian;
    std::vector<unsigned char> m_bytes;
    const XpTiffTagData* m_kept = nullptr; // the maker note that must keep its place, or null
    int64_t m_before = 0;                  // the next free position; with such a note, before it
    int64_t m_behind = 0;                  // the next free position behind the note
};
