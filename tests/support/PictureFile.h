#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Eight-bit pictures, rows of red, green and blue, as files that other programs write.

// What a camera or another program adds to its pictures.
struct PictureInformation
{
    std::string model = "ZOR-9";
    std::string dateTime = "2024:09:21 17:42:08";
    // 1 upright, 3, 6 or 8.
    int orientation = 1;
    // A JPEG file, for JPEG files only; cameras store 160 x 120 pixels.
    std::vector<uint8_t> thumbnail{};
    std::string subSecond{}; // nothing from most cameras
};

std::vector<uint8_t> EncodeJpeg(const std::vector<uint8_t>& rgb, int width, int height, int quality,
                                const PictureInformation& information = {});
std::vector<uint8_t> EncodeTiff(const std::vector<uint8_t>& rgb, int width, int height,
                                const PictureInformation& information = {});
