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

// Decodes one JPEG picture that begins at the file's position, row by row. A picture that is cut short
// comes out with a grey rest; what can't be decoded at all gives XpErrImageUnsupported.
//
//     ReadHeader, then GetWidth and GetHeight; Start, then a ReadRow for each row.
class XpJpegReader
{
public:
    // `around`: the picture whose thumbnail this is. It lives as long, and its profile counts for both.
    explicit XpJpegReader(XpAbstractFile* file, XpJpegReader* around = nullptr);
    ~XpJpegReader();

    XpResult ReadHeader();
    xpint32 GetWidth() const;
    xpint32 GetHeight() const;
    bool IsInInks() const; // which become red, green and blue

    // A divisor of 2, 4 or 8 decodes a smaller picture in much less time. Of pictures that fill the memory,
    // one is decoded at a time: this waits until the reader of the one before is gone.
    XpResult Start(XpJpegPixels pixels, xpint32 divisor = 1);
    xpint32 GetOutputWidth() const;
    xpint32 GetOutputHeight() const;
    XpResult ReadRow(unsigned char* row);
    // Whether a part of the rows that were read is missing or damaged. What the file doesn't hold is grey.
    bool IsIncomplete() const;

private:
    struct Decoder;

    std::unique_ptr<Decoder> m_decoder;
};
