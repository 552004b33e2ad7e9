#include "BcPictureContent.h"

#include "BcHash.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpImageProperty.h"
#include "XpJpegSegments.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <bitset>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace {

constexpr uint16_t tagTileLengths = 325;

struct Extent
{
    int64_t position;
    int64_t length;
};
using Extents = std::vector<Extent>; // of the picture data, without all that programs write beside it

int64_t GetLength(const Extents& extents)
{
    int64_t length = 0;
    for (const Extent& extent : extents)
        length += extent.length;
    return length;
}

bool ReadAt(XpFile& file, int64_t position, std::string* bytes)
{
    return file.Seek(position) == XpOK && file.ReadExact(bytes->data(), int64_t(bytes->size())) == XpOK;
}

// JPEG files

// Whether the bytes may be coded pixels: among these, there are only a few kinds of markers.
bool IsCodedData(std::string_view bytes)
{
    constexpr std::string_view markers("\0\xC4\xDA\xDC\xDD\xFF", 6); // tables and further scans too
    for (size_t at = 0; at + 1 < bytes.size(); ++at) {
        const auto next = uint8_t(bytes[at + 1]);
        if (bytes[at] == '\xFF' && markers.find(char(next)) == markers.npos &&
            !(next >= 0xD0 && next <= 0xD7))
            return false;
    }
    return true;
}

// Finds the coded pixels, from `start` to the first end mark: later ones belong to films and further pictures
// that were appended. To read little, the search begins near the end of the file, and goes back until
// the bytes before the mark can only be pixels. When a long film follows them, it begins anew at `start`.
// Nothing when the file isn't complete.
std::optional<Extent> FindCodedPixels(XpFile& file, int64_t start)
{
    constexpr std::string_view endMark = "\xFF\xD9";
    constexpr size_t enoughToTell = 1000;
    constexpr int64_t most = 16 << 20;   // bytes in memory: several files are read at once
    constexpr int64_t longest = 1 << 30; // bytes of coded pixels, as damaged files may have no end
    const int64_t size = file.GetSize();
    std::string bytes;
    for (int64_t length = 64 << 10; length <= most && length < size - start; length *= 4) {
        bytes.resize(size_t(length));
        if (!ReadAt(file, size - length, &bytes))
            return {};
        const size_t end = bytes.find(endMark);
        if (end != bytes.npos && end >= enoughToTell && IsCodedData({bytes.data(), end}))
            return Extent{start, size - length + int64_t(end) - start};
    }
    // Each piece begins with the last byte of the one before, since the mark may lie across both.
    for (int64_t position = start; position < std::min(size, start + longest); position += most - 1) {
        bytes.resize(size_t(std::min(most, size - position)));
        if (!ReadAt(file, position, &bytes))
            return {};
        if (const size_t end = bytes.find(endMark); end != bytes.npos)
            return Extent{start, position + int64_t(end) - start};
    }
    return {};
}

// TIFF and raw files

std::vector<uint32_t> ReadNumbers(XpTiffWalker& walker, int64_t ifd, uint16_t tag, uint32_t most = 1 << 20)
{
    XpTiffWalker::Entry entry;
    const bool isFound = walker.Find(ifd, {tag, XpTiffTagLong, 1, most}, &entry);
    return isFound ? walker.ReadIntegers(entry) : std::vector<uint32_t>();
}

Extents ReadStrips(XpTiffWalker& walker, int64_t ifd)
{
    std::vector<uint32_t> offsets = ReadNumbers(walker, ifd, tagStripOffsets);
    std::vector<uint32_t> lengths = ReadNumbers(walker, ifd, tagStripLengths);
    if (offsets.empty()) {
        offsets = ReadNumbers(walker, ifd, tagTileOffsets);
        lengths = ReadNumbers(walker, ifd, tagTileLengths);
    }
    Extents strips;
    for (size_t i = 0; i < std::min(offsets.size(), lengths.size()); ++i) {
        const int64_t position = walker.At(offsets[i]);
        if (!strips.empty() && strips.back().position + strips.back().length == position)
            strips.back().length += lengths[i];
        else
            strips.push_back({position, lengths[i]});
    }
    return strips;
}

// The largest picture of the file: raw files and others hold small ones too.
Extents FindStrips(XpTiffWalker& walker)
{
    constexpr uint32_t mostPictures = 100; // each may have a million strips
    Extents largest = ReadStrips(walker, walker.GetIFD0());
    for (const uint32_t offset : ReadNumbers(walker, walker.GetIFD0(), tagSubIfds, mostPictures)) {
        Extents strips = ReadStrips(walker, walker.At(offset));
        if (GetLength(strips) > GetLength(largest))
            largest = std::move(strips);
    }
    return largest;
}

Extents FindPixels(XpFile& file)
{
    std::vector<XpJpegSegment> segments;
    if (ReadJpegSegments(&file, 0, &segments) == XpOK) {
        const int64_t start = segments.empty() ? 2 : segments.back().position + segments.back().length;
        const std::optional<Extent> pixels = FindCodedPixels(file, start);
        return pixels ? Extents{*pixels} : Extents{};
    }
    XpTiffWalker walker(&file, 0);
    Extents strips;
    if (walker.ReadHeader() == XpOK)
        strips = FindStrips(walker);
    return strips.empty() ? Extents{{0, file.GetSize()}} : strips;
}

// What was read of the picture data.
class Sample
{
public:
    void Add(const std::string& bytes)
    {
        m_hash.Add(bytes);
        for (size_t at = 0; at + sizeof(uint32_t) <= bytes.size(); at += sizeof(uint32_t)) {
            uint32_t word = 0;
            std::memcpy(&word, &bytes[at], sizeof word);
            m_words.set((word * 2654435761U) >> 16);
        }
    }
    unsigned long long GetHash() const { return m_hash.Get(); }
    // A surface of one colour repeats itself, however it is coded.
    bool IsPlain() const
    {
        constexpr size_t enoughToTell = 2048; // different words
        return m_words.count() < enoughToTell;
    }

private:
    BcHash m_hash;
    std::bitset<65536> m_words;
};

// Adds a part of the picture data, which may reach over several extents.
bool AddPiece(XpFile& file, const Extents& extents, int64_t start, int64_t length, Sample* sample)
{
    for (const Extent& extent : extents) {
        const int64_t part = std::min(length, extent.length - start);
        if (part > 0) {
            std::string bytes(size_t(part), 0);
            if (!ReadAt(file, extent.position + start, &bytes))
                return false;
            sample->Add(bytes);
            length -= part;
        }
        start = std::max<int64_t>(start - extent.length, 0);
        if (length == 0)
            return true;
    }
    return false;
}

// Hashes four pieces that are spread over the picture, each longer than a row of pixels: products on white,
// black frames and night skies are alike in most places.
XpString ReadPixels(XpFile& file, bool* isPlain)
{
    constexpr int64_t pieceLength = 64 << 10;
    constexpr int pieces = 4;
    const Extents extents = FindPixels(file);
    const int64_t length = GetLength(extents);
    Sample sample;
    if (length <= 0)
        return {};
    if (length <= pieces * pieceLength) {
        if (!AddPiece(file, extents, 0, length, &sample))
            return {};
    } else {
        for (int i = 1; i <= pieces; ++i)
            if (!AddPiece(file, extents, (length - pieceLength) / (pieces + 1) * i, pieceLength, &sample))
                return {};
    }
    XpString text;
    *isPlain = sample.IsPlain();
    text.Format("%016llx-%llx", sample.GetHash(), static_cast<unsigned long long>(length));
    return text;
}

} // namespace

BcPictureContent BcReadPictureContent(const XpString& path)
{
    BcPictureContent content;
    XpFile file(path);
    if (XpIsPipeOrDevice(path) || file.Open(XpOpenRead) != XpOK)
        return content;
    content.pixels = ReadPixels(file, &content.isPlain);
    XpImageProperty properties;
    const bool isKnown = !content.pixels.IsEmpty() && properties.Open(path);
    if (file.HasReadError() || properties.HasReadError())
        return {}; // what was read would pass for another picture
    if (!isKnown)
        return content;
    if (properties.GetDateTimeOriginal().GetYear() > 0)
        content.taken = properties.GetDateTimeOriginal().Format() + " " + properties.GetModel();
    content.subSecond = properties.GetSubSecondOriginal();
    // Raw files of the first generation aren't final: they get other samples when they are converted.
    const XpFileType type = properties.GetFileType();
    content.isFinal = type == XpFileTypePnxX || type == XpFileTypeKT2;
    return content;
}
