#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// What the sensor saw, 0 to 4095, at a place of the raw plane: rows 4 to 2603, columns 4 to 3883. Even rows
// start with green and red, odd ones with blue and green.
using SensorScene = std::function<int(int row, int column)>;
std::vector<uint8_t> EncodeScene(const SensorScene& scene);

// A complete first-generation raw file in the making. The defaults are those of a camera's daylight picture.
struct FirstGenerationFile
{
    // A file of a few samples, for tests of all but the picture.
    static FirstGenerationFile Small();

    std::vector<uint8_t> sensorData;
    // JPEG files of the developed picture. The default values are only bytes in their place.
    std::vector<uint8_t> preview = StandIn(0, 3000);
    std::vector<uint8_t> thumbnail = StandIn(3000, 1000);

    // Ends in a digit of at most 6: the file's other times are up to three seconds later.
    std::string dateTime = "2005:07:15 10:20:30";
    // 1 upright, 6 and 8 on a side.
    int orientation = 8;
    int isoSpeed = 200;
    // What the photographer has chosen, as the camera stores it: -2 to 2, modes 0 to 7.
    int saturation = 1;
    int contrast = -1;
    int sharpness = 2;
    int colorMode = 7;
    int whiteBalanceMode = 4;
    // Grows with the sensitivity. From 72 on, kt2convert reduces noise.
    int sensitivityCode = 48;
    // 0 to 3: the gains count in 1/64, 1/128, 1/256 or 1/512. With 3, pictures come out a stop brighter.
    int gainScale = 2;
    // Red, green, green, blue.
    std::array<int, 4> gains{512, 256, 256, 384};

    // The owner's name, as artist and in the user's comment: up to 11 characters.
    std::string owner{};

    std::vector<uint8_t> Bytes() const;
    // False when the file could not be written in full.
    [[nodiscard]] bool Save(const std::string& path) const;

    static std::vector<uint8_t> StandIn(int first, int count);
};
