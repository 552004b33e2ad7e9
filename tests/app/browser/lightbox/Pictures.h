#pragma once

#include "PictureFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"

// Small files that the lightbox shows.

// Dark on the left, bright on the right.
inline std::vector<uint8_t> MakeJpeg(int width, int height, int orientation = 1)
{
    std::vector<uint8_t> rgb;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            rgb.insert(rgb.end(), 3, uint8_t(x < width / 2 ? 20 : 220));
    PictureInformation information;
    information.orientation = orientation;
    return EncodeJpeg(rgb, width, height, 95, information);
}

inline XpString WriteJpeg(const ScratchFolder& folder, const char* name, int width, int height,
                          int orientation = 1)
{
    const std::vector<uint8_t> bytes = MakeJpeg(width, height, orientation);
    return folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// A raw file with a preview.
inline RawFile MakeRaw(int width = 560, int height = 528)
{
    RawFile file(MakeVariedOptions(width, height));
    file.AddPreviews(MakeJpeg(width / 2, height / 2), width / 2, height / 2, MakeJpeg(16, 12));
    return file;
}

inline XpString WriteRaw(const ScratchFolder& folder, const char* name, RawFile file = MakeRaw())
{
    const XpString path = folder / name;
    return file.Save(path.c_str()) ? path : XpString();
}
