#pragma once

#include "PictureFile.h"
#include "RawFile.h"
#include "WaitFor.h"
#include "XpJpegWriter.h"
#include "XpMemoryFile.h"

#include <string>

// A small JPEG picture as cameras store it inside their files, without information of its own.
inline std::vector<uint8_t> MakeThumbnail()
{
    const std::vector<uint8_t> row(size_t{160} * 4, 128);
    XpMemoryFile file;
    XpJpegWriter jpeg(&file);
    XpResult result = jpeg.Start(XpJpegInput::RGBX, 160, 120, 80);
    for (int y = 0; y < 120 && result == XpOK; ++y)
        result = jpeg.WriteRow(row.data());
    if (result != XpOK || jpeg.Finish() != XpOK)
        return {};
    return {file.GetBuffer(), file.GetBuffer() + file.GetSize()};
}

// A grey JPEG file.
inline std::string MakeJpeg(int width, int height, int orientation = 1, bool hasThumbnail = true)
{
    PictureInformation information{.orientation = orientation};
    if (hasThumbnail)
        information.thumbnail = MakeThumbnail();
    const std::vector<uint8_t> grey(size_t(width) * size_t(height) * 3, 128);
    const std::vector<uint8_t> jpeg = EncodeJpeg(grey, width, height, 80, information);
    return {jpeg.begin(), jpeg.end()};
}

// A raw file with previews, and a place for stars.
inline std::string MakeRaw()
{
    constexpr uint16_t tagOrientation = 274;
    constexpr uint16_t tagRating = 0x2002;
    const std::vector<uint8_t> grey(size_t{320} * 240 * 3, 128);
    RawFile raw({});
    raw.AddPreviews(EncodeJpeg(grey, 320, 240, 80), 320, 240, EncodeJpeg(grey, 160, 120, 80));
    raw.header.Set(tagOrientation, TagType::Short, {1});
    raw.thumbnail.Set(tagOrientation, TagType::Short, {1});
    raw.makerNote.Set(tagRating, TagType::Long, {0});
    const std::vector<uint8_t> bytes = raw.Bytes();
    return {bytes.begin(), bytes.end()};
}
