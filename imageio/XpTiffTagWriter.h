#pragma once

#include "XpTiffTagManager.h"

// Lays out a tag tree as a TIFF structure for XpTiffTagManager::Write: a header, then each directory
// followed by its values and the directories below it. XpTiffTagIFD::GetSerializedSize tells the same
// sizes beforehand, unless the tree holds a camera's own record that must stay where it was: then the rest
// lies before and behind it.
class XpTiffTagWriter
{
public:
    explicit XpTiffTagWriter(bool isBigEndian) : m_isBigEndian(isBigEndian) {}

    std::vector<unsigned char> Write(const XpTiffTagDataIFD& root);

private:
    // Answers where the directory lies. `base` is what the offsets in it count from.
    int64_t WriteIFD(XpTiffTagIFD& ifd, int64_t base);
    // Finds room for so many bytes and answers where.
    int64_t Take(int64_t size);
    template <class T>
    void Put(int64_t position, T number);
    void PutValues(int64_t position, const XpTiffTagData& data);

    bool m_isBigEndian;
    std::vector<unsigned char> m_bytes;
    const XpTiffTagData* m_kept = nullptr; // the record that stays
    int64_t m_before = 0;                  // the next free places before and behind it
    int64_t m_behind = 0;
};
