#pragma once

#include "WriterResult.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <map>
#include <memory>
#include <span>
#include <vector>

namespace quor_velmic {

// One IFD of a first-generation raw file. A tag that the file lacks counts as 0.
struct FirstGenerationIfd
{
    // The 4-byte field of each entry: the value itself or its place in the file.
    std::map<uint16_t, uint32_t> values;
    // The longer values that the conversion copies.
    std::map<uint16_t, std::vector<uint8_t>> bytes;
    uint32_t next = 0;

    uint32_t Value(uint16_t tag) const;
    std::vector<uint8_t> Bytes(uint16_t tag) const;
};

// The camera's settings for the picture, from a parameter block of a still older format.
struct QLBImageParam
{
    uint8_t wbScale = 0;
    std::array<uint16_t, 4> wbGain{};
    int saturation = 0;
    int contrast = 0;
    int sharpness = 0;
    uint8_t wbMode = 0;
    int isoCode = 0;
    uint8_t colorMode = 0;
    // White-balance presets, used in pairs of a red and a blue gain.
    std::array<uint16_t, 20> presetGain{};
    uint8_t zone = 0;
};

struct RawStream
{
    std::unique_ptr<uint8_t[]> bytes;
    size_t length = 0;
};

// Reads a first-generation raw file, which is little-endian throughout. Its offsets and lengths may be wrong:
// values and previews read as 0 behind the end of the file.
class FirstGenerationReader
{
public:
    explicit FirstGenerationReader(FILE* source = nullptr) : m_source(source) {}

    // A value that stands outside its entry. The camera stores texts one after another: each ends where the
    // value of the tag `endsAtValueOf` begins, unless that is 0.
    struct LongValue
    {
        uint16_t tag;
        uint16_t size;
        uint16_t endsAtValueOf = 0;
    };

    [[nodiscard]] WriterResult ReadIfd(uint64_t offset, std::span<const LongValue> longValues,
                                       FirstGenerationIfd& ifd);
    // Reads the IFD that the file's header points to.
    [[nodiscard]] WriterResult ReadFirstIfd(std::span<const LongValue> longValues, FirstGenerationIfd& ifd);
    [[nodiscard]] WriterResult ReadTOMakerNote(uint64_t offset, QLBImageParam& param);
    [[nodiscard]] WriterResult ReadPreview(uint64_t offset, std::span<uint8_t> jpeg);

    // Everything from the offset to the end of the file, as far as a picture can need it.
    [[nodiscard]] WriterResult ReadRawStream(uint64_t offset, RawStream& stream);

private:
    // Returns the number of bytes that could be read.
    size_t Read(uint64_t offset, std::span<uint8_t> bytes);

    FILE* m_source;
};

} // namespace quor_velmic
