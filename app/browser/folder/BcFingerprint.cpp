#include "BcFingerprint.h"

#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpImageProperty.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <ctime>
#include <string>

namespace {

constexpr uint16_t tagStripOffsets = 273;
constexpr uint16_t tagStripLengths = 279;
constexpr uint16_t tagSubIfds = 330;
constexpr int64_t longestPiece = 16 << 10;

// The number in the middle of a list; 0 when there is none. Those of other types don't count: the
// fingerprints that are stored were made without them.
int64_t ReadMiddle(XpTiffWalker& walker, int64_t ifd, uint16_t tag)
{
    XpTiffWalker::Entry entry;
    const bool isFound = walker.Find(ifd, {tag, XpTiffTagLong, 1, UINT32_MAX}, &entry);
    return isFound && entry.type == XpTiffTagLong ? walker.ReadInteger(entry, entry.count / 2) : 0;
}

struct Piece
{
    int64_t position;
    int64_t length;
};

// From the middle of the picture, where no frame and no night sky is. In a JPEG file the tags come first, so
// its end holds only pixels.
Piece FindPixels(XpFile& file)
{
    const int64_t size = file.GetSize();
    XpTiffWalker walker(&file, 0);
    if (walker.ReadHeader() == XpOK) {
        XpTiffWalker::Entry samples; // of a raw file
        const bool isRaw = walker.Find(walker.GetIFD0(), {tagSubIfds, XpTiffTagLong}, &samples) &&
                           samples.type == XpTiffTagLong;
        const int64_t ifd = isRaw ? walker.At(samples.value) : walker.GetIFD0();
        const int64_t strip = ReadMiddle(walker, ifd, tagStripOffsets);
        const int64_t half = ReadMiddle(walker, ifd, tagStripLengths) / 2;
        if (strip > 0 && half > 0 && strip + half < size)
            return {strip + half, std::min(half, longestPiece)};
    }
    const int64_t length = std::min(size, longestPiece);
    return {size - length, length};
}

// Of bytes that nobody forges. The same on every computer.
XpString Hash(const std::string& bytes)
{
    uint64_t hash = 14695981039346656037U;
    for (const char byte : bytes)
        hash = (hash ^ uint8_t(byte)) * 1099511628211U;
    XpString text;
    text.Format("%016llx", static_cast<unsigned long long>(hash));
    return text;
}

} // namespace

XpString BcReadPixels(const XpString& path)
{
    XpFile file(path);
    if (XpIsPipeOrDevice(path) || file.Open(XpOpenRead) != XpOK)
        return {};
    const Piece piece = FindPixels(file);
    std::string bytes(size_t(std::max<int64_t>(piece.length, 0)), 0);
    const bool isRead =
        file.Seek(piece.position) == XpOK && file.ReadExact(bytes.data(), piece.length) == XpOK;
    return isRead ? Hash(bytes) : XpString();
}

BcFingerprint BcReadFingerprint(const XpString& path)
{
    BcFingerprint picture{XpGetFileState(path),   BcReadPixels(path), "", "",
                          XpGetWritingTime(path), std::time(nullptr)};
    XpImageProperty properties;
    if (picture.content.IsEmpty() || !properties.Open(path))
        return picture;
    if (properties.GetDateTimeOriginal().GetYear() > 0)
        picture.taken = properties.GetDateTimeOriginal().Format() + " " + properties.GetModel();
    // Nobody edits the samples of a raw file. Only those of the first generation are converted.
    const XpFileType type = properties.GetFileType();
    const bool isFinal = type == XpFileTypePnxX || type == XpFileTypeKT2;
    picture.frame = isFinal ? picture.content : properties.GetSubSecondOriginal();
    return picture;
}
