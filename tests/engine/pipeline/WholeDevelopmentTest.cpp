#include "Camera.h"
#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "PlainChromaNR.h"
#include "PlainDemosaic.h"
#include "PlainDistortion.h"
#include "PlainLight.h"
#include "PlainPixels.h"
#include "PlainRawNR.h"
#include "PlainSharpness.h"
#include "PlainYNR.h"
#include "VmCfaGains.h"
#include "VmColorMode.h"
#include "VmDevelopmentCache.h"
#include "VmEngine.h"
#include "VmTaskDistortion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <thread>
#include <vector>

using namespace quor_velmic;

namespace {

// Develops a picture in plain loops: every stage goes over the whole picture before the next one begins. The
// tables that are worked out beforehand are the engine's own.
class PlainDevelopment
{
public:
    // How many pixels the stages use up on each side of the picture, in whole cells and blocks.
    static constexpr int border = 96;

    PlainDevelopment(IVmImage& image, const VmUserParameter& settings) : m_image(image), m_settings(settings)
    {
        m_settings.ccnrChroma = m_settings.nrChroma;
        m_settings.ynrGain = m_settings.nrGain;
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &m_settings;
        request.requestWord = VmImageTypePNX | VmRenderModeFull;
        EXPECT_EQ(m_parameter.Setup(request), VmErrorNone);
        EXPECT_EQ(m_parameter.Prepare(request), VmErrorNone);
        for (VmToneCurve& curve : m_settings.toneCurves)
            EXPECT_TRUE(curve.GetLut(65536));
    }

    // Returns red, green and blue, with the border.
    const std::vector<PlainPlane>& Run()
    {
        const Property& camera = *m_parameter.property;
        const bool reducesNoise = m_settings.enableNR == 1;
        PlainPlane mosaic = TakeMosaic();
        if (reducesNoise)
            mosaic = PlainRawNR(camera, m_parameter.rawNrTables, m_settings.nrGain).Run(mosaic);
        Balance(mosaic);
        Demosaic(mosaic);
        const double exposure = std::exp2(m_parameter.exposure / 300.0);
        Each([&](const Pixel& pixel) {
            return FadeSaturatedPlainly(camera, m_parameter.dexParam ? exposure : std::min(exposure, 1.0),
                                        pixel);
        });
        if (m_settings.enableKVD != 0)
            EvenOutLight();
        if (m_settings.IsDistortionCorrectionOn())
            StraightenLines();

        Each([&](const Pixel& pixel) { return MultiplyPlainly(m_parameter, pixel); });
        const auto& gamma = *m_parameter.mainGammaTable;
        Each([&](const Pixel& pixel) {
            return Pixel{gamma[int16_t(pixel[0])], gamma[int16_t(pixel[1])], gamma[int16_t(pixel[2])]};
        });
        Each([&](const Pixel& pixel) { return SplitPlainly(m_parameter.yWeights, pixel); });
        const PlainFade fade(m_parameter, camera.m_chromaSuppressLevel[0], camera.m_chromaSuppressGain[0], 0);
        Each([&](const Pixel& pixel) { return FadePlainly(fade, pixel); });
        Sharpen();
        Each([&](const Pixel& pixel) {
            return Pixel{(*m_parameter.yGammaTable)[int16_t(pixel[0])], pixel[1], pixel[2]};
        });
        Each([&](const Pixel& pixel) { return LookUpPlainly(*m_parameter.mainLut, pixel); });
        if (reducesNoise && m_settings.ynrGain > 0)
            m_planes[0] =
                ReduceLuminanceNoisePlainly(m_planes[0], false, m_settings.ynrThreshold, m_settings.ynrGain);
        if (m_settings.ColorModeByNum == VmColorModeBW)
            Each([](const Pixel& pixel) { return TintPlainly(0, 0, pixel); });
        Each(JoinPlainly);
        if (reducesNoise)
            m_planes = PlainChromaNR(camera, m_settings.ccnrChroma).Run(m_planes);
        Each([&](const Pixel& pixel) { return BendPlainly(m_settings, pixel); });
        LightenCorners();
        return m_planes;
    }

private:
    int GetWidth() const { return m_image.GetWidth() + 2 * border; }
    int GetHeight() const { return m_image.GetHeight() + 2 * border; }

    // Around the picture stand the nearest samples of the same colour.
    PlainPlane TakeMosaic() const
    {
        const auto find = [](int place, int size) {
            return place < 0 ? place & 1 : place < size ? place : size - 2 + (place & 1);
        };
        PlainPlane mosaic(GetWidth(), GetHeight());
        mosaic.Each(0, [&](int x, int y) {
            mosaic(x, y) = m_image.GetSourcePlanar()->GetRow(
                find(y - border, m_image.GetHeight()))[find(x - border, m_image.GetWidth())];
        });
        return mosaic;
    }

    void Balance(PlainPlane& mosaic) const
    {
        const VmCfaGains gains(m_parameter, m_settings, *m_parameter.property);
        mosaic.Each(0, [&](int x, int y) {
            const VmRowGain row = gains.GetMosaicRow(0, y);
            const double value = row.scale * std::pow(2.0, -15) * row.gain[x & 1] *
                                 (row.black[x & 1] * -0.0625 + mosaic(x, y) * 0.0625);
            mosaic(x, y) = int(std::clamp(value, -32768.0, 32767.0));
        });
    }

    void Demosaic(const PlainPlane& mosaic)
    {
        const Property& camera = *m_parameter.property;
        VmDemosaicJob job{};
        job.width = GetWidth();
        job.height = GetHeight();
        std::ranges::copy(camera.m_cfaPattern, job.colours);
        job.position[0] = int(std::ranges::find(camera.m_cfaPattern, 0) - camera.m_cfaPattern.begin());
        job.position[1] = int(std::ranges::find(camera.m_cfaPattern, 2) - camera.m_cfaPattern.begin());
        job.contrast = uint16_t(camera.m_tone78B0[8]);
        job.floor = uint16_t(camera.m_tone78B0[9]);
        job.smoothWeights = camera.m_tone78B0[10] != 0;
        job.threeWayBlend = camera.m_tone78B0[12] != 0;
        for (int i = 0; i < 2; ++i) {
            job.passes[i] = uint8_t(camera.m_tone78BD[i] >> 8);
            job.greenShare[i] = camera.m_tone78BE[i];
        }
        job.suppression = uint16_t(camera.m_tone78BF);
        PlainDemosaic::Plane plane(job.width, job.height);
        std::ranges::copy(mosaic.samples, plane.samples.begin());
        const auto rgb = PlainDemosaic(job, 0, 0, plane).Run();
        m_planes.assign(3, PlainPlane(job.width, job.height));
        for (int i = 0; i < 3; ++i)
            std::ranges::copy(rgb[i].samples, m_planes[i].samples.begin());
    }

    void EvenOutLight()
    {
        ASSERT_TRUE(m_parameter.dexParam);
        const VmParameter::VmDeXParam& dex = *m_parameter.dexParam;
        std::vector<uint16_t> planes[3];
        const std::vector<int16_t> nothing(VmDexRowLength(GetWidth()));
        VmDexJob job{};
        SetTables(job, dex);
        for (int i = 0; i < 3; ++i) {
            planes[i].assign(m_planes[i].samples.begin(), m_planes[i].samples.end());
            job.rgb[i] = planes[i].data() + GetWidth() + 1; // every pixel has neighbours
        }
        job.stride = GetWidth();
        job.width = GetWidth() - 2;
        job.height = GetHeight() - 2;
        job.above = job.below = nothing.data();
        job.left = 1 - border - m_image.GetCropRect().left;
        job.top = 1 - border - m_image.GetCropRect().top;
        job.step = 64 / dex.state->camera.cell;
        job.lastColumn = dex.state->lastPlace.x;
        job.lastRow = dex.state->lastPlace.y;
        const PlainLight light(job);
        m_planes[0].Each(1, [&](int x, int y) {
            for (int i = 0; i < 3; ++i)
                m_planes[i](x, y) = light.Adjust(i, x - 1, y - 1);
        });
    }

    void StraightenLines()
    {
        const VmDistortionTable& lens = m_parameter.distortion;
        const double* const factors[] = {lens.red.data(), lens.green.data(), lens.blue.data()};
        std::vector<uint16_t> planes[3];
        VmDistortionJob job{};
        for (int i = 0; i < 3; ++i) {
            planes[i].assign(m_planes[i].samples.begin(), m_planes[i].samples.end());
            job.source[i] = planes[i].data();
            job.factors[i] = factors[i];
        }
        job.sourceStride = job.sourceWidth = GetWidth();
        job.sourceHeight = GetHeight();
        job.sourceLeft = job.sourceTop = -border;
        job.centreX = 0.5 * m_image.GetWidth();
        job.centreY = 0.5 * m_image.GetHeight();
        job.count = lens.Count();
        job.fillScale = lens.fillScale;
        m_planes[0].Each(0, [&](int x, int y) {
            for (int i = 0; i < 3; ++i)
                m_planes[i](x, y) = CorrectPlainly(job, i, x - border, y - border);
        });
    }

    // Sharpens as the engine does with lens data and all sliders in the middle.
    void Sharpen()
    {
        constexpr PlainSharpness sharpness{4 * 331, 50, 50, 25};
        const PlainPlane before = m_planes[0];
        before.Each(1, [&](int x, int y) {
            m_planes[0](x, y) = sharpness.Sharpen([&](int dx, int dy) { return before(x + dx, y + dy); });
        });
    }

    void LightenCorners()
    {
        const VmShadingCorrection& shading = m_settings.shadingCorrection;
        m_planes[0].Each(0, [&](int x, int y) {
            Set(x, y,
                LightenPlainly(
                    shading.GetFactorAt(m_image.GetWidth(), m_image.GetHeight(), x - border, y - border),
                    Get(x, y)));
        });
    }

    template <class Formula>
    void Each(const Formula& formula)
    {
        m_planes[0].Each(0, [&](int x, int y) { Set(x, y, formula(Get(x, y))); });
    }
    Pixel Get(int x, int y) const { return {m_planes[0](x, y), m_planes[1](x, y), m_planes[2](x, y)}; }
    // Planes hold 16 bits, whether a stage reads them with a sign or not.
    void Set(int x, int y, const Pixel& pixel)
    {
        for (int i = 0; i < 3; ++i)
            m_planes[i](x, y) = uint16_t(pixel[i]);
    }

    IVmImage& m_image;
    VmUserParameter m_settings;
    VmParameter m_parameter;
    std::vector<PlainPlane> m_planes;
};

// What the engine delivers. Tiles don't overlap.
class FastDevelopment : public IVmRendererCallback
{
public:
    FastDevelopment(IVmImage& image, VmUserParameter settings, VmRenderMode mode = VmRenderModeFull)
        : planes(3, PlainPlane(image.GetWidth(), image.GetHeight()))
    {
        VmRenderRequest request;
        request.image = &image;
        request.parameter = &settings;
        request.callback = this;
        request.requestWord = VmImageTypePNX | mode;
        request.area = {0, 0, image.GetWidth() - 1, image.GetHeight() - 1};
        VmHandle handle = 0;
        EXPECT_EQ(StartRendering(&request, &handle), VmErrorNone);
        WaitRendering(handle);
    }

    void OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet* set, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rect) override
    {
        for (int i = 0; i < 3; ++i)
            for (int y = 0; y < rect->GetHeight(); ++y)
                std::copy_n(set->GetPlanar(i)->GetRow(rectInSet->top + y) + rectInSet->left, rect->GetWidth(),
                            &planes[i](rect->left, rect->top + y));
    }
    void OnProgressRendering(uint32_t, uint32_t, double) override {}
    void OnErrorRendering(uint32_t, uint32_t, error code) override { ADD_FAILURE() << code; }

    std::vector<PlainPlane> planes;
};

// Soft and hard edges in all colours, from black to beyond white.
LinearRgb Fields(float x, float y)
{
    const float light = 0.02F + 0.6F * (1 + std::sin(9 * x)) * (1 + std::cos(7 * y)) / 2;
    const bool isField = std::sin(31 * x + 5 * y) * std::sin(23 * y - 4 * x) > 0;
    return isField ? LinearRgb{light, 0.6F * light, 0.3F * light}
                   : LinearRgb{0.2F * light, 0.5F * light, light * (1.1F + y) / 2};
}

// From ISO 1600 on, the camera asks for all kinds of noise reduction.
std::unique_ptr<IVmImage> TakePicture(int width, int height)
{
    Shot shot;
    shot.width = width;
    shot.height = height;
    shot.iso = 1600;
    shot.packing = 0;
    shot.lens.isBent = true;
    const MemoryFile file(Photograph(Fields, shot).Bytes());
    std::unique_ptr<IVmImage> image;
    EXPECT_EQ(OpenImage(image, file.Get(), VmImageTypePNX), VmErrorNone);
    EXPECT_EQ(image->Load(file.Get()), VmErrorNone);
    return image;
}

bool IsNearSeam(int place, int size, int reach)
{
    const int from = place / 512 * 512;
    const int to = std::min(from + 512, size);
    return place < from + reach || place >= to - reach;
}

} // namespace

// Four tiles of different sizes, several threads and the fastest instructions make the same picture as the
// plain loops do in one piece.
TEST(WholeDevelopment, EqualsThePlainStagesOneByOne)
{
    struct Case
    {
        const char* name;
        void (*change)(VmUserParameter&);
    };
    const Case cases[] = {
        {"plain", [](VmUserParameter&) {}},
        {"brighter, warmer, standard colours",
         [](VmUserParameter& s) {
             s.Exposure = 150;
             s.WhiteBalanceMode = 2;
             s.ColorTemperature = 6500;
             s.FlagHueTurnBlock = 0;
             s.Saturation = 30;
             s.Contrast = 20;
             s.Hue = -10;
         }},
        {"light evened out",
         [](VmUserParameter& s) {
             s.enableKVD = 2;
             s.KVDAnkle = 60;
         }},
        {"monochrome, with curves and light corners",
         [](VmUserParameter& s) {
             s.ColorModeByNum = VmColorModeBW;
             s.toneCurves[3].AddPoint({0.4, 0.6});
             s.toneCurves[0].AddPoint({0.5, 0.45});
             s.shadingCorrection.Set(80, 30, 20);
         }},
        {"without noise",
         [](VmUserParameter& s) {
             s.enableNR = 1;
             s.nrGain = 40;
             s.nrChroma = 60;
         }},
        {"with straight lines", [](VmUserParameter& s) { s.DistortionCorrection = 1; }},
        {"with everything",
         [](VmUserParameter& s) {
             s.enableNR = 1;
             s.nrGain = 10;
             s.enableKVD = 1;
             s.DistortionCorrection = 1;
             s.toneCurves[1].AddPoint({0.3, 0.35});
             s.shadingCorrection.Set(60, 0, 30);
         }},
    };
    const auto image = TakePicture(560, 528);
    ASSERT_EQ(InitializeEngine(4), 0);
    for (const Case& c : cases) {
        VmUserParameter settings = *image->GetVersion(0);
        settings.enableNR = 0;
        settings.DistortionCorrection = 2;
        c.change(settings);
        const FastDevelopment fast(*image, settings);
        PlainDevelopment plain(*image, settings);
        const std::vector<PlainPlane>& expected = plain.Run();

        // The blocks in which colour noise is looked for end with their tile.
        const int seam = settings.enableNR ? 48 : 0;
        // Places between pixels are counted from the tile's corner: a few fractions fall to the other side.
        const int allowed = settings.IsDistortionCorrectionOn() ? 20 : 0;
        int differences = 0;
        fast.planes[0].Each(0, [&](int x, int y) {
            if (IsNearSeam(x, image->GetWidth(), seam) || IsNearSeam(y, image->GetHeight(), seam))
                return;
            for (int i = 0; i < 3; ++i)
                differences += fast.planes[i](x, y) !=
                               expected[i](x + PlainDevelopment::border, y + PlainDevelopment::border);
        });
        EXPECT_LE(differences, allowed) << c.name;
    }
    TerminateEngine();
}

// Users point at what they see, and the engine measures what the sensor has seen.
TEST(WholeDevelopment, FindsOnTheSensorWhatTheStraightenedPictureShows)
{
    RawFileOptions options;
    options.width = 600;
    options.height = 400;
    for (int y = 0; y < options.height; ++y)
        for (int x = 0; x < options.width; ++x)
            options.mosaic.push_back(uint16_t(2000 + 5 * x + 7 * y));
    RawFile file(options);
    file.camera.Set(0x74C3, TagType::Short, {20, 10, 590, 396});
    LensCorrection lens;
    for (int i = 0; i < 16; ++i) {
        lens.green[i] = -12 * i * i;
        lens.red[i] = 30 * i * i;
    }
    file.AddLens(lens);
    const MemoryFile stored(file.Bytes());
    std::unique_ptr<IVmImage> image;
    ASSERT_EQ(OpenImage(image, stored.Get(), VmImageTypePNX), VmErrorNone);
    ASSERT_EQ(image->Load(stored.Get()), VmErrorNone);
    VmUserParameter straight = *image->GetVersion(0);
    straight.DistortionCorrection = 1;
    VmUserParameter bent = straight;
    bent.DistortionCorrection = 2;
    ASSERT_EQ(InitializeEngine(4), 0);
    const FastDevelopment shown(*image, straight);
    const FastDevelopment seen(*image, bent);
    TerminateEngine();

    const auto find = [&](int x, int y) { return VmFindOnSensor({x, y, x, y}, *image, straight); };
    int farthest = 0;
    for (int y = 0; y < 386; y += 5) {
        for (int x = 0; x < 570; x += 5) {
            const VmRectT<int> place = find(x, y);
            ASSERT_TRUE(place.GetWidth() == 1 && place.GetHeight() == 1 && place.IsInsideOf({600, 400}));
            EXPECT_NEAR(shown.planes[1](20 + x, 10 + y), seen.planes[1](place.left, place.top), 10)
                << x << ", " << y;
            farthest = std::max(farthest, std::abs(place.left - 20 - x));
        }
    }
    EXPECT_GT(farthest, 10);
    EXPECT_EQ(VmFindOnSensor({1, 2, 3, 4}, *image, bent), VmRectT<int>(21, 12, 23, 14));

    // An area that the lens has bent.
    for (const VmRectT<int>& area :
         {VmRectT<int>(2, 3, 90, 60), {250, 150, 330, 240}, {480, 340, 569, 385}}) {
        const VmRectT<int> found = VmFindOnSensor(area, *image, straight);
        EXPECT_GT(found.GetWidth() * found.GetHeight(), area.GetWidth() * area.GetHeight() / 3);
        for (const VmPointT<int> corner : {VmPointT<int>{found.left, found.top},
                                           {found.right, found.top},
                                           {found.left, found.bottom},
                                           {found.right, found.bottom}}) {
            bool isInArea = false;
            for (int y = area.top; y <= area.bottom; ++y) {
                for (int x = area.left; x <= area.right; ++x) {
                    const VmRectT<int> place = find(x, y);
                    isInArea |= std::abs(place.left - corner.x) <= 1 && std::abs(place.top - corner.y) <= 1;
                }
            }
            EXPECT_TRUE(isInArea) << corner.x << ", " << corner.y;
        }
    }
}

// The user moves one slider after the other, and some developments are given up half way. Each result must
// equal that of a picture that was just opened.
TEST(WholeDevelopment, DoesNotDependOnTheOnesBefore)
{
    struct Step
    {
        const char* name;
        void (*change)(VmUserParameter&);
    };
    const Step steps[] = {
        {"as shot", [](VmUserParameter&) {}},
        {"exposure", [](VmUserParameter& s) { s.Exposure = 150; }},
        {"noise", [](VmUserParameter& s) { s.nrGain = 60; }},
        {"fine detail", [](VmUserParameter& s) { s.nrEdge = 80; }},
        {"light evened out", [](VmUserParameter& s) { s.enableKVD = 2; }},
        {"with straight lines", [](VmUserParameter& s) { s.DistortionCorrection = 1; }},
        {"with all noise", [](VmUserParameter& s) { s.enableNR = 0; }},
        {"without noise", [](VmUserParameter& s) { s.enableNR = 1; }},
    };
    const auto image = TakePicture(1070, 780);
    image->GetCache().keepsCleanMosaic = true;
    ASSERT_EQ(InitializeEngine(4), 0);
    VmUserParameter settings = *image->GetVersion(0);
    settings.enableNR = 1;
    settings.enableKVD = 0;
    settings.DistortionCorrection = 2;
    for (const Step& step : steps) {
        step.change(settings);
        for (int microseconds = 100; microseconds < 3000; microseconds *= 2) {
            VmRenderRequest request;
            request.image = image.get();
            request.parameter = &settings;
            request.requestWord = VmImageTypePNX | VmRenderModeFull;
            VmHandle handle = 0;
            ASSERT_EQ(StartRendering(&request, &handle), VmErrorNone);
            std::this_thread::sleep_for(std::chrono::microseconds(microseconds));
            CancelRendering(handle);
        }
        const FastDevelopment next(*image, settings);
        const FastDevelopment first(*TakePicture(1070, 780), settings);
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(next.planes[i].samples == first.planes[i].samples) << step.name;
    }
    TerminateEngine();
}

// The clean mosaic is as large as the sensor's samples, and only kept for pictures that are developed again.
TEST(WholeDevelopment, KeepsTheCleanMosaicOnlyForFurtherDevelopments)
{
    struct Case
    {
        const char* name;
        bool isAskedFor;
        bool hasMemoryCache;
        VmRenderMode mode;
        bool isKept;
    };
    const Case cases[] = {
        {"edited", true, true, VmRenderModeFull, true},
        {"developed once", false, true, VmRenderModeFull, false},
        {"little memory", true, false, VmRenderModeFull, false},
        {"an area", true, true, VmRenderModeArea, false},
    };
    ASSERT_EQ(InitializeEngine(2), 0);
    for (const Case& c : cases) {
        const auto image = TakePicture(64, 48);
        image->GetCache().keepsCleanMosaic = c.isAskedFor;
        SetMemoryCache(c.hasMemoryCache);
        VmUserParameter settings = *image->GetVersion(0);
        settings.enableNR = 1;
        const FastDevelopment before(*image, settings, c.mode);
        VmPlanar& sensor = *image->GetSourcePlanar();
        std::fill_n(sensor.buffer, sensor.byteLength / 2, uint16_t{4000});
        const FastDevelopment after(*image, settings, c.mode);
        EXPECT_EQ(before.planes[1].samples == after.planes[1].samples, c.isKept) << c.name;
    }
    SetMemoryCache(true);
    TerminateEngine();
}
