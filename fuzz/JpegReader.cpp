// Reads the input as a JPEG file, and writes a TIFF and a JPEG file with all that it holds beside its pixels.
// Start it with a folder of small ones, such as `cjpeg` writes.

#include "XpExport.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageIoTiff.h"
#include "XpJpegTrailer.h"
#include "XpMemoryFile.h"

#include <cstdlib>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size)
{
    std::vector<char> bytes(input, input + size);
    XpMemoryFile file(bytes.data(), int64_t(size), false);
    XpImageIoJpeg codec;
    XpSize stored;
    if (codec.GetDimension(&file, 0, &stored) == XpOK) {
        // Large pictures only cost time.
        const bool isSmall = int64_t{stored.w} * stored.h < 1'000'000;
        if (isSmall)
            (void)codec.Load(&file, 0, size % 2 ? 1 : 2, nullptr, true, true);
    }
    (void)codec.LoadThumbnail(&file, 0);
    (void)codec.GetICCProfile(&file, 0);
    (void)codec.GetAvailableDimension(&file, 0, &stored);
    (void)codec.SetOrientation(&file, 0, 1);

    XpPixmapRGB8 picture;
    XpPixmapYCbCr8 forJpeg; // of a shape whose preview is small
    XpMemoryFile output, jpeg;
    XpRect crop, jpegCrop;
    auto tags = codec.GetTiffTagManager(&file, 0);
    XpForeignSegments segments = ReadForeignSegments(&file, 0);
    if (size % 2)
        ForgetPictures(&tags, &segments);
    if (picture.CreateZeroed(16, 16) != XpOK ||
        XpImageIoTiff(false, 8, "fuzz")
                .Save(&picture, tags, &output, nullptr, &crop, 0, nullptr, nullptr, segments) != XpOK ||
        !XpImageIoTiff().Load(&output, 0, 1, nullptr, true, true))
        std::abort();
    (void)AppendJpegTrailer(&file, &output, nullptr);
    if (forJpeg.CreateZeroed(1600, 2) != XpOK ||
        XpImageIoJpegYCbCr(false, 80, "fuzz")
                .Save(&forJpeg, tags, &jpeg, nullptr, &jpegCrop, 0, nullptr, false, nullptr, segments) !=
            XpOK ||
        !codec.Load(&jpeg, 0, 1, nullptr, true, true))
        std::abort();
    return 0;
}
