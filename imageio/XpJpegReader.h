#pragma once

#include "XpResult.h"
#include "XpTypes.h"

#include <memory>

class XpAbstractFile;

// The pixels that a reader delivers, whatever colours the file holds. Inks and grey come in sRGB.
enum class XpJpegPixels
{
    RGB,
    RGBA, // alpha is 255
};

// Decodes one JPEG picture that begins at the file's position, row by row. Where the file ends too early, the
// rest of the picture is grey, or coarse in a progressive file. What can't be decoded at all gives
// XpErrImageUnsupported or XpErrImageLayout.
//
//     ReadHeader, then GetWidth and GetHeight; Start, then a ReadRow for each row.
class XpJpegReader
{
public:
    // `around`: for a thumbnail, the reader of its picture, whose colour profile counts when the thumbnail
    // has none. It must live as long as this one.
    explicit XpJpegReader(XpAbstractFile* file, XpJpegReader* around = nullptr);
    ~XpJpegReader();

    XpResult ReadHeader();
    xpint32 GetWidth() const;
    xpint32 GetHeight() const;
    bool IsInInks() const; // whether the file has printing inks (CMYK), which are converted

    // A divisor of 2, 4 or 8 decodes a smaller picture in less time. Very large pictures are decoded one at a
    // time, to save memory: Start blocks until the reader of the one before is destroyed.
    XpResult Start(XpJpegPixels pixels, xpint32 divisor = 1);
    xpint32 GetOutputWidth() const;
    xpint32 GetOutputHeight() const;
    XpResult ReadRow(unsigned char* row);
    // Whether a part of the rows that were read is missing or damaged.
    bool IsIncomplete() const;

private:
    struct Decoder;

    std::unique_ptr<Decoder> m_decoder;
};
