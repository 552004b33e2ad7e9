#include "PlainPixels.h"
#include "VmTaskChromaSuppres.h"
#include "VmTaskEffect.h"
#include "VmTaskLinearMatrix.h"
#include "VmTaskMainGamma.h"
#include "VmTaskRGB2YCC.h"
#include "VmTaskRGBConversion.h"
#include "VmTaskSSCS.h"
#include "VmTaskYGamma.h"

#include <algorithm>
#include <cmath>

using namespace quor_velmic;

namespace {

constexpr SampleRange positive{0, 32767};
constexpr SampleRange any{-32768, 32767};

std::shared_ptr<VmGammaTable> MakeRandomCurve()
{
    auto curve = std::make_shared<VmGammaTable>();
    std::mt19937 random(5);
    for (int i = -32768; i < 32768; ++i)
        (*curve)[i] = int16_t(random());
    return curve;
}

} // namespace

TEST(ColourStages, PixelsCloseToSaturationLoseTheirColour)
{
    struct Case
    {
        const char* name;
        std::array<int16_t, 4> levels; // saturation, thresholds of R, G and B
        std::array<uint8_t, 4> weights;
        int highest;
        int exposure = 0;
        double exposureOfLevels = 1;
    };
    const Case cases[] = {
        {"default", {9414, 0, 6, 0}, {32, 32, 32, 32}, 12000},
        {"only lights", {16000, 14000, 15000, 13000}, {32, 32, 32, 32}, 16383},
        {"short ramps", {5010, 5009, 5000, 4980}, {40, 20, 30, 38}, 5100},
        {"long ramps", {32767, 0, 0, 0}, {32, 32, 32, 32}, 32767},
        {"threshold at saturation", {9414, 100, 9414, 100}, {32, 32, 32, 32}, 32767},
        {"two stops darker", {6040, 4300, 4200, 4100}, {32, 32, 32, 32}, 3000, -600, 0.25},
        {"brighter", {6040, 4300, 4200, 4100}, {32, 32, 32, 32}, 8191, 300},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Property property;
        property.m_cfaPattern = {1, 0, 2, 1};
        std::ranges::copy(c.levels, property.m_nrParam.begin() + 8);
        property.m_dex78F7 = c.weights;
        VmParameter parameter;
        parameter.property = &property;
        parameter.exposure = c.exposure;
        VmTaskSSCS stage(nullptr);
        const SampleRange range{std::max(c.highest - 12000, 0), c.highest};
        ExpectPixels(stage, {}, &parameter, {range, range, range}, [&](Pixel in, int, int) {
            return FadeSaturatedPlainly(property, c.exposureOfLevels, in);
        });
    }
}

TEST(ColourStages, MatrixIsLimitedAsTheColourReproductionWants)
{
    struct Case
    {
        int advanced;
        std::array<int16_t, 9> matrix;
    };
    const Case cases[] = {
        {0, {1024, 0, 0, 0, 1024, 0, 0, 0, 1024}},
        {1, {1800, -600, -176, -250, 1500, -226, 20, -700, 1704}},
        {0, {32767, -32768, 1, 5, 5000, 15000, -10000, -20000, -30000}},
    };
    for (const auto& c : cases) {
        VmParameter parameter;
        parameter.flagHueTurnBlock = c.advanced;
        parameter.linearMatrix = c.matrix;
        VmTaskLinearMatrix stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {positive, positive, positive},
                     [&](Pixel in, int, int) { return MultiplyPlainly(parameter, in); });
    }
}

TEST(ColourStages, GammasReadSignedSamples)
{
    const auto curve = MakeRandomCurve();
    VmParameter parameter;
    parameter.mainGammaTable = parameter.yGammaTable = curve;
    VmTaskMainGamma mainGamma(nullptr);
    ExpectPixels(mainGamma, {}, &parameter, {any, any, any}, [&](Pixel in, int, int) {
        return Pixel{(*curve)[int16_t(in[0])], (*curve)[int16_t(in[1])], (*curve)[int16_t(in[2])]};
    });
    VmTaskYGamma yGamma(nullptr);
    ExpectPixels(yGamma, {}, &parameter, {any, any, any}, [&](Pixel in, int, int) {
        return Pixel{(*curve)[int16_t(in[0])], in[1], in[2]};
    });
}

TEST(ColourStages, LuminanceHasItsOwnWeights)
{
    for (const auto& weights : {std::array<int16_t, 3>{2432, 4864, 896}, {32767, 32767, -32768}}) {
        VmParameter parameter;
        parameter.yWeights = weights;
        VmTaskRGB2YCC stage(nullptr);
        constexpr SampleRange range{-20000, 20000};
        ExpectPixels(stage, {}, &parameter, {range, range, range},
                     [&](Pixel in, int, int) { return SplitPlainly(weights, in); });
    }
}

TEST(ColourStages, ColoursComeBackFromLuminanceAndDifferences)
{
    VmTaskRGBConversion stage(nullptr);
    ExpectPixels(stage, {}, nullptr, {positive, any, any},
                 [](Pixel in, int, int) { return JoinPlainly(in); });
}

TEST(ColourStages, ShadowsAndLightsLoseTheirColour)
{
    auto curve = std::make_shared<VmGammaTable>();
    auto inverse = std::make_shared<VmGammaTable>();
    auto yInverse = std::make_shared<std::array<int16_t, 16384>>();
    for (int i = 0; i < 32768; ++i) {
        (*curve)[i] = int16_t(std::sqrt(i / 8192.0) * 8192);
        (*inverse)[i] = int16_t(std::min(i * (i / 8192.0), 32767.0));
    }
    for (int i = 0; i < 16384; ++i)
        (*yInverse)[i] = int16_t(i);
    struct Case
    {
        const char* name;
        int model;
        int exposure;
        int level, gain; // as the table of models gives them
        double boost;
        int lowGain = 2000;
    };
    const Case cases[] = {
        {"as shot", 320, 0, 500, 14000, 0},
        {"brighter", 256, 450, 500, 14000, 0},
        {"the file's own values at -1", 320, -300, 400, 13000, 1},
        {"between 0 and -1", 320, -150, 450, 13500, 0.5},
        {"between -1 and -2", 320, -450, 350, 12500, 0.5},
        {"at -2", 320, -600, 300, 12000, 0},
        {"below -2 as at 0", 320, -601, 500, 14000, 0},
        {"a known model at -1", 259, -300, 89, 15360, 1},
        {"a known model at -2", 256, -600, 109, 14080, 0},
        {"a known model near 0", 260, -30, 468, 14136, 0.1},
        {"a known model with its own level near 0", 274, -75, 403, 14340, 0.25},
        {"steep shadows", 320, -590, 303, 12033, 0.1 / 3, 32767},
        {"no shadows", 320, 0, 500, 14000, 0, -5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Property property;
        property.m_modelId = c.model;
        property.m_chromaSuppressLevel = {500, 400, 300};
        property.m_chromaSuppressGain = {14000, 13000, 12000};
        property.m_chromaSuppress7880 = int16_t(c.lowGain);
        property.m_chromaSuppress7881 = 900;
        VmParameter parameter;
        parameter.property = &property;
        parameter.exposure = c.exposure;
        parameter.exposureGain = int16_t(std::pow(2, c.exposure / 300.0) * 64);
        parameter.mainGammaTable = parameter.yGammaTable = curve;
        parameter.inverseMainGammaTable = inverse;
        parameter.inverseYGammaTable = yInverse;

        const PlainFade fade(parameter, c.level, c.gain, c.boost);
        VmTaskChromaSuppres stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {SampleRange{-3000, 17000}, any, any},
                     [&](Pixel in, int, int) { return FadePlainly(fade, in); });
    }
}

TEST(ColourStages, EffectsReplaceTheColours)
{
    struct Case
    {
        int style, model;
        int red, blue; // in the middle tones
    };
    const Case cases[] = {{16, 320, 0, 0}, {17, 259, 832, -1152}, {17, 320, 64 * 700, 64 * -12}};
    for (const auto& c : cases) {
        Property property;
        property.m_styleMode = c.style;
        property.m_modelId = c.model;
        property.m_tag74C5 = {-12, 700};
        VmParameter parameter;
        parameter.property = &property;
        VmTaskEffect stage(nullptr);
        ExpectPixels(stage, {}, &parameter, {SampleRange{0, 17000}, any, any},
                     [&](Pixel in, int, int) { return TintPlainly(c.red, c.blue, in); });
    }
}
