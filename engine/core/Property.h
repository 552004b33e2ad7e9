#pragma once

#include "XpColorSpace.h"

#include <array>
#include <cstdint>
#include <vector>

namespace quor_velmic {

// Raw files number the colour spaces of their cameras: 1 is Adobe RGB.
constexpr XpColorSpace GetCameraColorSpace(int number)
{
    return number == 1 ? XpColorSpaceAdobeRgb : XpColorSpaceSrgb;
}

// What a camera says about developing one picture style of one raw image, save for the chroma noise
// reduction and the lens. White balance gains are 1024 = 1.0; arrays of four gains or levels follow the
// colour-filter cell: top-left, top-right, bottom-left, bottom-right. Members without a known meaning are
// named after their tag.
struct StyleProperty
{
    StyleProperty() { m_dexGrid.fill(128); }

    std::array<int32_t, 2> m_tag74A5{};
    std::array<int32_t, 2> m_tag74A6{};
    bool m_isDefaultRecord = false;
    int32_t m_colorMode = 0;
    int32_t m_styleValue = -1; // the colour space: see GetCameraColorSpace
    int32_t m_tag74C6 = -1;
    int32_t m_modelId = -1;
    int32_t m_cameraClass = 0;
    int32_t m_styleMode = 0; // tells black-and-white (16) and sepia pictures (17) from all others

    std::array<uint16_t, 4> m_levels7310{}; // black levels
    uint16_t m_level7311 = 0;               // level scale, 512 = 1.0
    std::array<int16_t, 4> m_asShotGains{};
    std::array<int16_t, 4> m_cameraGains{};
    std::array<int16_t, 3> m_gains7314{}; // R, G, B
    std::array<int16_t, 3> m_gains7315{}; // R, G, B

    // Demosaic and sharpness.
    std::array<int16_t, 13> m_tone78B0{};
    std::array<uint16_t, 2> m_tone78BD{};
    std::array<uint16_t, 2> m_tone78BE{};
    int16_t m_tone78BF = 0;

    std::array<int32_t, 4> m_cfaPattern{}; // colour of each cell position: 0 red, 1 green, 2 blue
    std::array<int16_t, 2> m_tag74C5{};

    std::array<int16_t, 9> m_colorMatrix{}; // 3 x 3, row by row
    std::array<int16_t, 3> m_colorMatrixOffsets{};
    std::array<int16_t, 3> m_tag7801{};
    std::array<int16_t, 512> m_toneCurve1{};
    std::array<int16_t, 512> m_toneCurve2{};

    // Inputs of the camera's chroma lookup table.
    std::array<int16_t, 8> m_lut7841{};
    std::array<int16_t, 8> m_lut7842{};
    std::array<int16_t, 8> m_lut7843{};
    std::array<int16_t, 8> m_lut7844{};
    std::array<int16_t, 8> m_lut7845{};
    std::array<int16_t, 8> m_lut7846{};
    std::array<int16_t, 4> m_lut7847{};
    std::array<int16_t, 4> m_lut7848{};
    int16_t m_lutMode = 0;              // old-format files only
    std::array<int16_t, 2> m_lut76C3{}; // old-format files only
    int16_t m_lut7849 = 0;
    int16_t m_lut784A = 0;
    int16_t m_lut784B = 0;
    std::array<int16_t, 4> m_lut784C{};
    std::array<int16_t, 4> m_lut784D{};
    std::array<int16_t, 8> m_lut784E{};

    // Colour compensation.
    std::array<int16_t, 9> m_ccomp7861{};
    std::array<int16_t, 9> m_ccomp7862{};
    std::array<int16_t, 9> m_ccomp7863{};
    std::array<int16_t, 9> m_ccomp7864{};
    std::array<int16_t, 9> m_ccomp7865{};
    std::array<int16_t, 9> m_ccomp7866{};
    std::array<int16_t, 4> m_ccomp7867{};
    std::array<int16_t, 4> m_ccomp7868{};

    // How fast lights lose their colour, and from which luminance on, each at 0, -1 and -2 stops.
    std::array<int16_t, 3> m_chromaSuppressLevel{};
    std::array<int16_t, 3> m_chromaSuppressGain{};
    int16_t m_chromaSuppress7880 = 0;
    int16_t m_chromaSuppress7881 = 0;

    // Gains of R, G and B. Slots 9, 10, 11, 13 and 15 are for 2500 to 8500 K; 12 and 14 stay 0.
    std::array<std::array<int16_t, 3>, 16> m_whiteBalancePresets{};

    int16_t m_flagHueTurnBlock = 1; // 0 standard, 1 advanced colour reproduction

    // Elements 2 to 7 are the chroma-weight limits of the colour compensation, 8 to 11 the saturation level
    // of the sensor and the thresholds below it (VmTaskSSCS), 12 to 14 the knees of the advanced Y tone
    // table, and 15 is the strength of the Y/C compensation.
    std::array<int16_t, 16> m_nrParam{166,  9600, 25600, 32704, 9600, 19200, 6400,  16320,
                                      9414, 0,    6,     0,     9728, 20480, 21504, 128};
    // Y/C compensation.
    std::array<uint16_t, 8> m_nrCurve788A{};
    std::array<uint16_t, 29> m_nrCurve788B{};
    std::array<uint16_t, 29> m_nrCurve788C{};

    // Raw noise reduction.
    bool m_rawNrOn = true;
    bool m_rawNrOn2 = true;
    std::array<int32_t, 32> m_rawNrParam{576,  0,    0,    0,    0,    760,  3747, 180, 96,  70, 70,
                                         70,   179,  179,  179,  1000, 1000, 1000, 0,   0,   0,  0,
                                         8184, 8184, 8184, 8184, 0,    0,    0,    500, 500, 512};

    // Dynamic-range adjustment.
    bool m_tag78EB = false;
    // Element 2 is the level that was set in the camera, 3 the mode: 0 off, 1 and 2 automatic, 3 manual.
    std::array<uint8_t, 4> m_dex78EC{};
    std::array<int16_t, 7> m_dex78F0{};
    std::array<int16_t, 7> m_dex78F1{};
    std::array<int16_t, 7> m_dex78F2{};
    std::array<uint16_t, 21> m_dex78F3{};
    std::array<uint8_t, 7> m_dex78F4{};
    std::array<uint8_t, 7> m_dex78F5{};
    std::array<uint8_t, 7> m_dex78F6{};
    std::array<uint8_t, 4> m_dex78F7{32, 32, 32, 32}; // weights of the cell positions
    int16_t m_dex78F8 = 4095;
    int16_t m_dex78F9 = 8191;
    uint8_t m_dex78FA = 0;
    uint8_t m_dex78FB = 4;
    std::array<uint8_t, 2> m_dexGridSize{9, 9}; // width, height: at most 225 cells
    std::array<uint8_t, 64> m_dexGrid;          // weights of its top left quadrant, with the centre lines
    int16_t m_dex78FE = 2048;
    std::array<uint8_t, 2> m_dex7901{38, 38};
    int16_t m_dex7903 = 2048;
    uint8_t m_dex7908 = 7;
    std::array<int16_t, 18> m_dex7909{32767, 32767, 32767, 32767, -1,   -1,   -1,   16384, 8192,
                                      8192,  2048,  2048,  4096,  2048, 2048, 4096, 0,     512};
    std::array<uint8_t, 3> m_dex791B{3, 77, 0};
    std::array<int16_t, 3> m_dex791E{-1, -1, 512};
    std::array<uint16_t, 20> m_tag78E1{};

    int16_t m_exifFlash = 0;
    int16_t m_exifIso = 200;
    std::array<int16_t, 4> m_cropRect{}; // left, top, right, bottom, inclusive
};

// The whole record, with the chroma noise reduction and the lens. The parser builds one for the image and one
// for each picture style of the file. Once the image is open nothing writes them, and any thread may read.
struct Property : StyleProperty
{
    Property() = default;
    Property(const Property&) = default;
    // Takes over another picture style. The chroma noise reduction and the lens of the shot stay.
    Property& operator=(const Property& style)
    {
        StyleProperty::operator=(style);
        return *this;
    }

    // Sets the fixed values with which files of format 0x3200 are developed, whatever they hold.
    void ApplyFormat3200Defaults();

    // Chroma noise reduction; off when m_tag794A is 0.
    int16_t m_tag794A = 0;
    int16_t m_tag795E = 0;
    int16_t m_tag794B = 0;
    int16_t m_tag794C = 0;
    int16_t m_tag794D = 0;
    int16_t m_tag794E = 0;
    int16_t m_tag794F = 0;
    int16_t m_tag7950 = 0;
    int16_t m_tag7951 = 0;
    int16_t m_tag7952 = 0;
    int16_t m_tag7953 = 0;
    int16_t m_tag7954 = 0;
    int16_t m_tag7955 = 0;
    int16_t m_tag7956 = 0;
    int16_t m_tag7957 = 0;
    int16_t m_tag7958 = 0;
    int16_t m_tag7959 = 0;
    int16_t m_tag795A = 0;
    int16_t m_tag795B = 0;
    int16_t m_tag795C = 0;
    int16_t m_tag795D = 0;

    // Lens distortion: m_distortionCount samples in each table; 0 when the file has no usable lens data.
    int32_t m_distortionCount = 0;
    std::vector<int16_t> m_distortionA; // green
    std::vector<int16_t> m_distortionB; // red
    std::vector<int16_t> m_distortionC; // blue
    int16_t m_tag7981 = 0;              // the camera's correction setting
    int16_t m_tag797F = 0;
};

} // namespace quor_velmic
