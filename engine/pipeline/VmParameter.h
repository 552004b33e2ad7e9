#pragma once

#include "VmError.h"
#include "VmGammaTable.h"
#include "VmLut3D.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace quor_velmic {

class IVmImage;
struct Property;
class VmTransaction;
class VmUserParameter;
struct VmRenderRequest;

// Radial factors of the lens, by distance from the centre: the samples run from 0 to the half diagonal.
struct VmDistortionTable
{
    static VmDistortionTable Make(const Property& property, const IVmImage& image);

    std::vector<double> red;
    std::vector<double> green;
    std::vector<double> blue;
    double fillScale = 1.0; // at which the corrected picture still covers the frame

    // 0 without lens data, else at least 2.
    int Count() const { return int(green.size()); }
};

// Settings of the raw noise reduction for the colours of the mosaic: red, green, blue.
struct VmRawNrTables
{
    // How much a sample's own value counts against the mean around it: 0 below low, 1024 above high
    // and a straight line between.
    struct MeanWeight
    {
        int32_t low = 0;
        int32_t high = 0;
        int32_t slope = 0; // 65536 = 1 per level

        int32_t operator[](int32_t mean) const
        {
            return mean < low ? 0 : mean > high ? 1024 : (slope * (mean - low)) >> 6;
        }
    };

    std::array<int32_t, 3> noiseLevel{}; // 32 = 1.0
    std::array<int32_t, 3> detailGain{}; // 256 = 1.0
    std::array<int32_t, 3> detailLimit{};
    std::array<MeanWeight, 3> meanWeight{};
};

// Everything that a raw development computes once, before its first tile. Setup fills it, then Prepare;
// after that the stages read it from any number of threads. The tables are shared with
// other developments that need the same ones, so a slider movement makes only what it changes.
class VmParameter
{
public:
    class VmDeXParam;

    // Takes over the settings. Fails without them, or when the image has no properties for their colour mode.
    [[nodiscard]] error Setup(const VmRenderRequest& request);

    // Measures the grey point and makes all tables. The stages may only run when it succeeds. It fails
    // without memory, and when the transaction is cancelled meanwhile.
    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmTransaction* transaction = nullptr);

    // Not owned; both outlive the development.
    const VmUserParameter* userParameter = nullptr;
    const Property* property = nullptr;

    int32_t exposure = 0; // 300 = one stop
    int32_t whiteBalanceMode = 0;
    int32_t saturation = 0;
    int32_t contrast = 0;
    int32_t hue = 0;
    int32_t flagHueTurnBlock = 1; // 0 standard colour, else advanced
    int32_t nrGain = 0;
    int32_t nrEdge = 0;

    // Gains of red and blue relative to green. 1 unless the white balance is taken from a grey point.
    float pickedGainR = 1.0F;
    float pickedGainB = 1.0F;

    int16_t exposureGain = 64;             // 64 = 1.0
    std::array<int16_t, 9> linearMatrix{}; // 1024 = 1.0, row by row
    std::array<int16_t, 3> yWeights{};     // of R, G and B in the luminance, 8192 = 1.0

    std::shared_ptr<const VmGammaTable> mainGammaTable;
    std::shared_ptr<const VmGammaTable> inverseMainGammaTable;
    std::shared_ptr<const VmGammaTable> yGammaTable;
    std::shared_ptr<const std::array<int16_t, 16384>> inverseYGammaTable;
    std::shared_ptr<const VmLut3D> mainLut;

    VmDistortionTable distortion;
    VmRawNrTables rawNrTables;

    // Null when the dynamic-range adjustment is off, or could not be prepared: tiles then pass as they are.
    std::shared_ptr<const VmDeXParam> dexParam;

private:
    void PrepareValues(const VmRenderRequest& request);
    void PrepareGammas(const VmRenderRequest& request);
    void PrepareColours(const VmRenderRequest& request);
    void PrepareDistortion(const VmRenderRequest& request);
    // Defined in VmDeXParam.cpp, as it makes the tables of that class.
    void PrepareDeX(const VmRenderRequest& request);
};

} // namespace quor_velmic
