#pragma once

#include <cstdint>
#include <functional>
#include <vector>

// Linear light in the primaries of sRGB; 1.0 is a white sheet in the main light.
struct LinearRgb
{
    float red = 0;
    float green = 0;
    float blue = 0;
};

// What a camera sees at a place of its picture: x to the right, y down, the shorter side reaching from -1
// to 1. Many threads ask at once.
using Scene = std::function<LinearRgb(float x, float y)>;

// A table with the things by which photographers judge a picture: a colour chart, a target of fine lines,
// print, leaves, skin-like tones, smooth gradients, a dark cloth and a burning lamp.
LinearRgb StillLife(float x, float y);

// A scene as a screen shows it, without noise: rows of red, green and blue.
std::vector<uint8_t> AsRgb8(const Scene& scene, int width, int height);
