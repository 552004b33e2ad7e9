// Reads the input as a TIFF file. Start it with a folder of small ones, such as `ppm2tiff -c none` writes.

#include "XpFileExtras.h"
#include "XpImageIoTiff.h"
#include "XpMemoryFile.h"

#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size)
{
    std::vector<char> bytes(input, input + size);
    XpMemoryFile file(bytes.data(), int64_t(size), false);
    XpImageIoTiff codec;
    XpSize stored;
    // Large pictures only cost time.
    const bool isSmall = codec.GetDimension(&file, 0, &stored) != XpOK ||
                         (stored.w >= 0 && stored.h >= 0 && int64_t{stored.w} * stored.h < 1'000'000) ||
                         int64_t{stored.w} * stored.h > int64_t{1} << 30;
    if (isSmall) {
        (void)codec.Load(&file, 0, 1, nullptr, true, true);
        (void)codec.LoadScaled(&file, 0, {16, 16}, nullptr, true, true);
        (void)codec.LoadRGB16(&file, 0, nullptr, nullptr, nullptr);
    }
    (void)XpFileExtras::Find(&file);
    (void)codec.SetOrientation(&file, 0, 1);
    return 0;
}
