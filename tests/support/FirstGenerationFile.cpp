#include "FirstGenerationFile.h"

#include "DifferenceCoder.h"
#include "TagSet.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>

namespace {

// Where the camera's blocks begin.
constexpr uint32_t mainDirectory = 8;
constexpr uint32_t exifAt = 384;
constexpr uint32_t makerNoteAt = 896;
constexpr uint32_t settings = 1088;
constexpr uint32_t thumbnailDirectory = 1280;
constexpr uint32_t previews = 2048;
constexpr uint32_t sensorDataAt = 8192;

constexpr int firstSensorRow = 4;
constexpr int lastRow = 2603;
constexpr int firstColumn = 4;
constexpr int lastColumn = 3883;

void PutText(ByteWriter& writer, size_t place, std::string_view text)
{
    writer.PadTo(place);
    writer.PutBytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
}

void PutRational(ByteWriter& writer, size_t place, int numerator, int denominator)
{
    writer.PadTo(place);
    writer.Put32(static_cast<uint32_t>(numerator));
    writer.Put32(static_cast<uint32_t>(denominator));
}

void Put16s(ByteWriter& writer, std::initializer_list<int> values)
{
    for (const int value : values)
        writer.Put16(static_cast<uint32_t>(value));
}

// The camera takes some seconds for a file.
std::string GetTime(const FirstGenerationFile& file, int secondsLater)
{
    std::string text = file.dateTime;
    text.back() = static_cast<char>(text.back() + secondsLater);
    return text;
}

void PutMainDirectory(ByteWriter& writer, const FirstGenerationFile& file, uint32_t sensorPlace)
{
    TagSet main;
    main.Set(256, TagType::Long, {3880});
    main.Set(257, TagType::Long, {2600});
    main.Set(259, TagType::Short, {6});
    main.SetPlace(270, TagType::Ascii, 32, 256);
    main.SetPlace(271, TagType::Ascii, 16, 288);
    main.SetPlace(272, TagType::Ascii, 16, 304);
    main.Set(274, TagType::Short, {file.orientation});
    main.SetPlace(282, TagType::Rational, 1, 320);
    main.SetPlace(283, TagType::Rational, 1, 328);
    main.Set(296, TagType::Short, {2});
    main.SetPlace(305, TagType::Ascii, 16, 336);
    main.SetPlace(306, TagType::Ascii, 20, 352);
    main.SetPlace(330, TagType::Long, 1, sensorPlace);
    main.SetPlace(513, TagType::Long, 1, previews);
    main.Set(514, TagType::Long, {static_cast<int64_t>(file.preview.size())});
    main.SetPlace(34665, TagType::Long, 1, exifAt);
    main.SetPlace(50740, TagType::Byte, 4, settings);
    if (!file.owner.empty())
        main.SetPlace(315, TagType::Ascii, static_cast<uint32_t>(file.owner.size() + 1), 372);
    main.Write(writer, mainDirectory, thumbnailDirectory);
    PutText(writer, 256, "TEST IMAGE DESCRIPTION");
    PutText(writer, 288, "QUOR");
    PutText(writer, 304, "KPRX-B200");
    PutRational(writer, 320, 72, 1);
    PutRational(writer, 328, 72, 1);
    PutText(writer, 336, "KPRX-B200 v1.00");
    PutText(writer, 352, GetTime(file, 0));
    PutText(writer, 372, file.owner);
}

void PutExif(ByteWriter& writer, const FirstGenerationFile& file)
{
    TagSet exif;
    exif.SetPlace(0x829A, TagType::Rational, 1, 768);
    exif.SetPlace(0x829D, TagType::Rational, 1, 776);
    exif.Set(0x8822, TagType::Short, {2});
    exif.Set(0x8827, TagType::Short, {file.isoSpeed});
    exif.Set(0x9000, TagType::Undefined, {'0', '2', '2', '1'});
    exif.SetPlace(0x9003, TagType::Ascii, 20, 784);
    exif.SetPlace(0x9004, TagType::Ascii, 20, 804);
    exif.Set(0x9101, TagType::Undefined, {1, 2, 3, 0});
    exif.SetPlace(0x9102, TagType::Rational, 1, 824);
    exif.SetPlace(0x9204, TagType::SRational, 1, 832);
    exif.SetPlace(0x9205, TagType::Rational, 1, 840);
    exif.Set(0x9207, TagType::Short, {5});
    exif.Set(0x9208, TagType::Short, {0});
    exif.Set(0x9209, TagType::Short, {16});
    exif.SetPlace(0x920A, TagType::Rational, 1, 848);
    exif.SetPlace(0x927C, TagType::Undefined, 142, makerNoteAt);
    exif.Set(0xA000, TagType::Undefined, {'0', '1', '0', '0'});
    exif.Set(0xA001, TagType::Short, {1});
    exif.Set(0xA002, TagType::Long, {3880});
    exif.Set(0xA003, TagType::Long, {2600});
    exif.Set(0xA005, TagType::Long, {0});
    exif.Set(0xA300, TagType::Undefined, {3});
    exif.Set(0xA301, TagType::Undefined, {1});
    exif.Set(0xA401, TagType::Short, {0});
    exif.Set(0xA402, TagType::Short, {1});
    exif.Set(0xA403, TagType::Short, {1});
    exif.Set(0xA406, TagType::Short, {0});
    exif.Set(0xA408, TagType::Short, {2});
    exif.Set(0xA409, TagType::Short, {1});
    exif.Set(0xA40A, TagType::Short, {0});
    if (!file.owner.empty())
        exif.SetPlace(0x9286, TagType::Undefined, static_cast<uint32_t>(file.owner.size()), 856);
    writer.PadTo(exifAt);
    exif.Write(writer, exifAt);
    PutRational(writer, 768, 1, 125);
    PutRational(writer, 776, 56, 10);
    PutText(writer, 784, GetTime(file, 1));
    PutText(writer, 804, GetTime(file, 2));
    PutRational(writer, 824, 8, 1);
    PutRational(writer, 832, -3, 10);
    PutRational(writer, 840, 30, 10);
    PutRational(writer, 848, 500, 10);
    PutText(writer, 856, file.owner);
}

void PutMakerNote(ByteWriter& writer)
{
    TagSet makerNote;
    makerNote.Set(0x2000, TagType::Undefined, {1});
    for (uint16_t tag = 0xB021; tag <= 0xB028; ++tag)
        makerNote.Set(tag, TagType::Long, {tag - 0xB021 + 21});
    makerNote.Set(0xB029, TagType::Long, {19});
    PutText(writer, makerNoteAt, "any header!");
    writer.PadTo(makerNoteAt + 12);
    makerNote.Write(writer, makerNoteAt + 12);
}

// An even older format: marker, length and content, three times.
void PutSettings(ByteWriter& writer, const FirstGenerationFile& file)
{
    PutText(writer, settings, std::string_view("\0MRI", 4));
    writer.Put32(144);
    PutText(writer, writer.Size() + 32, std::string_view("\0WBG", 4));
    writer.Put32(12);
    Put16s(writer, {file.gainScale, 0, file.gains[0], file.gains[1], file.gains[2], file.gains[3]});
    PutText(writer, writer.Size(), std::string_view("\0RIF", 4));
    writer.Put32(84);
    const int picture[] = {0, file.saturation,      file.contrast, file.sharpness, file.whiteBalanceMode,
                           0, file.sensitivityCode, file.colorMode};
    for (const int setting : picture)
        writer.Bytes().push_back(static_cast<uint8_t>(setting));
    Put16s(writer, {300, 700, 420, 360, 440, 350, 410, 600, 400, 380,
                    520, 330, 430, 370, 500, 340, 450, 320, 460, 310});
}

void PutThumbnailDirectory(ByteWriter& writer, const FirstGenerationFile& file)
{
    TagSet small;
    small.Set(254, TagType::Long, {1});
    small.Set(259, TagType::Short, {6});
    small.SetPlace(271, TagType::Ascii, 16, 1424);
    small.SetPlace(272, TagType::Ascii, 16, 1440);
    small.Set(274, TagType::Short, {file.orientation});
    small.SetPlace(282, TagType::Rational, 1, 1456);
    small.SetPlace(283, TagType::Rational, 1, 1464);
    small.Set(296, TagType::Short, {2});
    small.SetPlace(306, TagType::Ascii, 20, 1472);
    small.SetPlace(513, TagType::Long, 1, previews + static_cast<uint32_t>(file.preview.size()));
    small.Set(514, TagType::Long, {static_cast<int64_t>(file.thumbnail.size())});
    writer.PadTo(thumbnailDirectory);
    small.Write(writer, thumbnailDirectory);
    PutText(writer, 1424, "QUOR");
    PutText(writer, 1440, "KPRX-B200");
    PutRational(writer, 1456, 72, 1);
    PutRational(writer, 1464, 72, 1);
    PutText(writer, 1472, GetTime(file, 3));
}

} // namespace

std::vector<uint8_t> EncodeScene(const SensorScene& scene)
{
    DifferenceCoder coder;
    for (int i = 0; i < 2608; ++i)
        coder.AddValue(1000);
    for (int column = lastColumn; column >= firstColumn; --column) {
        for (int firstRow : {firstSensorRow, firstSensorRow + 1}) {
            for (int row = firstRow; row <= lastRow; row += 2)
                coder.AddValue(scene(row, column));
            for (int i = 0; i < 4; ++i)
                coder.AddDifference(1);
        }
    }
    return coder.Finish();
}

FirstGenerationFile FirstGenerationFile::Small()
{
    DifferenceCoder coder;
    for (int i = 0; i < 2700; ++i)
        coder.AddValue(1000);
    FirstGenerationFile file;
    file.sensorData = coder.Finish();
    return file;
}

std::vector<uint8_t> FirstGenerationFile::StandIn(int first, int count)
{
    std::vector<uint8_t> bytes;
    for (int i = first; i < first + count; ++i)
        bytes.push_back(static_cast<uint8_t>(7 * i + 1));
    return bytes;
}

std::vector<uint8_t> FirstGenerationFile::Bytes() const
{
    const auto previewsEnd = static_cast<uint32_t>(previews + preview.size() + thumbnail.size());
    const uint32_t sensorPlace = std::max(sensorDataAt, (previewsEnd + 15) & ~15U);
    ByteWriter writer(false);
    PutText(writer, 0, "II*");
    writer.PadTo(4);
    writer.Put32(mainDirectory);
    PutMainDirectory(writer, *this, sensorPlace);
    PutExif(writer, *this);
    PutMakerNote(writer);
    PutSettings(writer, *this);
    PutThumbnailDirectory(writer, *this);
    writer.PadTo(previews);
    writer.PutBytes(preview.data(), preview.size());
    writer.PutBytes(thumbnail.data(), thumbnail.size());
    writer.PadTo(sensorPlace);
    writer.PutBytes(sensorData.data(), sensorData.size());
    return std::move(writer.Bytes());
}

bool FirstGenerationFile::Save(const std::string& path) const
{
    return SaveBytes(path, Bytes());
}
