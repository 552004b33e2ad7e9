#include "PictureFile.h"

#include "TagSet.h"
#include "XpJpegWriter.h"
#include "XpMemoryFile.h"

#include <algorithm>

namespace {

TagSet DescribePicture(const PictureInformation& information)
{
    TagSet tags;
    tags.SetText(271, "QUOR");
    tags.SetText(272, information.model);
    tags.Set(274, TagType::Short, {information.orientation});
    tags.Set(282, TagType::Rational, {350, 1});
    tags.Set(283, TagType::Rational, {350, 1});
    tags.Set(296, TagType::Short, {2});
    tags.SetText(306, information.dateTime);
    tags.SetPlace(34665, TagType::Long, 1, 0);
    return tags;
}

TagSet DescribeShot(const PictureInformation& information, int width, int height)
{
    TagSet tags;
    tags.Set(0x9000, TagType::Undefined, {'0', '2', '2', '1'});
    tags.SetText(0x9003, information.dateTime);
    tags.SetText(0x9004, information.dateTime);
    if (!information.subSecond.empty())
        tags.SetText(0x9291, information.subSecond);
    tags.Set(0xA001, TagType::Short, {1});
    tags.Set(0xA002, TagType::Long, {width});
    tags.Set(0xA003, TagType::Long, {height});
    return tags;
}

constexpr uint32_t headerPlace = 8;

void PutHeader(ByteWriter& writer)
{
    writer.Put16(0x4949);
    writer.Put16(42);
    writer.Put32(headerPlace);
}

void PutThumbnail(ByteWriter& writer, uint32_t place, const std::vector<uint8_t>& thumbnail)
{
    TagSet tags;
    tags.Set(259, TagType::Short, {6});
    tags.Set(513, TagType::Long, {0});
    tags.Set(514, TagType::Long, {static_cast<int64_t>(thumbnail.size())});
    tags.Set(513, TagType::Long, {place + tags.Size()});
    tags.Write(writer, place);
    writer.PutBytes(thumbnail.data(), thumbnail.size());
}

} // namespace

std::vector<uint8_t> EncodeJpeg(const std::vector<uint8_t>& rgb, int width, int height, int quality,
                                const PictureInformation& information)
{
    TagSet header = DescribePicture(information);
    const uint32_t shotPlace = headerPlace + header.Size();
    header.Locate(34665, shotPlace);
    ByteWriter exif(false);
    for (const uint8_t byte : {'E', 'x', 'i', 'f', '\0', '\0'})
        exif.Bytes().push_back(byte);
    PutHeader(exif);
    const TagSet shot = DescribeShot(information, width, height);
    const uint32_t thumbnailPlace = information.thumbnail.empty() ? 0 : shotPlace + shot.Size();
    header.Write(exif, headerPlace, thumbnailPlace);
    shot.Write(exif, shotPlace);
    if (thumbnailPlace)
        PutThumbnail(exif, thumbnailPlace, information.thumbnail);

    // Readers look for the information right behind the first marker, where the writer puts it.
    XpMemoryFile file;
    XpJpegWriter jpeg(&file);
    XpResult result = jpeg.Start(XpJpegInput::RGBX, width, height, quality);
    if (result == XpOK)
        result = jpeg.WriteMarker(0xE1, exif.Bytes());
    std::vector<uint8_t> row(static_cast<size_t>(width) * 4);
    for (int y = 0; y < height && result == XpOK; ++y) {
        const uint8_t* pixel = &rgb[static_cast<size_t>(y) * width * 3];
        for (int x = 0; x < width; ++x, pixel += 3)
            std::copy_n(pixel, 3, &row[static_cast<size_t>(x) * 4]);
        result = jpeg.WriteRow(row.data());
    }
    if (result == XpOK)
        result = jpeg.Finish();
    if (result != XpOK)
        return {};
    return {file.GetBuffer(), file.GetBuffer() + file.GetSize()};
}

std::vector<uint8_t> EncodeTiff(const std::vector<uint8_t>& rgb, int width, int height,
                                const PictureInformation& information)
{
    TagSet header = DescribePicture(information);
    header.Set(256, TagType::Long, {width});
    header.Set(257, TagType::Long, {height});
    header.Set(258, TagType::Short, {8, 8, 8});
    header.Set(259, TagType::Short, {1});
    header.Set(262, TagType::Short, {2});
    header.SetPlace(273, TagType::Long, 1, 0);
    header.Set(277, TagType::Short, {3});
    header.Set(278, TagType::Long, {height});
    header.Set(279, TagType::Long, {static_cast<int64_t>(rgb.size())});
    header.Set(284, TagType::Short, {1});
    const TagSet shot = DescribeShot(information, width, height);
    const uint32_t shotPlace = headerPlace + header.Size();
    header.Locate(34665, shotPlace);
    header.Locate(273, shotPlace + shot.Size());

    ByteWriter writer(false);
    PutHeader(writer);
    header.Write(writer, headerPlace);
    shot.Write(writer, shotPlace);
    writer.PutBytes(rgb.data(), rgb.size());
    return std::move(writer.Bytes());
}
