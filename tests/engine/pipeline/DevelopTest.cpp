#include "IVmRendererCallback.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "RawFile.h"
#include "VmEngine.h"
#include "VmPlanarSet.h"
#include "VmRenderRequest.h"

#include <algorithm>
#include <chrono>
#include <gmock/gmock.h>
#include <mutex>
#include <random>
#include <thread>

using namespace quor_velmic;

namespace {

// The whole developed picture, and how often each pixel has arrived.
class Picture : public IVmRendererCallback
{
public:
    explicit Picture(const VmRectT<int>& area)
        : m_area(area), m_arrivals(static_cast<size_t>(area.GetWidth()) * area.GetHeight())
    {
    }

    void OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        const std::scoped_lock lock(m_mutex);
        for (int y = rectInImage->top; y <= rectInImage->bottom; ++y) {
            for (int x = rectInImage->left; x <= rectInImage->right; ++x) {
                ++m_arrivals[static_cast<size_t>(y - m_area.top) * m_area.GetWidth() + (x - m_area.left)];
                for (int i = 0; i < 3; ++i) {
                    const int value = planes->GetPlanar(i)->GetRow(
                        y - rectInImage->top + rectInSet->top)[x - rectInImage->left + rectInSet->left];
                    darkest = std::min(darkest, value);
                    brightest = std::max(brightest, value);
                }
            }
        }
    }
    void OnProgressRendering(uint32_t, uint32_t, double) override {}
    void OnErrorRendering(uint32_t, uint32_t, error code) override { failure = code; }

    bool IsWhole() const
    {
        return std::ranges::all_of(m_arrivals, [](int count) { return count == 1; });
    }

    int darkest = 0xFFFF;
    int brightest = 0;
    std::atomic<error> failure = VmErrorNone;

private:
    const VmRectT<int> m_area;
    std::vector<int> m_arrivals;
    std::mutex m_mutex;
};

std::unique_ptr<IVmImage> Open(RawFile raw)
{
    const MemoryFile file(raw.Bytes());
    std::unique_ptr<IVmImage> image;
    EXPECT_EQ(OpenImage(image, file.Get(), VmImageTypePNX), VmErrorNone);
    EXPECT_EQ(image->Load(file.Get()), VmErrorNone);
    return image;
}

class DevelopThreads : public testing::Test
{
protected:
    DevelopThreads() { EXPECT_EQ(InitializeEngine(8), 0); }
    ~DevelopThreads() override { TerminateEngine(); }
};

} // namespace

TEST_F(DevelopThreads, MakesAFlatGreyOfAFlatGreyInEverySize)
{
    RawFileOptions options;
    options.width = 1100;
    options.height = 700;
    const auto image = Open(RawFile(options));
    struct Case
    {
        VmRenderMode mode;
        VmRectT<int> area;
    };
    const Case cases[] = {
        {VmRenderModeArea, {100, 50, 899, 349}},
        {VmRenderModeRough, {0, 0, 136, 86}},
        {VmRenderModeHalf, {0, 0, 549, 349}},
        {VmRenderModeFull, {0, 0, 1099, 699}},
    };
    for (const auto& c : cases) {
        Picture picture(c.area);
        VmRenderRequest request;
        request.image = image.get();
        request.parameter = image->GetVersion(0);
        request.callback = &picture;
        request.area = c.area;
        request.requestWord = VmImageTypePNX | c.mode;
        VmHandle handle = 0;
        ASSERT_EQ(StartRendering(&request, &handle), VmErrorNone);
        WaitRendering(handle);
        EXPECT_EQ(picture.failure, VmErrorNone) << "mode " << c.mode;
        EXPECT_TRUE(picture.IsWhole()) << "mode " << c.mode;
        EXPECT_NEAR(picture.darkest, 4096, 40) << "mode " << c.mode;
        EXPECT_NEAR(picture.brightest, 4096, 40) << "mode " << c.mode;
    }
}

TEST_F(DevelopThreads, SurvivesCancelsAtAnyMomentWithEveryStageOn)
{
    RawFileOptions options;
    options.width = 700;
    options.height = 600;
    options.formatVersion = 0x3230;
    RawFile raw(options);
    raw.AddChromaNoiseReduction();
    raw.AddLens({});
    raw.AddRangeAdjustment(RangeAdjustment::AutomaticFixed);
    const auto image = Open(std::move(raw));
    VmUserParameter settings = *image->GetVersion(0);
    settings.enableNR = 1;
    settings.nrGain = 50;
    settings.enableKVD = 1;
    settings.DistortionCorrection = 1;
    settings.toneCurves[3].AddPoint({0.4, 0.5});
    settings.shadingCorrection.Set(80, 10, 10);

    std::mt19937 random(1);
    for (int i = 0; i < 40; ++i) {
        const auto mode = static_cast<VmRenderMode>(VmRenderModeRough + random() % 3);
        Picture picture({0, 0, 699, 599});
        VmUserParameter changed = settings;
        changed.Exposure = static_cast<int>(random() % 600);
        VmRenderRequest request;
        request.image = image.get();
        request.parameter = &changed;
        request.callback = &picture;
        request.requestWord = VmImageTypePNX | mode;
        VmHandle handle = 0;
        ASSERT_EQ(StartRendering(&request, &handle), VmErrorNone);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
        CancelRendering(handle);
        EXPECT_EQ(picture.failure, VmErrorNone);
    }
}
