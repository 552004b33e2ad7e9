#include "Property.h"
#include "VmCCompLut.h"
#include "VmCameraLutMakerVorna.h"
#include "VmMainLutMaker.h"
#include "VmYcCompLut.h"

#include <gtest/gtest.h>
#include <memory>

using namespace quor_velmic;

namespace {

struct Node
{
    int luminance, red, blue;
    VmYcc colour;
};

void ExpectNodes(const VmLut3D& table, std::initializer_list<Node> nodes)
{
    for (const Node& node : nodes) {
        const VmYcc& colour = table.GetNode(node.luminance, node.red, node.blue);
        SCOPED_TRACE(testing::Message() << node.luminance << ' ' << node.red << ' ' << node.blue);
        EXPECT_NEAR(colour.luminance, node.colour.luminance, 1);
        EXPECT_NEAR(colour.chroma.red, node.colour.chroma.red, 1);
        EXPECT_NEAR(colour.chroma.blue, node.colour.chroma.blue, 1);
    }
}

VmCameraLutMakerVorna::Input Neutral()
{
    VmCameraLutMakerVorna::Input input;
    input.gains = {0, 0, 0, 0, 1024, 1024, 1024, 1024};
    return input;
}

// Returns the entry for a colour difference that lies on the grid of the table.
VmChroma Corrected(const VmCameraLutMakerVorna::Input& input, VmChroma chroma)
{
    const auto table = std::make_unique<VmLut2D>();
    VmCameraLutMakerVorna::Make(input, *table);
    return table->Get((chroma.red + 32768 + 511) / 512, (chroma.blue + 32768 + 511) / 512);
}

} // namespace

TEST(VmCameraLutMakerVorna, AppliesGainsAndPullsTowardsCentres)
{
    auto limited = Neutral();
    limited.isLimited = true;
    auto pulled = Neutral();
    pulled.isPulled = true;
    pulled.pullLevels = {1024, 1024, 0};
    pulled.pullStrength = {1024, 1024, 1024, 1024};
    pulled.pullScale = {1024, 1024, 1024, 1024};
    pulled.pullCentres = {640, 640, 640, 640, 640, 640, 640, 640};

    const struct
    {
        const char* name;
        VmCameraLutMakerVorna::Input input;
        VmChroma chroma;
        VmChroma result;
    } cases[] = {
        {"red", Neutral(), {6656, 0}, {14083, 6008}},
        {"blue", Neutral(), {0, 6656}, {1811, 14084}},
        {"grey", Neutral(), {0, 0}, {0, 0}},
        {"end", Neutral(), {32767, 32767}, {32767, 32767}},
        {"limited end", limited, {32767, 32767}, {11395, 14403}},
        {"near a centre", pulled, {0, 0}, {897, 1134}},
    };
    for (const auto& c : cases) {
        const VmChroma result = Corrected(c.input, c.chroma);
        EXPECT_NEAR(result.red, c.result.red, 1) << c.name;
        EXPECT_NEAR(result.blue, c.result.blue, 1) << c.name;
    }
}

TEST(VmCameraLutMakerVorna, ChoosesGainsByWhiteBalance)
{
    Property property;
    property.m_lut7841.fill(1);
    property.m_lut7842.fill(1000);
    property.m_lut7843.fill(100);
    property.m_lut7844.fill(200);
    property.m_lut7845.fill(300);
    property.m_lut7846.fill(400);
    property.m_lut7847 = {1024, 0, 0, 2048};
    property.m_lut7848 = {0, 512, 0, 0};
    const int expected[15] = {1200, 1100, 1200, 1200, 1200, 1200, 1200, 1300,
                              1300, 1300, 1300, 1100, 1400, 1900, 1200};
    for (int mode = 0; mode < 15; mode++)
        EXPECT_EQ(VmCameraLutMakerVorna::Select(property, mode, 1).gains[7], expected[mode]) << mode;
    property.m_isDefaultRecord = 1;
    EXPECT_EQ(VmCameraLutMakerVorna::Select(property, 1, 1).gains[0], 1);
}

TEST(VmCCompLut, InvertsRisingCurves)
{
    const auto forward = std::make_unique<VmGammaTable>();
    const auto inverse = std::make_unique<VmGammaTable>();
    for (int i = -32768; i < 32768; i++)
        (*forward)[i] = int16_t(i);
    VmCCompLut::InvertMainGamma(*forward, *inverse);
    EXPECT_EQ((*inverse)[0], 0);
    for (int i = 1; i < 32768; i++) {
        ASSERT_EQ((*inverse)[i], i - 1);
        ASSERT_EQ((*inverse)[-i], 1 - i);
    }

    // A curve that ends early.
    for (int i = 0; i < 32768; i++)
        (*forward)[i] = int16_t(i / 4);
    const auto inverseY = std::make_unique<VmCCompLut::InverseYGamma>();
    VmCCompLut::InvertYGamma(*forward, *inverseY);
    EXPECT_EQ((*inverseY)[1000], 3999);
    EXPECT_EQ((*inverseY)[8191], 32763);
    EXPECT_EQ((*inverseY)[8192], 32767);
}

TEST(VmCCompLut, LetsColourFadeEarlierInDarkenedPictures)
{
    const Property property;
    const struct
    {
        int exposure;
        VmCCompLut::Limits limits;
    } cases[] = {
        {600, {25600, 32704}}, {0, {25600, 32704}},   {-1, {25547, 32659}},  {-150, {17600, 25952}},
        {-300, {9600, 19200}}, {-450, {8000, 17760}}, {-600, {6400, 16320}}, {-6000, {0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(VmCCompLut::ChromaWeightLimits(c.exposure, property), c.limits) << c.exposure;

    VmCCompLut::InverseYGamma inverse;
    for (int i = 0; i < 16384; i++)
        inverse[i] = int16_t(2 * i);
    const auto weights = VmCCompLut::ChromaWeights({9600, 19200}, inverse);
    EXPECT_EQ(weights[9], 1024);
    EXPECT_EQ(weights[14], 518);
    EXPECT_EQ(weights[19], 0);
    EXPECT_EQ(VmCCompLut::ChromaWeights({9600, 9600}, inverse)[10], 0);
}

class VmYcComp : public testing::Test
{
protected:
    VmYcComp()
    {
        Property property;
        property.ApplyFormat3200Defaults();
        m_input = VmYcCompLut::Select(property);
    }

    VmYcCompLut::Input m_input;
    std::unique_ptr<VmLut3D> m_table = std::make_unique<VmLut3D>();
};

TEST_F(VmYcComp, PullsColoursBackIntoTheGamut)
{
    VmYcCompLut::Make(m_input, *m_table);
    ExpectNodes(*m_table, {{0, 16, 16, {-1, {44, 55}}},
                           {16, 16, 16, {8158, {44, 55}}},
                           {4, 30, 5, {4368, {6889, -4725}}},
                           {10, 2, 12, {8608, {-10225, -1425}}},
                           {16, 28, 16, {6359, {10313, 56}}},
                           {20, 4, 30, {8287, {-7072, 8935}}},
                           {25, 20, 10, {12656, {3917, -7230}}},
                           {31, 0, 0, {13941, {-3559, -3587}}}});
    m_input.variant = 1;
    VmYcCompLut::Make(m_input, *m_table);
    ExpectNodes(*m_table, {{4, 30, 5, {4368, {6709, -4611}}}, {25, 20, 10, {12592, {3917, -7116}}}});
}

TEST_F(VmYcComp, SurvivesCurvesThatNoCameraWrites)
{
    // Without room for a compensation the colours stay as they are, save for the rounding to 8 bits.
    for (const int last : {86, 127, 128, 65535}) {
        m_input.limitCurve[7] = uint16_t(last);
        VmYcCompLut::Make(m_input, *m_table);
        ExpectNodes(*m_table, {{16, 16, 16, {8158, {44, 55}}}});
        EXPECT_NEAR(m_table->GetNode(16, 28, 16).chroma.red, VmLut3D::NodeColour(16, 28, 16).chroma.red, 150)
            << last;
    }

    // With wild values elsewhere, any colours will do, but the work must come to an end.
    m_input.limitCurve.fill(65535);
    m_input.limitCurve[7] = 41;
    m_input.upperBlendCurve.fill(65535);
    m_input.lowerBlendCurve.fill(65535);
    for (const int strength : {-32768, 0, 32767}) {
        m_input.strength = strength;
        VmYcCompLut::Make(m_input, *m_table);
    }
}

TEST(VmMainLutMaker, TurnsHues)
{
    // Angles are cut to 1/1024 of a turn.
    const struct
    {
        VmChroma chroma;
        int hue;
        VmChroma result;
    } cases[] = {
        {{4096, -77}, 0, {4096, -77}},        {{4096, 0}, -256, {0, 4096}},  {{-4096, 0}, -256, {0, 4096}},
        {{-4096, -1}, -256, {0, -4096}},      {{0, 4096}, 128, {4095, -25}}, {{0, 0}, 100, {0, 0}},
        {{32767, 32767}, -128, {284, 32767}},
    };
    for (const auto& c : cases) {
        const VmChroma result = VmMainLutMaker::RotateHue(c.chroma, c.hue);
        EXPECT_NEAR(result.red, c.result.red, 1) << c.chroma.red << ' ' << c.hue;
        EXPECT_NEAR(result.blue, c.result.blue, 1) << c.chroma.red << ' ' << c.hue;
    }
}

TEST_F(VmYcComp, BecomesPartOfTheMainTable)
{
    const auto camera = std::make_unique<VmLut2D>();
    camera->InitIdentity();
    const auto main = std::make_unique<VmLut3D>();

    VmMainLutMaker::Settings settings{
        .weights = {}, .hue = 60, .saturation = -30, .colorSpace = XpColorSpaceSrgb};
    VmMainLutMaker::Make(settings, *camera, nullptr, *main);
    ExpectNodes(*main, {{0, 16, 16, {0, {0, 0}}},
                        {16, 16, 16, {8126, {1, 0}}},
                        {4, 30, 5, {-3121, {9600, -16467}}},
                        {30, 28, 16, {14002, {5178, -7269}}}});

    m_input.variant = 1;
    VmYcCompLut::Make(m_input, *m_table);
    settings = {.weights = {}, .hue = -37, .saturation = 25, .colorSpace = XpColorSpaceAdobeRgb};
    settings.weights.emplace().fill(1024);
    (*settings.weights)[30] = 512;
    VmMainLutMaker::Make(settings, *camera, m_table.get(), *main);
    ExpectNodes(*main, {{0, 16, 16, {0, {0, 0}}},
                        {16, 16, 16, {8161, {28, 47}}},
                        {4, 30, 5, {6395, {4893, -4365}}},
                        {30, 28, 16, {13563, {2312, 328}}},
                        {VmLut3D::size - 1, 16, 16, VmLut3D::NodeColour(VmLut3D::size - 1, 16, 16)}});
}
