#include "FirstGenerationReader.h"

#include "LittleEndian.h"

#include <algorithm>
#include <cstring>

namespace quor_velmic {

namespace {

int Signed(uint8_t byte)
{
    return byte < 128 ? byte : byte - 256;
}

// The sections of the older parameter block: four marker bytes, a length, the payload.
constexpr size_t header = 8;
constexpr uint8_t blockMarker[] = {0x00, 0x4D, 0x52, 0x49};
constexpr size_t blockReserved = 32;
constexpr uint8_t whiteBalanceMarker[] = {0x00, 0x57, 0x42, 0x47};
constexpr size_t whiteBalanceLength = 12;
constexpr uint8_t settingsMarker[] = {0x00, 0x52, 0x49, 0x46};
constexpr size_t settingsLength = 84;

bool IsSection(const uint8_t* section, const uint8_t (&marker)[4], size_t length)
{
    return std::memcmp(section, marker, sizeof(marker)) == 0 && U32(section + 4) == length;
}

// A plane takes about 10.1 million codes of at most 31 bits each.
constexpr uint64_t longestRawStream = 40'000'000;

} // namespace

uint32_t FirstGenerationIfd::Value(uint16_t tag) const
{
    const auto found = values.find(tag);
    return found == values.end() ? 0 : found->second;
}

std::vector<uint8_t> FirstGenerationIfd::Bytes(uint16_t tag) const
{
    const auto found = bytes.find(tag);
    return found == bytes.end() ? std::vector<uint8_t>() : found->second;
}

size_t FirstGenerationReader::Read(uint64_t offset, std::span<uint8_t> bytes)
{
    if (bytes.empty() || fseeko(m_source, static_cast<off_t>(offset), SEEK_SET) != 0)
        return 0;
    return fread(bytes.data(), 1, bytes.size(), m_source);
}

WriterResult FirstGenerationReader::ReadIfd(uint64_t offset, std::span<const LongValue> longValues,
                                            FirstGenerationIfd& ifd)
{
    uint8_t count[2];
    if (Read(offset, count) != sizeof(count))
        return WriterUnreadable;
    std::vector<uint8_t> table(12 * size_t{U16(count)} + 4);
    if (Read(offset + sizeof(count), table) != table.size())
        return WriterUnreadable;
    for (size_t at = 0; at + 4 < table.size(); at += 12)
        ifd.values[U16(&table[at])] = U32(&table[at + 8]);
    ifd.next = U32(&table[table.size() - 4]);

    for (const LongValue& value : longValues) {
        const int64_t start = ifd.Value(value.tag);
        int64_t length = value.size;
        if (value.endsAtValueOf != 0)
            length = std::clamp<int64_t>(ifd.Value(value.endsAtValueOf) - start, 0, value.size);
        std::vector<uint8_t>& bytes = ifd.bytes[value.tag];
        bytes.assign(value.size, 0);
        Read(static_cast<uint64_t>(start), std::span(bytes).first(static_cast<size_t>(length)));
    }
    return WriterDone;
}

WriterResult FirstGenerationReader::ReadFirstIfd(std::span<const LongValue> longValues,
                                                 FirstGenerationIfd& ifd)
{
    uint8_t place[4];
    return Read(4, place) == sizeof(place) ? ReadIfd(U32(place), longValues, ifd) : WriterUnreadable;
}

WriterResult FirstGenerationReader::ReadTOMakerNote(uint64_t offset, QLBImageParam& param)
{
    std::array<uint8_t, header + blockReserved + header + whiteBalanceLength + header + settingsLength>
        block{};
    const uint8_t* whiteBalance = &block[header + blockReserved];
    const uint8_t* settings = whiteBalance + header + whiteBalanceLength;
    Read(offset, block);
    if (std::memcmp(block.data(), blockMarker, sizeof(blockMarker)) != 0 ||
        !IsSection(whiteBalance, whiteBalanceMarker, whiteBalanceLength) ||
        !IsSection(settings, settingsMarker, settingsLength))
        return WriterUnreadable;
    whiteBalance += header;
    settings += header;

    param.wbScale = whiteBalance[0];
    for (size_t i = 0; i < param.wbGain.size(); ++i)
        param.wbGain[i] = U16(whiteBalance + 4 + 2 * i);
    param.saturation = Signed(settings[1]);
    param.contrast = Signed(settings[2]);
    param.sharpness = Signed(settings[3]);
    param.wbMode = settings[4];
    param.isoCode = Signed(settings[6]);
    param.colorMode = settings[7];
    for (size_t i = 0; i < param.presetGain.size(); ++i)
        param.presetGain[i] = U16(settings + 8 + 2 * i);
    param.zone = settings[74];
    return WriterDone;
}

WriterResult FirstGenerationReader::ReadPreview(uint64_t offset, std::span<uint8_t> jpeg)
{
    std::ranges::fill(jpeg, uint8_t{0});
    Read(offset, jpeg);
    return ferror(m_source) ? WriterUnreadable : WriterDone;
}

WriterResult FirstGenerationReader::ReadRawStream(uint64_t offset, RawStream& stream)
{
    if (fseeko(m_source, 0, SEEK_END) != 0)
        return WriterFailed;
    const off_t size = ftello(m_source);
    if (size < 0 || static_cast<uint64_t>(size) < offset)
        return WriterFailed;
    stream.length = std::min(static_cast<uint64_t>(size) - offset, longestRawStream);
    stream.bytes = std::make_unique_for_overwrite<uint8_t[]>(stream.length);
    // A failing card must not pass for a picture that ends early.
    return Read(offset, {stream.bytes.get(), stream.length}) == stream.length ? WriterDone : WriterUnreadable;
}

} // namespace quor_velmic
