#pragma once

#include "TagSet.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What the sensor was, and what it saw. The defaults make the smallest file that develops to nearly its own
// raw values: a flat grey of 64 x 48 samples.
struct RawFileOptions
{
    int width = 64;
    int height = 48;
    // Samples row by row, as the engine's source plane is to hold them; empty: 4096 everywhere. Packings 1
    // and 3 keep the upper 12 of 14 bits, packing 2 keeps nearly the same values.
    std::vector<uint16_t> mosaic;
    // Colours of a 2 x 2 cell: 0 red, 1 green, 2 blue.
    std::array<uint8_t, 4> pattern{1, 0, 2, 1};

    // 0x3200, 0x3210, 0x3220, 0x3230, 0x3FFF, 0x2100 or 0. All but 0x3210 to 0x3230 get the style "Standard",
    // without which they don't develop.
    int formatVersion = 0x3210;
    // 2 needs a width that is a multiple of 32; 3 a plane of 3880 x 2600 (models 259, 261, 264, 265) or
    // 4600 x 3064 (models 260, 263, 266).
    int packing = 0;
    bool bigEndian = false;
    int modelId = 320;
    uint32_t key = 0x1A2B3C4D;
};
// Options for a picture that has another brightness in every part.
RawFileOptions MakeVariedOptions(int width, int height);

// Radial factors of a lens from the centre to the corner, as the engine applies them: green 1 + g / 2^14, red
// and blue 1 + c / 2^21 of that.
struct LensCorrection
{
    std::vector<int64_t> green = std::vector<int64_t>(16);
    std::vector<int64_t> red = std::vector<int64_t>(16);
    std::vector<int64_t> blue = std::vector<int64_t>(16);
    // 17 automatic, 0 off, 1 on, 256 and more: the camera has no setting.
    int setting = 17;
};

enum class RangeAdjustment
{
    Off,
    AutomaticFixed,
    Automatic,
    Manual,
    ManualByFormula
};

// A complete raw file in the making. Every directory can be changed before `Bytes` lays the file out; tags
// that hold places are filled in then, and those that a test has removed stay away.
class RawFile
{
public:
    explicit RawFile(RawFileOptions options);

    // A picture style by one of the engine's names. It shares what it does not set with `camera`.
    TagSet& AddStyle(std::string_view name);
    void AddWhiteBalancePresets();
    // `level`: 0 to 100, for manual adjustment.
    void AddRangeAdjustment(RangeAdjustment adjustment, int level = 0);
    // The engine uses this from format version 0x3220 on.
    void AddChromaNoiseReduction();
    // The engine uses this from format version 0x3230 on.
    void AddLens(const LensCorrection& lens);
    // Fewer than two versions are ignored by readers.
    TagSet& AddVersion(std::string_view name, std::string_view date);
    // Two JPEG files, and what the browser asks for besides.
    void AddPreviews(std::vector<uint8_t> preview, int previewWidth, int previewHeight,
                     std::vector<uint8_t> thumbnail);
    // The directories that a file must have to be saved again, and its picture style.
    void MakeRewritable();

    std::vector<uint8_t> Bytes();
    // False when the file could not be written in full.
    [[nodiscard]] bool Save(const std::string& path);

    TagSet header;
    TagSet thumbnail;
    TagSet raw;
    TagSet exif;
    TagSet interoperability;
    TagSet makerNote;
    TagSet information;
    TagSet currentSettings;
    // The directory of the enciphered block, and the picture styles behind it.
    TagSet camera;
    std::vector<TagSet> styles;
    std::vector<TagSet> versions;
    int currentVersion = 0;

private:
    void DescribeSensor();
    void DescribeCamera();
    void WriteVersions(ByteWriter& writer) const;

    RawFileOptions m_options;
    std::vector<uint8_t> m_samples;
    std::vector<uint8_t> m_preview;
    std::vector<uint8_t> m_thumbnail;
};
