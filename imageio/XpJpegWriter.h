#pragma once

#include "XpResult.h"
#include "XpTypes.h"

#include <memory>
#include <span>

class XpAbstractFile;

// The pixels that a writer is given.
enum class XpJpegInput
{
    YCbCr,
    RGBX, // the fourth byte means nothing
};

// Encodes one baseline JPEG picture at the file's position, with half the colour resolution across (4:2:2)
// and no segments but the caller's own. An operation that fails returns the file's error, or XpErrImageCodec
// for what the encoder refuses; nothing may be written after that.
//
//     Start, then a WriteMarker for each segment, a WriteRow for each row, and Finish.
class XpJpegWriter
{
public:
    explicit XpJpegWriter(XpAbstractFile* file);
    ~XpJpegWriter();

    // `hasOwnTables`: code tables made for this picture take longer, and save up to a third of a small file.
    XpResult Start(XpJpegInput input, xpint32 width, xpint32 height, int quality, bool hasOwnTables = false);
    // A segment of 65,533 bytes at most, with the second byte of its marker.
    XpResult WriteMarker(int marker, std::span<const unsigned char> bytes);
    XpResult WriteRow(const unsigned char* row);
    // Flushes the file too.
    XpResult Finish();

private:
    struct Encoder;

    std::unique_ptr<Encoder> m_encoder;
};
