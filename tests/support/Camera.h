#pragma once

#include "RawFile.h"
#include "Scene.h"

#include <cstdint>
#include <string>
#include <vector>

// Focal lengths in millimetres, the longer one 0 for a fixed lens, and f-numbers times ten.
struct Lens
{
    int shortest = 35;
    int longest = 0;
    int aperture = 20;
    int longAperture = 0;
    // Bends straight lines outwards and colours edges; the file then holds the correction.
    bool isBent = false;
};

// How a picture is taken: the camera and its lens, what they are set to and where they look.
struct Shot
{
    void SetCamera(std::string_view name, int id, int version, int packingKind)
    {
        model = name;
        modelId = id;
        formatVersion = version;
        packing = packingKind;
    }
    // Puts a place of the scene into the middle of the picture, this much closer than usual.
    void LookAt(float x, float y, float closer)
    {
        centreX = x;
        centreY = y;
        zoom = closer;
    }

    // The camera. Each format version belongs to a generation of models.
    std::string model = "ZOR-9";
    int modelId = 320;
    int formatVersion = 0x3230;
    int packing = 2;
    int width = 6048;
    int height = 4024;
    std::array<uint8_t, 4> pattern{1, 0, 2, 1};

    Lens lens;

    int iso = 100;
    float stops = 0;
    // Quarter turns clockwise that bring the picture upright.
    int quarterTurns = 0;
    float zoom = 1;
    float centreX = 0;
    float centreY = 0;
    std::string dateTime = "2024:09:21 17:42:08";

    std::string style = "Standard";
    RangeAdjustment adjustment = RangeAdjustment::Off;
    int adjustmentLevel = 0;
};

// The part of a scene that falls on the sensor, as the camera is held.
Scene OnSensor(const Scene& scene, const Shot& shot);

// What the sensor reads: 14 bits, 512 for no light, with the noise of light and electronics. Equal shots of
// equal scenes are equal to the last bit.
std::vector<uint16_t> Expose(const Scene& scene, const Shot& shot);

// A whole raw file, as the camera would have saved it: previews, information about the shot, picture styles,
// white balances, lens data, and the values that make a natural picture of it.
RawFile Photograph(const Scene& scene, const Shot& shot);

// The file with which the speed of the engine is measured.
RawFile BenchmarkFile();
