#pragma once

#include "TagSet.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What the camera was, and what it saw. The defaults make the smallest file that develops to nearly its own
// raw values: a flat grey of 64 x 48 samples.
struct RawFileOptions
{
    int width = 64;
    int height = 48;
    // Samples row by row, as the engine's source plane is to hold them; empty: 4096 everywhere. Packings 1
    // and 3 keep the upper 12 of 14 bits, packing 2 comes near.
    std::vector<uint16_t> mosaic;
    // Colours of a 2 x 2 cell: 0 red, 1 green, 2 blue.
    std::array<uint8_t, 4> pattern{1, 0, 2, 1};

    int formatVersion = 0x3210;
    int packing = 0;
    bool bigEndian = false;
    int modelId = 320;
    uint32_t key = 0x1A2B3C4D;
};

// A complete raw file in the making. Every directory can be changed before `Bytes` lays the file out; tags
// that hold places are filled in then, and those that a test has removed stay away.
class RawFile
{
public:
    explicit RawFile(RawFileOptions options);

    std::vector<uint8_t> Bytes();
    // False when the file could not be written in full.
    [[nodiscard]] bool Save(const std::string& path);

    TagSet header;
    TagSet raw;
    TagSet exif;
    TagSet makerNote;
    TagSet information;
    // The directory of the enciphered block, and the picture styles behind it.
    TagSet camera;
    std::vector<TagSet> styles;

private:
    void DescribeCamera();
    void DescribeSensor();

    RawFileOptions m_options;
    std::vector<uint8_t> m_samples;
};
