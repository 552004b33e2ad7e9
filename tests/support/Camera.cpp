#include "Camera.h"

#include "CameraTone.h"
#include "Parallel.h"
#include "PictureFile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <utility>

namespace {

constexpr int black = 512;
constexpr int white = 16383;
constexpr int64_t one = 1024;
// What the engine makes of a step of the sensor: 512 = 1.0. It takes the sensor's range to 6044.
constexpr int levelScale = 195;
// What daylight lacks in red and blue for this sensor.
constexpr std::array<int64_t, 3> daylightGains{1840, one, 1580};

// From the sensor's colours to sRGB, and back.
constexpr std::array<int64_t, 9> toSrgb{1659, -532, -103, -184, 1495, -287, 20, -471, 1475};

using Matrix = std::array<float, 9>;

Matrix FromSrgb()
{
    std::array<double, 9> m;
    std::ranges::transform(toSrgb, m.begin(), [](int64_t value) { return static_cast<double>(value) / one; });
    const auto minor = [&m](int a, int b, int c, int d) { return m[a] * m[d] - m[b] * m[c]; };
    const std::array<double, 9> adjugate{minor(4, 5, 7, 8), minor(2, 1, 8, 7), minor(1, 2, 4, 5),
                                         minor(5, 3, 8, 6), minor(0, 2, 6, 8), minor(2, 0, 5, 3),
                                         minor(3, 4, 6, 7), minor(1, 0, 7, 6), minor(0, 1, 3, 4)};
    const double determinant = m[0] * adjugate[0] + m[1] * adjugate[3] + m[2] * adjugate[6];
    Matrix inverse;
    std::ranges::transform(adjugate, inverse.begin(),
                           [determinant](double value) { return static_cast<float>(value / determinant); });
    return inverse;
}

// The lens.

constexpr int lensSamples = 16;

LensCorrection Remedy(const Lens& lens)
{
    LensCorrection remedy;
    for (int i = 0; i < lensSamples && lens.isBent; ++i) {
        const double radius = static_cast<double>(i) / (lensSamples - 1);
        const double square = radius * radius;
        // 4 % towards the corners, and 0.06 % more for red and less for blue.
        remedy.green[i] = std::lround(-0.04 * 16384 * square);
        remedy.red[i] = std::lround(0.0006 * 2097152 * square);
        remedy.blue[i] = std::lround(-0.0006 * 2097152 * square);
    }
    return remedy;
}

// The light for a place on the sensor comes from `Factor` times its radius, which is 1 in the corner.
class LensMap
{
public:
    explicit LensMap(const Lens& lens) : m_isStraight(!lens.isBent)
    {
        if (m_isStraight)
            return;
        const LensCorrection remedy = Remedy(lens);
        for (int colour = 0; colour < 3; ++colour) {
            double wanted = 0;
            for (int i = 0; i <= steps; ++i) {
                const double radius = static_cast<double>(i) / steps;
                // The remedy leads from the wanted radius to the sensor's; a few steps find the way back.
                for (int round = 0; round < 8 && i > 0; ++round)
                    wanted = radius / Factor(remedy, colour, wanted);
                m_factors[colour][i] = i == 0 ? 1.F : static_cast<float>(wanted / radius);
            }
        }
    }

    float Factor(int colour, float radius) const
    {
        if (m_isStraight)
            return 1;
        const float place = std::min(radius, 0.9999F) * steps;
        const auto index = static_cast<size_t>(place);
        return std::lerp(m_factors[colour][index], m_factors[colour][index + 1],
                         place - static_cast<float>(index));
    }

private:
    static constexpr int steps = 256;

    static double Factor(const LensCorrection& remedy, int colour, double radius)
    {
        const double place = radius * (lensSamples - 1);
        const int index = std::min(static_cast<int>(place), lensSamples - 2);
        const auto at = [&](int i) {
            const double green = 1 + static_cast<double>(remedy.green[i]) / 16384;
            const int64_t edge = colour == 0 ? remedy.red[i] : colour == 2 ? remedy.blue[i] : 0;
            return green * (1 + static_cast<double>(edge) / 2097152);
        };
        return std::lerp(at(index), at(index + 1), place - index);
    }

    bool m_isStraight;
    std::array<std::array<float, steps + 1>, 3> m_factors{};
};

// The noise.

uint64_t Scramble(uint64_t value)
{
    value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9U;
    value = (value ^ value >> 27) * 0x94D049BB133111EBU;
    return value ^ value >> 31;
}

// Nearly normal, of mean 0 and deviation 1.
float Random(uint64_t place)
{
    const uint64_t bits = Scramble(place * 0x9E3779B97F4A7C15U + 1);
    const auto sum =
        static_cast<int>((bits & 0xFFFF) + (bits >> 16 & 0xFFFF) + (bits >> 32 & 0xFFFF) + (bits >> 48));
    return static_cast<float>(sum - 2 * 65535) * (1.7320508F / 65536);
}

constexpr float fullWell = 60000;
constexpr float readNoise = 3.5F;

float Deviation(float reading, int iso)
{
    const float electrons = fullWell * 100 / static_cast<float>(iso) / (white - black);
    return std::sqrt(std::max(reading, 0.F) * electrons + readNoise * readNoise) / electrons;
}

bool Differ(const LinearRgb& a, const LinearRgb& b)
{
    const float first = a.red + 2 * a.green + a.blue;
    const float second = b.red + 2 * b.green + b.blue;
    return std::abs(first - second) > 0.12F * (first + second);
}

// Whether a photosite differs from one of its four neighbours, whose rows lie `stride` apart.
bool HasDetail(const LinearRgb* centre, int stride)
{
    return Differ(*centre, centre[1]) || Differ(*centre, centre[stride]) || Differ(*centre, centre[-1]) ||
           Differ(*centre, centre[-stride]);
}

// A photosite gathers the light of its area and a little more. `look` takes places from its centre.
template <typename Look>
LinearRgb GatherLight(const Look& look)
{
    constexpr float places[4][2] = {{-0.2F, -0.6F}, {0.6F, -0.2F}, {0.2F, 0.6F}, {-0.6F, 0.2F}};
    LinearRgb light;
    for (const auto& [x, y] : places) {
        const LinearRgb part = look(x, y);
        light.red += part.red / 4;
        light.green += part.green / 4;
        light.blue += part.blue / 4;
    }
    return light;
}

// The values of the file that describe the camera.

void DescribeColours(RawFile& file, const Shot& shot)
{
    std::vector<int64_t> gains;
    for (const uint8_t colour : shot.pattern)
        gains.push_back(daylightGains[colour]);
    const std::vector<int64_t> triple(daylightGains.begin(), daylightGains.end());
    file.camera.Set(0x7310, TagType::Short, std::vector<int64_t>(4, black));
    // The oldest files bring their own idea of where the sensor's range ends.
    file.camera.Set(0x7311, TagType::Short, {shot.formatVersion == 0x3200 ? 256 : levelScale});
    file.camera.Set(0x7312, TagType::SShort, gains);
    file.camera.Set(0x7313, TagType::SShort, gains);
    file.camera.Set(0x7314, TagType::SShort, triple);
    file.camera.Set(0x7315, TagType::SShort, triple);
    file.camera.Set(0x74C5, TagType::SShort, {-33, 18}); // the tint of sepia
    file.camera.Set(0x74C6, TagType::Short, {0});
    file.camera.Set(0x7771, TagType::Short, {0});
    file.camera.Set(0x7800, TagType::SShort, {toSrgb.begin(), toSrgb.end()});

    std::vector<int64_t> encoding(512);
    std::vector<int64_t> finishing(512);
    for (int i = 1; i < 512; ++i) {
        // The two kinds of colour reproduction take a point for 16 i and for 16 (i + 1).
        encoding[i] = std::lround(EncodeLevel(static_cast<float>(16 * i + 8)));
        finishing[i] = std::lround(FinishTone(static_cast<float>(4 * i)));
    }
    file.camera.Set(0x7802, TagType::SShort, std::move(encoding));
    file.camera.Set(0x7803, TagType::SShort, std::move(finishing));
}

struct Setting
{
    uint16_t tag;
    int value;
};

constexpr Setting settings[] = {
    {0x787D, 1}, // colours of the advanced kind
    {0x787A, 25600},
    {0x787B, 32704},
    {0x788D, 9600},
    {0x788E, 19200},
    {0x788F, 6400},
    {0x7890, 16320},
    {0x7882, 6040},
    {0x7883, 4300},
    {0x7884, 4300},
    {0x7885, 4300}, // lights lose their colour
    {0x7886, toneKnee},
    {0x7887, toneKnee + 269 * 64},
    {0x7888, toneKnee + 269 * toneKneeStep + 15},
    {0x7889, 128},
    {0x7880, 2048},
    {0x7881, 512},
    {0x78B0, 64}, // sharpness
    {0x78B8, 512},
    {0x78B9, 64},
    {0x78BC, 1},
    {0x78BF, 160}, // demosaic
};

void DescribeDetails(RawFile& file)
{
    for (const Setting& setting : settings)
        file.camera.Set(setting.tag, TagType::SShort, {setting.value});
    // How fast lights lose their colour as exposed, and one and two stops darker: blown ones would turn pink.
    file.camera.Set(0x787E, TagType::SShort, {512, 170, 300});
    file.camera.Set(0x787F, TagType::SShort, {15360, 15360, 15360});
    file.camera.Set(0x78BD, TagType::Short, {256, 256});
    file.camera.Set(0x788A, TagType::Short, {0, 15, 31, 37, 39, 40, 41, 41});
    file.camera.Set(0x788B, TagType::Short, {0,  12, 19, 24, 27, 30, 33, 35, 37, 39, 41, 42, 44, 45, 47,
                                             48, 50, 54, 59, 62, 66, 72, 78, 83, 86, 86, 86, 86, 86});
    file.camera.Set(0x788C, TagType::Short, {0,  15, 20, 24, 27, 29, 31, 33, 35, 37, 39, 40, 42, 43, 44,
                                             46, 47, 51, 55, 59, 62, 68, 73, 78, 83, 83, 83, 83, 83});
}

// Noise as the camera's makers measured it. Samples within 2.5 deviations are taken for the same tone.
void DescribeNoise(RawFile& file, int iso)
{
    // Above black.
    constexpr int lowerKnee = 64;
    constexpr int upperKnee = 8000;
    // What the engine makes of a noise value of 64.
    constexpr float strength = 69.F * 3 / 256;
    const float low = 2.5F * Deviation(lowerKnee, iso);
    const float high = 2.5F * Deviation(upperKnee, iso);
    // Less would take the black out of red and blue between fine lines.
    const int detail = iso <= 400 ? 248 : iso <= 1600 ? 224 : 192;
    const int floor = iso <= 400 ? 16 : 768;
    const auto set = [&file](uint16_t first, std::initializer_list<int64_t> values) {
        for (const int64_t value : values)
            file.camera.Set(first++, TagType::Short, {value});
    };
    // Nothing is added to black while noise is reduced.
    set(0x78C0, {0, 0, 0, 0, 0});
    set(0x78C5, {black + lowerKnee, black + upperKnee, std::lround(low / strength),
                 std::lround((high - low) * 4096 / (upperKnee - lowerKnee) / strength)});
    set(0x78C9, {64, 64, 64, detail, detail, detail, 8184, 8184, 8184});
    set(0x78D2, {0, 0, 0, 500, 500, 512});
    set(0x78D8, {floor, floor, floor, floor, 0, 0, 0, 0});
    // Up to ISO 200, noise reduction would gain little, and lose fine lines.
    set(0x78A0, {iso > 200, iso > 200});
    if (iso >= 800)
        file.AddChromaNoiseReduction();
}

struct Style
{
    const char* name;
    int saturation;
};

// 512 keeps the colours as they are; the lifted tones need more.
constexpr Style pictureStyles[] = {{"Standard", 612},  {"Vivid", 740},  {"Neutral", 530}, {"Portrait", 570},
                                   {"Landscape", 700}, {"Sunset", 670}, {"BW", 612},      {"Sepia", 612}};

void DescribeStyles(RawFile& file, const Shot& shot)
{
    file.styles.clear();
    for (const Style& style : pictureStyles) {
        TagSet& tags = file.AddStyle(style.name);
        std::vector<int64_t> chroma{-167, -346, -167, -346};
        chroma.insert(chroma.end(), 4, style.saturation);
        tags.Set(0x7771, TagType::Short, {0});
        tags.Set(0x7842, TagType::SShort, chroma);
        if (shot.style == style.name) {
            // For the camera's own white balance, and for all others.
            file.camera.Set(0x7841, TagType::SShort, chroma);
            file.camera.Set(0x7842, TagType::SShort, chroma);
        }
    }
    file.makerNote.SetText(0xB020, shot.style);
}

int64_t Orientation(int quarterTurns)
{
    constexpr std::array<int64_t, 4> orientations{1, 6, 3, 8};
    return orientations[quarterTurns & 3];
}

int64_t Digits(int number)
{
    return number / 10 % 10 * 16 + number % 10;
}

std::string LensName(const Lens& lens)
{
    const auto fNumber = [](int aperture) {
        return std::to_string(aperture / 10) + "." + std::to_string(aperture % 10);
    };
    std::string name = std::to_string(lens.shortest);
    if (lens.longest)
        name += "-" + std::to_string(lens.longest);
    name += "mm F" + fNumber(lens.aperture);
    return lens.longAperture ? name + "-" + fNumber(lens.longAperture) : name;
}

void DescribeShot(RawFile& file, const Shot& shot)
{
    file.header.SetText(270, "QUOR DSC");
    file.header.SetText(271, "QUOR ");
    file.header.SetText(272, shot.model);
    file.header.Set(274, TagType::Short, {Orientation(shot.quarterTurns)});
    file.header.Set(282, TagType::Rational, {350, 1});
    file.header.Set(283, TagType::Rational, {350, 1});
    file.header.Set(296, TagType::Short, {2});
    file.header.SetText(305, shot.model + " v1.10");
    file.header.SetText(306, shot.dateTime);

    const Lens& lens = shot.lens;
    const int longest = std::max(lens.shortest, lens.longest);
    // A picture at 0 stops of this scene: 1/60 s at f/4 and ISO 100.
    const auto time = static_cast<int64_t>(std::lround(60 * shot.iso / 100.0 / std::exp2(shot.stops)));
    file.exif.Set(0x829A, TagType::Rational, {1, std::max<int64_t>(time, 1)});
    file.exif.Set(0x829D, TagType::Rational, {40, 10});
    file.exif.Set(0x8822, TagType::Short, {3});
    file.exif.Set(0x8827, TagType::Short, {shot.iso});
    file.exif.Set(0x9000, TagType::Undefined, {'0', '2', '2', '1'});
    file.exif.SetText(0x9003, shot.dateTime);
    file.exif.SetText(0x9004, shot.dateTime);
    file.exif.Set(0x9204, TagType::SRational, {std::lround(10 * shot.stops), 10});
    file.exif.Set(0x9205, TagType::Rational, {std::lround(200 * std::log2(lens.aperture / 10.0)), 100});
    file.exif.Set(0x9207, TagType::Short, {5});
    file.exif.Set(0x9208, TagType::Short, {0});
    file.exif.Set(0x9209, TagType::Short, {16});
    file.exif.Set(0x920A, TagType::Rational, {10 * longest, 10});
    file.exif.Set(0xA001, TagType::Short, {1});
    file.exif.Set(0xA002, TagType::Long, {shot.width});
    file.exif.Set(0xA003, TagType::Long, {shot.height});
    file.exif.Set(0xA402, TagType::Short, {0});
    file.exif.Set(0xA403, TagType::Short, {0});
    file.exif.Set(0xA405, TagType::Short, {longest});
    file.exif.Set(
        0xA432, TagType::Rational,
        {lens.shortest, 1, longest, 1, lens.aperture, 10, std::max(lens.aperture, lens.longAperture), 10});
    file.exif.SetText(0xA434, LensName(lens));

    file.makerNote.Set(0x0115, TagType::Long, {0});
    file.makerNote.Set(0xB021, TagType::Long, {5200});
    file.makerNote.Set(0xB02A, TagType::Byte,
                       {0, Digits(lens.shortest / 100), Digits(lens.shortest), Digits(lens.longest / 100),
                        Digits(lens.longest), Digits(lens.aperture), Digits(lens.longAperture), 0});
}

// The small picture always has 160 x 120 pixels, with black bands where the big one has none.
void AddPreviews(RawFile& file, const Scene& seen, const Shot& shot)
{
    constexpr int previewHeight = 1080;
    constexpr int thumbnailWidth = 160;
    constexpr int thumbnailHeight = 120;
    const PictureInformation plain{shot.model, shot.dateTime, 1};
    const int previewWidth = previewHeight * shot.width / shot.height / 8 * 8;
    std::vector<uint8_t> preview =
        EncodeJpeg(AsRgb8(seen, previewWidth, previewHeight), previewWidth, previewHeight, 85, plain);

    const int height = std::min(previewHeight * thumbnailWidth / previewWidth, thumbnailHeight);
    const std::vector<uint8_t> small = AsRgb8(seen, thumbnailWidth, height);
    std::vector<uint8_t> banded(static_cast<size_t>(thumbnailWidth) * thumbnailHeight * 3);
    std::ranges::copy(small, banded.begin() + (thumbnailHeight - height) / 2 * thumbnailWidth * 3);
    file.AddPreviews(std::move(preview), previewWidth, previewHeight,
                     EncodeJpeg(banded, thumbnailWidth, thumbnailHeight, 80, plain));
}

} // namespace

Scene OnSensor(const Scene& scene, const Shot& shot)
{
    return [scene, turns = shot.quarterTurns & 3, scale = 1 / shot.zoom, x0 = shot.centreX,
            y0 = shot.centreY](float x, float y) {
        if (turns == 1)
            x = -std::exchange(y, x);
        else if (turns == 2)
            x = -x, y = -y;
        else if (turns == 3)
            y = -std::exchange(x, y);
        return scene(x0 + x * scale, y0 + y * scale);
    };
}

std::vector<uint16_t> Expose(const Scene& scene, const Shot& shot)
{
    const int width = shot.width;
    const int height = shot.height;
    const Scene framed = OnSensor(scene, shot);
    const LensMap lens(shot.lens);
    const Matrix sensor = FromSrgb();
    const float scale = 2.F / static_cast<float>(std::min(width, height));
    const float left = -0.5F * scale * static_cast<float>(width - 1);
    const float top = -0.5F * scale * static_cast<float>(height - 1);
    const float byCorner = 1 / std::sqrt(left * left + top * top);
    const auto look = [&](float column, float row, int colour) {
        const float x = left + scale * column;
        const float y = top + scale * row;
        const float factor = lens.Factor(colour, std::sqrt(x * x + y * y) * byCorner);
        return framed(x * factor, y * factor);
    };

    std::array<float, 3> gains;
    for (int colour = 0; colour < 3; ++colour)
        gains[colour] = levelOfWhite * 512 / levelScale * std::exp2(shot.stops) * one /
                        static_cast<float>(daylightGains[colour]);

    std::vector<uint16_t> mosaic(static_cast<size_t>(width) * height);
    constexpr int bandHeight = 32;
    ForEachRow((height + bandHeight - 1) / bandHeight, [&](int band) {
        // One row and column of neighbours on every side.
        const int first = band * bandHeight;
        const int last = std::min(first + bandHeight, height);
        const int stride = width + 2;
        std::vector<LinearRgb> lights(static_cast<size_t>(stride) * (last - first + 2));
        for (int row = first - 1; row <= last; ++row)
            for (int column = -1; column <= width; ++column)
                lights[static_cast<size_t>(row - first + 1) * stride + column + 1] =
                    look(static_cast<float>(column), static_cast<float>(row), 1);

        for (int row = first; row < last; ++row) {
            for (int column = 0; column < width; ++column) {
                const LinearRgb* centre = &lights[static_cast<size_t>(row - first + 1) * stride + column + 1];
                const int colour = shot.pattern[(row & 1) * 2 + (column & 1)];
                const auto lookAround = [&](float x, float y) {
                    return look(static_cast<float>(column) + x, static_cast<float>(row) + y, colour);
                };
                const LinearRgb light = HasDetail(centre, stride) ? GatherLight(lookAround) : *centre;
                const float* weights = &sensor[static_cast<size_t>(3) * colour];
                const float reading = gains[colour] * (weights[0] * light.red + weights[1] * light.green +
                                                       weights[2] * light.blue);
                const size_t place = static_cast<size_t>(row) * width + column;
                const float noisy = reading + Deviation(reading, shot.iso) * Random(place);
                mosaic[place] = static_cast<uint16_t>(std::clamp(noisy + black + 0.5F, 0.F, float{white}));
            }
        }
    });
    return mosaic;
}

RawFile Photograph(const Scene& scene, const Shot& shot)
{
    RawFileOptions options;
    options.width = shot.width;
    options.height = shot.height;
    options.pattern = shot.pattern;
    options.formatVersion = shot.formatVersion;
    options.packing = shot.packing;
    options.modelId = shot.modelId;
    options.mosaic = Expose(scene, shot);
    RawFile file(std::move(options));

    DescribeShot(file, shot);
    DescribeColours(file, shot);
    DescribeDetails(file);
    DescribeNoise(file, shot.iso);
    DescribeStyles(file, shot);
    file.AddWhiteBalancePresets();
    file.AddRangeAdjustment(shot.adjustment, shot.adjustmentLevel);
    // How much brighter shadows and lights may become, in 1/1024 stops: the lights stay as exposed.
    file.camera.Set(0x790A, TagType::SShort, {2560});
    file.camera.Set(0x790B, TagType::SShort, {0});
    file.AddLens(Remedy(shot.lens));

    const Scene exposed = [framed = OnSensor(scene, shot), light = std::exp2(shot.stops)](float x, float y) {
        const LinearRgb colour = framed(x, y);
        return LinearRgb{light * colour.red, light * colour.green, light * colour.blue};
    };
    AddPreviews(file, exposed, shot);
    file.MakeRewritable();
    return file;
}

RawFile BenchmarkFile()
{
    Shot shot;
    shot.adjustment = RangeAdjustment::AutomaticFixed;
    shot.lens.isBent = true;
    RawFile file = Photograph(StillLife, shot);
    // The noise values of ISO 1600.
    constexpr int noise[] = {256, 4096, 81,  204, 27,  27,  27,  128, 136, 128, 3072, 3072, 3072, 0,
                             0,   0,    512, 512, 128, 768, 768, 768, 768, 0,   0,    0,    0};
    for (size_t i = 0; i < std::size(noise); ++i)
        file.camera.Set(static_cast<uint16_t>(0x78C5 + i), TagType::Short, {noise[i]});
    file.AddChromaNoiseReduction();
    return file;
}
