#pragma once

#include "XpTiffTagManager.h"

// Lays out a tag tree as a TIFF structure for XpTiffTagManager::Write: a header, then each directory
// followed by its values and the directories below it. XpTiffTagIFD::GetSerializedSize tells the same
// sizes beforehand.
class XpTiffTagWriter
{
public:
    explicit XpTiffTagWriter(bool isBigEndian) : m_isBigEndian(isBigEndian) {}

    std::vector<unsigned char> Write(const XpTiffTagDataIFD& root);

private:
    using Bytes = std::vector<unsigned char>;

    void WriteIFD(Bytes& out, XpTiffTagIFD& ifd, int64_t offset, int64_t next);
    template <class T>
    void Put(Bytes& out, T number) const;
    void PutValues(Bytes& out, const XpTiffTagData& data, int64_t size) const;

    bool m_isBigEndian;
};
