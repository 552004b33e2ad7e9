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

// Encodes one baseline JPEG picture at the file's position: half the colours of a row, and no segments but
// the caller's own. Every operation answers the file's error once there was one, and XpErrImageCodec for
// what the encoder refuses; nothing is to be written after that.
//
//     Start, then a WriteMarker for each segment, a WriteRow for each row, and Finish.
class XpJpegWriter
{
public:
    explicit XpJpegWriter(XpAbstractFile* file);
    ~XpJpegWriter();

    // Code tables made for this one picture take some time, and up to a third off a small file.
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
