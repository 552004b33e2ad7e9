#include "Scene.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

namespace {

struct Vec
{
    float x = 0;
    float y = 0;
    float z = 0;
};

constexpr Vec operator+(Vec a, Vec b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vec operator-(Vec a, Vec b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vec operator*(Vec a, float f)
{
    return {a.x * f, a.y * f, a.z * f};
}
constexpr Vec operator*(Vec a, Vec b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
constexpr float Dot(Vec a, Vec b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
Vec Unit(Vec a)
{
    return a * (1 / std::sqrt(Dot(a, a)));
}
constexpr Vec Mix(Vec a, Vec b, float t)
{
    return a + (b - a) * t;
}
float Smooth(float low, float high, float value)
{
    const float t = std::clamp((value - low) / (high - low), 0.F, 1.F);
    return t * t * (3 - 2 * t);
}

// Hashes and noise, 0 to 1.

float Hash(int x, int y)
{
    uint32_t h = static_cast<uint32_t>(x) * 0x9E3779B1U ^ static_cast<uint32_t>(y) * 0x85EBCA77U;
    h = (h ^ h >> 15) * 0x2C1B3C6DU;
    h = (h ^ h >> 12) * 0x297A2D39U;
    return static_cast<float>(h >> 8) * 0x1p-24F;
}

// Without SSE 4 the library's floor is a call.
int Below(float value)
{
    const auto whole = static_cast<int>(value);
    return whole - (static_cast<float>(whole) > value ? 1 : 0);
}

float Noise(float x, float y)
{
    const int i = Below(x);
    const int j = Below(y);
    float u = x - static_cast<float>(i);
    float v = y - static_cast<float>(j);
    u = u * u * (3 - 2 * u);
    v = v * v * (3 - 2 * v);
    const float top = Hash(i, j) + (Hash(i + 1, j) - Hash(i, j)) * u;
    const float bottom = Hash(i, j + 1) + (Hash(i + 1, j + 1) - Hash(i, j + 1)) * u;
    return top + (bottom - top) * v;
}

float Clouds(float x, float y, int octaves)
{
    float sum = 0;
    float weight = 0.5F;
    for (int i = 0; i < octaves; ++i) {
        sum += weight * Noise(x, y);
        x = 2.03F * x + 17;
        y = 2.01F * y + 31;
        weight /= 2;
    }
    return sum;
}

// The objects.

enum class Skin
{
    Egg,
    Apple,
    Lemon,
    Glazed,
    Chrome,
    Pot
};

struct Ellipsoid
{
    Vec centre;
    Vec radii;
    Skin skin;
    Vec albedo;
    Vec shrink{1 / radii.x, 1 / radii.y, 1 / radii.z};
};

constexpr Ellipsoid ellipsoids[] = {
    {{-2.40F, 0.33F, -1.85F}, {0.42F, 0.33F, 0.33F}, Skin::Egg, {0.73F, 0.50F, 0.38F}},
    {{-1.50F, 0.32F, -2.10F}, {0.41F, 0.32F, 0.32F}, Skin::Egg, {0.56F, 0.33F, 0.22F}},
    {{-0.62F, 0.32F, -1.80F}, {0.41F, 0.32F, 0.32F}, Skin::Egg, {0.28F, 0.145F, 0.085F}},
    {{0.30F, 0.40F, -0.75F}, {0.44F, 0.40F, 0.44F}, Skin::Apple, {0.42F, 0.025F, 0.02F}},
    {{1.72F, 0.50F, -0.55F}, {0.50F, 0.50F, 0.50F}, Skin::Chrome, {0.82F, 0.82F, 0.80F}},
    {{2.62F, 0.31F, -1.55F}, {0.44F, 0.31F, 0.33F}, Skin::Lemon, {0.74F, 0.52F, 0.03F}},
    {{-0.30F, 0.36F, 0.45F}, {0.36F, 0.36F, 0.36F}, Skin::Glazed, {0.02F, 0.07F, 0.30F}},
    {{3.05F, 0.55F, 1.15F}, {0.62F, 0.62F, 0.62F}, Skin::Pot, {0.46F, 0.16F, 0.07F}},
};

// An upright card, turned about its vertical axis and leaning back.
struct Card
{
    Vec centre;
    Vec right;
    Vec up;
    Vec normal;
    float halfWidth;
    float halfHeight;
};

Card MakeCard(Vec centre, float halfWidth, float halfHeight, float turn, float lean)
{
    const Vec right{std::cos(turn), 0, std::sin(turn)};
    const Vec back{-std::sin(turn), 0, std::cos(turn)};
    const Vec up{back.x * std::sin(lean), std::cos(lean), back.z * std::sin(lean)};
    const Vec normal{right.y * up.z - right.z * up.y, right.z * up.x - right.x * up.z,
                     right.x * up.y - right.y * up.x};
    return {centre, right, up, Dot(normal, back) > 0 ? normal * -1 : normal, halfWidth, halfHeight};
}

const Card chartCard = MakeCard({-2.05F, 1.02F, 0.9F}, 1.42F, 1.0F, -0.16F, 0.16F);
const Card targetCard = MakeCard({0.95F, 1.12F, 1.55F}, 1.08F, 1.08F, 0.08F, 0.12F);

constexpr Vec lampCentre{-0.42F, 3.12F, 1.2F};
constexpr float lampRadius = 0.2F;
constexpr Vec lampColour{1.0F, 0.68F, 0.36F};
const Vec sun = Unit({-0.62F, 0.95F, -0.78F});
constexpr Vec sunColour{0.86F, 0.86F, 0.87F};
constexpr Vec skyColour{0.13F, 0.14F, 0.16F};
constexpr float wallZ = 3.4F;

// Distance along the ray, or a negative number.
float Meet(const Ellipsoid& body, Vec from, Vec direction)
{
    const Vec o = (from - body.centre) * body.shrink;
    const Vec d = direction * body.shrink;
    const float a = Dot(d, d);
    const float b = Dot(o, d);
    const float root = b * b - a * (Dot(o, o) - 1);
    return root < 0 ? -1 : (-b - std::sqrt(root)) / a;
}

struct OnCard
{
    float distance;
    float x;
    float y;
};

OnCard Meet(const Card& card, Vec from, Vec direction)
{
    const float distance = Dot(card.centre - from, card.normal) / Dot(direction, card.normal);
    const Vec place = from + direction * distance - card.centre;
    return {distance, Dot(place, card.right), Dot(place, card.up)};
}

// The share of a light that reaches a place; `softness` is the size of the light by its distance.
float LightAt(Vec place, Vec toLight, float distance, float softness)
{
    float light = 1;
    for (const Ellipsoid& body : ellipsoids) {
        const Vec to = body.centre - place;
        const float along = Dot(to, toLight);
        if (along <= 0 || along > distance)
            continue;
        const Vec aside = (to - toLight * along) * body.shrink;
        const float blur = softness * along * body.shrink.y;
        const float square = Dot(aside, aside);
        if (square < (1 + blur) * (1 + blur))
            light *= Smooth(1 - blur, 1 + blur, std::sqrt(square));
    }
    for (const Card* card : {&chartCard, &targetCard}) {
        const OnCard at = Meet(*card, place, toLight);
        if (at.distance <= 0.02F || at.distance > distance)
            continue;
        const float outside = std::max(std::abs(at.x) - card->halfWidth, std::abs(at.y) - card->halfHeight);
        const float blur = softness * at.distance + 0.005F;
        light *= Smooth(-blur, blur, outside);
    }
    return light;
}

// How open the sky is above a place, with the objects around it.
float Openness(Vec place, Vec normal)
{
    float open = 1;
    for (const Ellipsoid& body : ellipsoids) {
        const Vec to = body.centre - place;
        const float square = Dot(to, to);
        const float size = body.radii.y * body.radii.y / square;
        if (size > 0.01F)
            open *= 1 - 0.95F * std::clamp(Dot(to, normal) / std::sqrt(square) + 0.2F, 0.F, 1.F) *
                            std::min(size, 1.F);
    }
    return open;
}

struct Surface
{
    Vec place;
    Vec normal;
    Vec albedo;
    float gloss = 0;
};

Vec Shade(const Surface& surface, Vec direction)
{
    const Vec start = surface.place + surface.normal * 0.01F;
    Vec light = skyColour * (Openness(start, surface.normal) * (0.7F + 0.3F * surface.normal.y));
    Vec shine;
    const Vec mirrored = direction - surface.normal * (2 * Dot(direction, surface.normal));

    const float sunCosine = Dot(surface.normal, sun);
    if (sunCosine > 0) {
        const float reach = LightAt(start, sun, 100, 0.09F);
        light = light + sunColour * (sunCosine * reach);
        if (surface.gloss > 0)
            shine = shine + sunColour * (reach * std::pow(std::max(Dot(mirrored, sun), 0.F), 180.F) * 16);
    }
    Vec toLamp = lampCentre - start;
    const float distance = std::sqrt(Dot(toLamp, toLamp));
    toLamp = toLamp * (1 / distance);
    const float lampCosine = Dot(surface.normal, toLamp);
    if (lampCosine > 0) {
        const float reach = LightAt(start, toLamp, distance, 0.07F) / (distance * distance + 0.3F);
        light = light + lampColour * (0.75F * lampCosine * reach);
        if (surface.gloss > 0)
            shine = shine + lampColour * (reach * std::pow(std::max(Dot(mirrored, toLamp), 0.F), 400.F) * 60);
    }
    return surface.albedo * light + shine * surface.gloss;
}

// What is printed on the cards. x and y run from -1 to 1 over a card, y up.

// sRGB values of the chart's patches, as its makers state them.
constexpr uint8_t patches[24][3] = {
    {115, 82, 68},   {194, 150, 130}, {98, 122, 157},  {87, 108, 67},   {133, 128, 177}, {103, 189, 170},
    {214, 126, 44},  {80, 91, 166},   {193, 90, 99},   {94, 60, 108},   {157, 188, 64},  {224, 163, 46},
    {56, 61, 150},   {70, 148, 73},   {175, 54, 60},   {231, 199, 31},  {187, 86, 149},  {8, 133, 161},
    {243, 243, 242}, {200, 200, 200}, {160, 160, 160}, {122, 122, 121}, {85, 85, 85},    {52, 52, 52},
};

float FromSrgb(uint8_t value)
{
    const float v = static_cast<float>(value) / 255;
    return v <= 0.04045F ? v / 12.92F : std::pow((v + 0.055F) / 1.055F, 2.4F);
}

const auto patchAlbedos = [] {
    std::array<Vec, 24> albedos;
    for (size_t i = 0; i < albedos.size(); ++i)
        albedos[i] = {FromSrgb(patches[i][0]), FromSrgb(patches[i][1]), FromSrgb(patches[i][2])};
    return albedos;
}();

Vec Chart(float x, float y)
{
    const float column = (x / 0.95F + 1) * 3;
    const float row = (1 - y / 0.93F) * 2;
    if (column < 0 || column >= 6 || row < 0 || row >= 4)
        return {0.03F, 0.03F, 0.03F};
    const float fromColumn = std::abs(column - std::floor(column) - 0.5F);
    const float fromRow = std::abs(row - std::floor(row) - 0.5F);
    if (std::max(fromColumn, fromRow) > 0.43F)
        return {0.03F, 0.03F, 0.03F};
    return patchAlbedos[static_cast<size_t>(row) * 6 + static_cast<size_t>(column)];
}

// Rows of 5 dots from the top, the letters A to Z.
constexpr uint8_t letters[26][7] = {
    {14, 17, 17, 31, 17, 17, 17}, {30, 17, 17, 30, 17, 17, 30}, {14, 17, 16, 16, 16, 17, 14},
    {30, 17, 17, 17, 17, 17, 30}, {31, 16, 16, 30, 16, 16, 31}, {31, 16, 16, 30, 16, 16, 16},
    {14, 17, 16, 23, 17, 17, 15}, {17, 17, 17, 31, 17, 17, 17}, {14, 4, 4, 4, 4, 4, 14},
    {7, 2, 2, 2, 2, 18, 12},      {17, 18, 20, 24, 20, 18, 17}, {16, 16, 16, 16, 16, 16, 31},
    {17, 27, 21, 21, 17, 17, 17}, {17, 25, 21, 19, 17, 17, 17}, {14, 17, 17, 17, 17, 17, 14},
    {30, 17, 17, 30, 16, 16, 16}, {14, 17, 17, 17, 21, 18, 13}, {30, 17, 17, 30, 20, 18, 17},
    {15, 16, 16, 14, 1, 1, 30},   {31, 4, 4, 4, 4, 4, 4},       {17, 17, 17, 17, 17, 17, 14},
    {17, 17, 17, 17, 17, 10, 4},  {17, 17, 17, 21, 21, 27, 17}, {17, 17, 10, 4, 10, 17, 17},
    {17, 17, 10, 4, 4, 4, 4},     {31, 1, 2, 4, 8, 16, 31},
};

constexpr std::string_view story = "THE LIGHT OF A LATE AFTERNOON FALLS ON EGGS AND A LEMON AND LEAVES THE "
                                   "CLOTH IN SHADOW WHILE THE LAMP BURNS ";

// Ink at a place that counts in letters: x along the line, y down the lines.
bool IsInk(float x, float y, int lineLength, int lines)
{
    const int line = Below(y);
    const int letter = Below(x);
    if (letter < 0 || letter >= lineLength || line < 0 || line >= lines)
        return false;
    const auto column = static_cast<int>((x - static_cast<float>(letter)) * 6);
    const auto row = static_cast<int>((y - static_cast<float>(line)) * 11);
    if (column >= 5 || row >= 7)
        return false;
    const char character = story[static_cast<size_t>(line * lineLength + letter) % story.size()];
    return character != ' ' && (letters[character - 'A'][row] >> (4 - column) & 1) != 0;
}

struct Print
{
    float size;
    float top;
    int length;
    int lines;
};

constexpr Print prints[] = {{0.115F, -0.14F, 15, 1}, {0.062F, -0.40F, 29, 2}, {0.036F, -0.68F, 50, 4}};

// A star, wedges of lines that grow finer, and print in three sizes.
float Target(float x, float y)
{
    constexpr float paper = 0.86F;
    constexpr float ink = 0.035F;
    const float starX = x + 0.42F;
    const float starY = y - 0.40F;
    const float radius = std::sqrt(starX * starX + starY * starY);
    if (radius < 0.46F) {
        const float angle = std::atan2(starY, starX);
        return radius > 0.03F && std::sin(angle * 60) > 0 ? ink : paper;
    }
    if (x > 0.14F && x < 0.92F && y > -0.05F && y < 0.86F) {
        // Nine fields of upright lines and nine of level ones, each finer by a quarter.
        const float field = std::floor((0.86F - y) / 0.1011F);
        const float inField = (0.86F - y) / 0.1011F - field;
        constexpr float pitches[9] = {0.06F,   0.043F,  0.031F, 0.022F, 0.016F,
                                      0.0116F, 0.0084F, 0.006F, 0.0043F};
        const float pitch = pitches[std::clamp(static_cast<int>(field), 0, 8)];
        const float along = x < 0.53F ? x - 0.14F : 0.86F - y;
        const bool gap = inField > 0.85F || std::abs(x - 0.53F) < 0.02F;
        return !gap && along / pitch - std::floor(along / pitch) < 0.5F ? ink : paper;
    }
    for (const Print& print : prints)
        if (IsInk((x + 0.9F) / print.size, (print.top - y) / (print.size * 1.9F), print.length, print.lines))
            return ink;
    return paper;
}

Vec Wood(float x, float z)
{
    const float plank = std::floor(x / 1.3F + 0.4F);
    const float shift = Hash(static_cast<int>(plank), 7) * 40;
    const float across = x - (plank - 0.4F) * 1.3F;
    const float wave = Noise(x * 1.5F + shift, z * 0.35F + shift);
    const float ring = 9 * (across + 0.35F * wave) + 2 * Noise(x * 3 + shift, z * 0.5F);
    const float grain = 0.5F + 0.5F * std::sin(ring * 5);
    const float fibre = Noise(x * 130, z * 6 + shift) * 0.6F + Noise(x * 320, z * 17) * 0.4F;
    const Vec tone = Mix({0.30F, 0.155F, 0.07F}, {0.47F, 0.275F, 0.14F}, 0.55F * grain + 0.45F * fibre);
    const float gap = std::min(across, 1.3F - across);
    return tone * ((0.8F + 0.35F * Hash(static_cast<int>(plank), 3)) * Smooth(0.004F, 0.014F, gap));
}

Vec TableTop(float x, float z)
{
    // A printed sheet, a little turned.
    const float sheetX = (x - 1.05F) * 0.985F + (z + 2.15F) * 0.17F;
    const float sheetZ = (z + 2.15F) * 0.985F - (x - 1.05F) * 0.17F;
    if (std::abs(sheetX) < 1.0F && std::abs(sheetZ) < 0.72F) {
        const bool ink =
            std::abs(sheetZ) < 0.6F && IsInk((sheetX + 0.88F) / 0.052F, (0.6F - sheetZ) / 0.1F, 34, 12);
        return ink ? Vec{0.04F, 0.04F, 0.05F} : Vec{0.84F, 0.82F, 0.77F};
    }
    return Wood(x, z);
}

// Plaster, and a dark woven cloth that hangs over its left end.
Surface Wall(Vec place)
{
    const float fold = std::sin(place.x * 7.5F + 0.5F * std::sin(place.y * 1.3F));
    if (place.x < -3.05F + 0.07F * std::sin(place.y * 2.6F)) {
        const float weave = std::sin(place.x * 260) * std::sin(place.y * 260);
        const Vec thread = Vec{0.030F, 0.021F, 0.038F} * (1 + 0.45F * weave);
        return {place, Unit({0.75F * std::cos(place.x * 7.5F), 0, -1}), thread * (0.65F + 0.35F * fold)};
    }
    const float plaster = Clouds(place.x * 5, place.y * 5, 5);
    const Vec tone = Mix({0.30F, 0.36F, 0.40F}, {0.36F, 0.42F, 0.455F}, plaster);
    return {place, {0, 0, -1}, tone};
}

// Leaves lie in layers of a loose grid; the nearest that covers the place is seen.
bool Foliage(float x, float y, Surface& surface)
{
    if (x * x + y * y > 1.65F * 1.65F)
        return false;
    for (int layer = 0; layer < 4; ++layer) {
        const float size = 0.34F - 0.03F * static_cast<float>(layer);
        const float gridX = x / size + 3.7F * static_cast<float>(layer);
        const float gridY = y / size + 1.9F * static_cast<float>(layer);
        const auto column = static_cast<int>(std::floor(gridX));
        const auto row = static_cast<int>(std::floor(gridY));
        for (int k = 0; k < 9; ++k) {
            const int i = column + k % 3 - 1;
            const int j = row + k / 3 - 1;
            const int seed = 64 * layer;
            const float centreX = static_cast<float>(i) + Hash(i + seed, j);
            const float centreY = static_cast<float>(j) + Hash(i, j + seed + 9);
            const float placeX = (centreX - 3.7F * static_cast<float>(layer)) * size;
            const float placeY = (centreY - 1.9F * static_cast<float>(layer)) * size;
            const float reach = 1.02F + 0.3F * Hash(i + 5, j + seed);
            if (placeX * placeX + placeY * placeY > reach * reach)
                continue;
            // Leaves hang outwards.
            const float turn = std::atan2(placeY + 0.9F, placeX) + 1.6F * (Hash(i + seed, j + 3) - 0.5F);
            const float cosine = std::cos(turn);
            const float sine = std::sin(turn);
            const float along = (gridX - centreX) * cosine + (gridY - centreY) * sine;
            const float across = (gridY - centreY) * cosine - (gridX - centreX) * sine;
            const float t = along / 0.95F;
            if (std::abs(t) >= 1)
                continue;
            const float half = 0.30F * (1 - t * t) * (1 - 0.35F * t);
            if (std::abs(across) > half)
                continue;
            const float rib = std::abs(across) < 0.018F ? 1.F : 0.F;
            const float vein = std::sin((along - 0.8F * std::abs(across)) * 42) > 0.86F ? 0.5F : 0.F;
            const float tint = Hash(i + 11, j + seed + 2);
            Vec green = Mix({0.045F, 0.115F, 0.02F}, {0.12F, 0.22F, 0.035F}, tint);
            green = Mix(green, {0.24F, 0.33F, 0.11F}, 0.5F * std::max(rib, vein));
            const float depth = 1 - 0.2F * static_cast<float>(layer);
            const float bend = across > 0 ? 0.45F : -0.45F;
            surface.normal = Unit({-sine * bend + 0.4F * (tint - 0.5F), cosine * bend + 0.35F, -1});
            surface.albedo = green * depth;
            surface.gloss = 0.012F;
            return true;
        }
    }
    return false;
}

Surface SkinOf(const Ellipsoid& body, Vec place)
{
    const Vec inside = place - body.centre;
    const Vec normal = Unit(inside * body.shrink * body.shrink);
    const float longitude = std::atan2(inside.z, inside.x);
    Surface surface{place, normal, body.albedo, 0};
    switch (body.skin) {
    case Skin::Egg: {
        const float speckle = Clouds(inside.x * 45, inside.y * 45 + inside.z * 30, 2);
        surface.albedo = body.albedo * (1 - 0.12F * Smooth(0.5F, 0.65F, speckle));
        surface.gloss = 0.006F;
        break;
    }
    case Skin::Apple: {
        const float streak = Noise(longitude * 22, inside.y * 4);
        const float top = Smooth(0.25F, 0.52F, inside.y);
        surface.albedo = Mix(body.albedo, {0.50F, 0.36F, 0.06F}, 0.22F * streak * streak + 0.6F * top);
        surface.gloss = 0.05F;
        break;
    }
    case Skin::Lemon: {
        const float pore = Noise(inside.x * 42, inside.y * 42 + inside.z * 42);
        surface.normal = Unit(normal + Vec{pore - 0.5F, 0.5F - pore, 0} * 0.16F);
        surface.gloss = 0.025F;
        break;
    }
    case Skin::Pot:
        surface.albedo = body.albedo * (0.85F + 0.3F * Clouds(longitude * 6, inside.y * 30, 3));
        break;
    case Skin::Glazed:
    case Skin::Chrome:
        surface.gloss = 0.12F;
        break;
    }
    return surface;
}

Vec Look(Vec from, Vec direction, bool isMirrored)
{
    float nearest = 1e9F;
    const Ellipsoid* body = nullptr;
    for (const Ellipsoid& candidate : ellipsoids) {
        const float distance = Meet(candidate, from, direction);
        if (distance > 0.01F && distance < nearest) {
            nearest = distance;
            body = &candidate;
        }
    }
    Surface surface;
    const auto take = [&](float distance, const Surface& seen) {
        nearest = distance;
        surface = seen;
        surface.place = from + direction * distance;
        body = nullptr;
    };

    for (const Card* card : {&chartCard, &targetCard}) {
        const OnCard at = Meet(*card, from, direction);
        if (at.distance <= 0.01F || at.distance >= nearest || std::abs(at.x) > card->halfWidth ||
            std::abs(at.y) > card->halfHeight)
            continue;
        const float x = at.x / card->halfWidth;
        const float y = at.y / card->halfHeight;
        const float tone = card == &targetCard ? Target(x, y) : 0;
        take(at.distance,
             {{}, card->normal, card == &chartCard ? Chart(x, y) : Vec{tone, tone, tone * 0.97F}});
    }
    if (const float distance = (1.0F - from.z) / direction.z; distance > 0 && distance < nearest) {
        const Vec place = from + direction * distance;
        Surface leaf;
        if (Foliage(place.x - 3.0F, place.y - 2.1F, leaf))
            take(distance, leaf);
    }
    if (const float distance = -from.y / direction.y; distance > 0 && distance < nearest) {
        const Vec place = from + direction * distance;
        if (place.z < wallZ)
            take(distance, {{}, {0, 1, 0}, TableTop(place.x, place.z)});
    }
    if (const float distance = (wallZ - from.z) / direction.z; distance > 0 && distance < nearest)
        take(distance, Wall(from + direction * distance));

    Vec light;
    if (body) {
        surface = SkinOf(*body, from + direction * nearest);
        const bool reflects = body->skin == Skin::Chrome || body->skin == Skin::Glazed;
        light = reflects && body->skin == Skin::Chrome ? Vec{} : Shade(surface, direction);
        if (reflects && !isMirrored) {
            const float facing = -Dot(direction, surface.normal);
            const Vec mirrored = direction + surface.normal * (2 * facing);
            const float share = std::pow(1 - std::max(facing, 0.F), 5.F);
            const Vec strength =
                body->skin == Skin::Chrome ? body->albedo : Vec{1, 1, 1} * (0.04F + 0.9F * share);
            light = light + Look(surface.place + surface.normal * 0.01F, mirrored, true) * strength;
        }
    } else if (nearest < 1e8F) {
        light = Shade(surface, direction);
    } else {
        // Behind the camera: a room with a bright window.
        const bool window = std::abs(direction.x + 0.45F) < 0.22F && std::abs(direction.y - 0.42F) < 0.2F;
        light = window ? Vec{3.2F, 3.4F, 3.8F} : Vec{0.10F, 0.09F, 0.08F} * (1 + direction.y);
    }

    // The bulb on its wire, and the light that it scatters in the lens.
    const Vec toLamp = lampCentre - from;
    const float along = Dot(toLamp, direction);
    if (along > 0) {
        const Vec aside = direction * along - toLamp;
        const float off = std::sqrt(Dot(aside, aside));
        if (along < nearest) {
            if (std::abs(aside.x) < 0.018F && aside.y > lampRadius * 0.8F)
                light = {0.01F, 0.01F, 0.01F};
            if (off < lampRadius)
                light = lampColour * (90 - 70 * off / lampRadius);
        }
        light = light + lampColour * (0.006F / (off * off + 0.04F));
    }
    return light;
}

} // namespace

LinearRgb StillLife(float x, float y)
{
    constexpr Vec eye{0, 2.6F, -8.6F};
    constexpr float field = 0.29F;
    static const Vec ahead = Unit(Vec{0, 1.28F, 0} - eye);
    static const Vec up = Unit({0, ahead.z, -ahead.y});
    const Vec direction = Unit(ahead + Vec{1, 0, 0} * (x * field) + up * (-y * field));
    const Vec light = Look(eye, direction, false);
    return {light.x, light.y, light.z};
}
