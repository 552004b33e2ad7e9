#include "VmParameter.h"

#include "IVmImage.h"
#include "MeasureGrayArea.h"
#include "Property.h"
#include "VmCCompLut.h"
#include "VmCameraLutMakerVorna.h"
#include "VmMainLutMaker.h"
#include "VmRenderRequest.h"
#include "VmSaturate.h"
#include "VmTableCache.h"
#include "VmToneLutMaker.h"
#include "VmTransaction.h"
#include "VmUserParameter.h"
#include "VmYcCompLut.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace quor_velmic {
namespace {

struct MainGammaInput
{
    VmToneLutMaker::Curve curve;
    bool isAdvanced;

    bool operator==(const MainGammaInput&) const = default;
};

struct MainGamma
{
    VmGammaTable table;
    VmGammaTable inverse;
};

struct YGammaInput
{
    VmToneLutMaker::Curve curve{};  // standard variant
    std::array<int16_t, 3> knees{}; // advanced variant
    int32_t contrast;
    bool isAdvanced;

    bool operator==(const YGammaInput&) const = default;
};

struct YGamma
{
    VmGammaTable table;
    VmCCompLut::InverseYGamma inverse;
};

struct MainLutInput
{
    VmMainLutMaker::Settings settings;
    std::shared_ptr<const VmLut2D> camera;
    std::shared_ptr<const VmLut3D> ycComp;

    bool operator==(const MainLutInput&) const = default;
};

// Enough for the versions of a picture and its neighbours in a folder; 13 MB when full.
struct Caches
{
    VmTableCache<MainGammaInput, MainGamma> mainGamma{8};
    VmTableCache<YGammaInput, YGamma> yGamma{8};
    VmTableCache<VmCameraLutMakerVorna::Input, VmLut2D> camera{8};
    VmTableCache<VmYcCompLut::Input, VmLut3D> ycComp{8};
    VmTableCache<MainLutInput, VmLut3D> main{8};
};

Caches& GetCaches()
{
    static Caches caches;
    return caches;
}

int32_t Truncate(double value)
{
    return int32_t(std::clamp(value, -1e9, 1e9));
}

// The largest of the three factors at a distance from the centre, in steps of the table.
double LargestFactor(const VmDistortionTable& table, double x)
{
    const int last = table.Count() - 1;
    const int i = std::min(int(x), last);
    const double t = i < last ? x - i : 0;
    const auto at = [&](const std::vector<double>& factors) {
        return t > 0 ? factors[i] + (factors[i + 1] - factors[i]) * t : factors[i];
    };
    return std::max({at(table.red), at(table.green), at(table.blue)});
}

// Returns how far from the centre the correction looks for the pixels of the edges that lie `distance` from
// it and are 2 x `length` long.
double LargestReach(const VmDistortionTable& table, double distance, double length, double step)
{
    double reach = 0;
    for (int i = 0; i < length; i++) {
        const double along = length - i;
        const double radius = std::sqrt(along * along + distance * distance);
        reach = std::max(reach, LargestFactor(table, radius / step) * distance);
    }
    return reach;
}

VmRawNrTables MakeRawNrTables(const std::array<int32_t, 32>& p, int gain, int edge)
{
    VmRawNrTables tables;
    constexpr int lowIndex[3] = {23, 22, 24};
    constexpr int highIndex[3] = {19, 18, 20};
    const double strength = edge / -100.0;
    const double limit = std::min(p[15], 8184);
    for (int k = 0; k < 3; k++) {
        const double level = p[9 + k] / 32.0;
        tables.noiseLevel[k] =
            Truncate((gain >= 0 ? (6 - level) * 0.04 + level : gain * 0.01 * level + level) * 32);

        const auto threshold = [gain](int32_t value) {
            return Truncate(gain < 0 ? double(value) * (gain + 100.0) * 0.01 : value);
        };
        const int32_t low = threshold(p[lowIndex[k]]);
        const int32_t high = threshold(p[highIndex[k]]);
        tables.meanWeight[k] = {low, high, high == low ? 0 : Truncate(65536.0 / (high - low))};

        const double detail = p[12 + k] / 256.0;
        tables.detailGain[k] =
            Truncate((edge >= 0 ? detail * (1 - edge / 100.0) : (1 - detail) * strength + detail) * 256);
        tables.detailLimit[k] = Truncate(edge >= 0 ? limit : (8184 - limit) * strength + limit);
    }
    return tables;
}

} // namespace

VmDistortionTable VmDistortionTable::Make(const Property& property, const IVmImage& image)
{
    const int count = property.m_distortionCount;
    if (count < 2)
        return {};
    VmDistortionTable table;
    for (int i = 0; i < count; i++) {
        const double green = 1 + property.m_distortionA[i] / 16384.0;
        table.green.push_back(green);
        table.red.push_back((1 + property.m_distortionB[i] / 2097152.0) * green);
        table.blue.push_back((1 + property.m_distortionC[i] / 2097152.0) * green);
    }
    const double w = image.GetWidth() / 2.0;
    const double h = image.GetHeight() / 2.0;
    const double step = std::sqrt(w * w + h * h) / (count - 1);
    const double reachX = LargestReach(table, w, h, step);
    const double reachY = LargestReach(table, h, w, step);
    if (reachX <= 0 || reachY <= 0)
        return {}; // no lens has factors of 0 or less at the edges
    table.fillScale = std::min(w / reachX, h / reachY);
    return table;
}

error VmParameter::Setup(const VmRenderRequest& request)
{
    userParameter = request.parameter;
    if (!userParameter)
        return VmErrorFailed;
    property = request.image->GetProperty(userParameter->ColorModeByNum);
    if (!property)
        return VmErrorFailed;
    exposure = userParameter->Exposure;
    whiteBalanceMode = userParameter->WhiteBalanceMode;
    saturation = userParameter->Saturation;
    contrast = userParameter->Contrast;
    hue = userParameter->Hue;
    flagHueTurnBlock = userParameter->FlagHueTurnBlock;
    return VmErrorNone;
}

error VmParameter::Prepare(const VmRenderRequest& request, const VmTransaction* transaction)
{
    using Step = void (VmParameter::*)(const VmRenderRequest&);
    constexpr Step steps[] = {&VmParameter::PrepareValues, &VmParameter::PrepareGammas,
                              &VmParameter::PrepareColours, &VmParameter::PrepareDistortion,
                              &VmParameter::PrepareDeX};
    try {
        for (const Step step : steps) {
            if (transaction && transaction->IsCancelled())
                return VmErrorCancelled;
            (this->*step)(request);
        }
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }
    return VmErrorNone;
}

void VmParameter::PrepareValues(const VmRenderRequest& request)
{
    GrayGains picked;
    if (whiteBalanceMode == 3)
        picked = MeasureGrayArea(*request.image, *property,
                                 {userParameter->GrayPointX0, userParameter->GrayPointY0,
                                  userParameter->GrayPointX1, userParameter->GrayPointY1});
    pickedGainR = picked.red;
    pickedGainB = picked.blue;
    // At least 1, because the stages divide by it.
    exposureGain = std::max<int16_t>(Saturate16(std::pow(2.0, exposure * (1.0 / 300)) * 64), 1);
    linearMatrix = property->m_colorMatrix;
    for (int i = 0; i < 3; i++)
        yWeights[i] = int16_t(property->m_tag7801[i] << 7);
    nrGain = userParameter->nrGain;
    nrEdge = userParameter->nrEdge;
    rawNrTables = MakeRawNrTables(property->m_rawNrParam, nrGain, nrEdge);
}

void VmParameter::PrepareGammas(const VmRenderRequest&)
{
    const bool isAdvanced = flagHueTurnBlock != 0;
    const auto main = GetCaches().mainGamma.Get({property->m_toneCurve1, isAdvanced}, [&](MainGamma& gamma) {
        gamma.table = isAdvanced ? VmToneLutMaker::MakeMainAdvanced(property->m_toneCurve1)
                                 : VmToneLutMaker::MakeMainStandard(property->m_toneCurve1);
        VmCCompLut::InvertMainGamma(gamma.table, gamma.inverse);
    });
    mainGammaTable = {main, &main->table};
    inverseMainGammaTable = {main, &main->inverse};

    YGammaInput input{.contrast = contrast, .isAdvanced = isAdvanced};
    if (isAdvanced)
        std::copy_n(property->m_nrParam.begin() + 12, 3, input.knees.begin());
    else
        input.curve = property->m_toneCurve2;
    const auto y = GetCaches().yGamma.Get(input, [&](YGamma& gamma) {
        const auto& [a, b, c] = input.knees;
        gamma.table = isAdvanced ? VmToneLutMaker::MakeYAdvanced(contrast, a, b, c)
                                 : VmToneLutMaker::MakeYStandard(input.curve, contrast);
        VmCCompLut::InvertYGamma(gamma.table, gamma.inverse);
    });
    yGammaTable = {y, &y->table};
    inverseYGammaTable = {y, &y->inverse};
}

void VmParameter::PrepareColours(const VmRenderRequest&)
{
    Caches& caches = GetCaches();
    MainLutInput input;
    input.settings = {.weights = {},
                      .hue = hue,
                      .saturation = saturation,
                      .colorSpace = GetCameraColorSpace(property->m_styleValue)};

    const auto camera = VmCameraLutMakerVorna::Select(*property, whiteBalanceMode, flagHueTurnBlock);
    input.camera =
        caches.camera.Get(camera, [&](VmLut2D& table) { VmCameraLutMakerVorna::Make(camera, table); });
    if (flagHueTurnBlock != 0) {
        input.settings.weights = VmCCompLut::ChromaWeights(
            VmCCompLut::ChromaWeightLimits(exposure, *property), *inverseYGammaTable);
        const auto ycComp = VmYcCompLut::Select(*property);
        input.ycComp = caches.ycComp.Get(ycComp, [&](VmLut3D& table) { VmYcCompLut::Make(ycComp, table); });
    }
    mainLut = caches.main.Get(input, [&](VmLut3D& table) {
        VmMainLutMaker::Make(input.settings, *input.camera, input.ycComp.get(), table);
    });
}

void VmParameter::PrepareDistortion(const VmRenderRequest& request)
{
    distortion = VmDistortionTable::Make(*property, *request.image);
}

} // namespace quor_velmic
