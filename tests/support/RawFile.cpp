#include "RawFile.h"

#include "KeyStream.h"
#include "RawPacking.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

constexpr uint32_t headerPlace = 8;
constexpr int64_t one = 1024;

uint32_t RoundUp(uint32_t size, uint32_t step)
{
    return (size + step - 1) / step * step;
}

std::vector<uint8_t> Pack(const RawFileOptions& options)
{
    switch (options.packing) {
    case 1:
        return PackPairs12(options.mosaic);
    case 2:
        return PackBlocks(options.mosaic);
    case 3:
        return PackDifferences(options.mosaic, options.width, options.height);
    default:
        return PackPlain16(options.mosaic, options.bigEndian);
    }
}

std::vector<int64_t> Curve(int slope, int64_t highest)
{
    std::vector<int64_t> points(512);
    for (int i = 0; i < 512; ++i)
        points[i] = std::min<int64_t>(int64_t{slope} * i, highest);
    return points;
}

} // namespace

RawFile::RawFile(RawFileOptions options) : m_options(std::move(options))
{
    const size_t count = static_cast<size_t>(m_options.width) * m_options.height;
    if (m_options.mosaic.empty())
        m_options.mosaic.assign(count, 4096);
    m_samples = Pack(m_options);
    m_options.mosaic = {};

    DescribeSensor();
    DescribeCamera();
}

void RawFile::DescribeSensor()
{
    header.SetPlace(330, TagType::Long, 1, 0);
    header.SetPlace(34665, TagType::Long, 1, 0);
    header.SetPlace(50740, TagType::Byte, 4, 0);

    raw.Set(256, TagType::Long, {m_options.width});
    raw.Set(257, TagType::Long, {m_options.height});
    raw.Set(259, TagType::Short, {m_options.packing == 0 ? 1 : 32767});
    raw.SetPlace(273, TagType::Long, 1, 0);
    raw.Set(279, TagType::Long, {static_cast<int64_t>(m_samples.size())});
    raw.Set(33421, TagType::Short, {2, 2});
    raw.Set(33422, TagType::Byte, {m_options.pattern.begin(), m_options.pattern.end()});
    raw.Set(0x7000, TagType::Short, {m_options.packing});
    raw.Set(0x7001, TagType::Short, {m_options.bigEndian ? 0 : 1});
    if (m_options.packing == 2) {
        raw.Set(0x7010, TagType::Short, {std::begin(kneeThresholds), std::end(kneeThresholds)});
        raw.Set(0x7011, TagType::Short, {std::begin(kneeOffsets), std::end(kneeOffsets)});
    }

    exif.SetPlace(37500, TagType::Undefined, 0, 0);
    const int generation = m_options.formatVersion >> 12;
    makerNote.Set(0xB000, TagType::Byte, {generation, m_options.formatVersion >> 4 & 15, 0, 0});
    makerNote.Set(0xB001, TagType::Short, {m_options.modelId});

    information.SetPlace(0x7200, TagType::Long, 1, 0);
    information.SetPlace(0x7201, TagType::Long, 1, 0);
    information.Set(0x7220, TagType::Short, {1});
    information.SetPlace(0x7221, TagType::Undefined, 4, m_options.key);
}

void RawFile::DescribeCamera()
{
    camera.Set(0x74C3, TagType::Short, {0, 0, m_options.width, m_options.height});
    camera.Set(0x74C6, TagType::Short, {1});
    camera.Set(0x7771, TagType::Short, {1});

    camera.Set(0x7310, TagType::Short, {0, 0, 0, 0});
    // 14 bits at full scale become 8191.
    camera.Set(0x7311, TagType::Short, {256});
    camera.Set(0x7312, TagType::SShort, {one, one, one, one});
    camera.Set(0x7313, TagType::SShort, {one, one, one, one});
    camera.Set(0x7314, TagType::SShort, {one, one, one});
    camera.Set(0x7315, TagType::SShort, {one, one, one});

    camera.Set(0x7800, TagType::SShort, {one, 0, 0, 0, one, 0, 0, 0, one});
    camera.Set(0x7801, TagType::SShort, {19, 38, 7});
    camera.Set(0x7802, TagType::SShort, Curve(2, 1022));
    camera.Set(0x7803, TagType::SShort, Curve(4, 1023));
    camera.Set(0x7804, TagType::SShort, {0, 0, 0});
    for (const uint16_t tag : {0x7841, 0x7842})
        camera.Set(tag, TagType::SShort, {-167, -346, -167, -346, 512, 512, 512, 512});
    camera.Set(0x7882, TagType::SShort, {16384});
    for (const uint16_t tag : {0x7883, 0x7884, 0x7885})
        camera.Set(tag, TagType::SShort, {16383});

    camera.Set(0x78B8, TagType::Short, {256});
    camera.Set(0x78B9, TagType::Short, {64});
    camera.Set(0x78BE, TagType::Short, {256, 256});
    for (const uint16_t tag : {0x78CC, 0x78CD, 0x78CE})
        camera.Set(tag, TagType::Short, {256});
    for (const uint16_t tag : {0x78CF, 0x78D0, 0x78D1})
        camera.Set(tag, TagType::Short, {8184});
}

std::vector<uint8_t> RawFile::Bytes()
{
    const uint32_t rawPlace = headerPlace + header.Size();
    const uint32_t exifPlace = rawPlace + raw.Size();
    const uint32_t makerNotePlace = exifPlace + exif.Size();
    const uint32_t informationPlace = makerNotePlace + makerNote.Size();
    const uint32_t blockPlace = RoundUp(informationPlace + information.Size(), 4);

    std::vector<int64_t> stylePlaces(styles.size());
    if (!styles.empty())
        camera.Set(0x74C0, TagType::Long, stylePlaces);
    uint32_t blockEnd = blockPlace + camera.Size();
    for (size_t i = 0; i < styles.size(); ++i) {
        stylePlaces[i] = blockEnd;
        blockEnd += styles[i].Size();
    }
    if (!styles.empty())
        camera.Set(0x74C0, TagType::Long, stylePlaces);
    blockEnd = RoundUp(blockEnd, 4);

    header.Locate(330, rawPlace);
    header.Locate(34665, exifPlace);
    header.Locate(50740, informationPlace);
    raw.Locate(273, blockEnd);
    exif.Locate(37500, makerNote.Size(), makerNotePlace);
    information.Locate(0x7200, blockPlace);
    information.Locate(0x7201, blockEnd - blockPlace);

    ByteWriter writer(m_options.bigEndian);
    writer.Put16(m_options.bigEndian ? 0x4D4D : 0x4949);
    writer.Put16(42);
    writer.Put32(headerPlace);
    header.Write(writer, headerPlace);
    raw.Write(writer, rawPlace);
    exif.Write(writer, exifPlace);
    makerNote.Write(writer, makerNotePlace);
    information.Write(writer, informationPlace);
    writer.PadTo(blockPlace);
    camera.Write(writer, blockPlace);
    for (size_t i = 0; i < styles.size(); ++i)
        styles[i].Write(writer, static_cast<uint32_t>(stylePlaces[i]));
    writer.PadTo(blockEnd);

    KeyStreamState state;
    KeyStreamInit(state, m_options.key);
    uint8_t* bytes = writer.Bytes().data();
    KeyStreamXor(state, bytes + blockPlace, bytes + blockEnd);

    writer.PutBytes(m_samples.data(), m_samples.size());
    return std::move(writer.Bytes());
}

bool RawFile::Save(const std::string& path)
{
    const std::vector<uint8_t> bytes = Bytes();
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file)
        return false;
    const bool complete = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    return std::fclose(file) == 0 && complete;
}
