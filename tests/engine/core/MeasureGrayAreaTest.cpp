#include "MeasureGrayArea.h"
#include "VmPNX.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

namespace {

constexpr int black = 100;

class GrayArea : public testing::Test
{
protected:
    GrayArea()
    {
        m_property.m_modelId = 320;
        m_property.m_levels7310 = {black, black, black, black};
        m_property.m_cfaPattern = {1, 0, 2, 1};
        m_property.m_cameraGains = {1024, 2048, 1536, 1024};
        EXPECT_EQ(m_image.m_source.Allocate(16, 12), VmErrorNone);
    }

    // Gives the whole picture these levels above black. Its rows are green, red and blue, green in turn.
    void Fill(int red, int green, int blue)
    {
        const int colours[] = {green, red, blue, green};
        for (int y = 0; y < 12; y++)
            for (int x = 0; x < 16; x++)
                m_image.m_source.GetRow(y)[x] = uint16_t(black + colours[(x & 1) + 2 * (y & 1)]);
    }

    void ExpectGains(const VmRectT<int>& area, double red, double blue)
    {
        const GrayGains gains = MeasureGrayArea(m_image, m_property, area);
        EXPECT_NEAR(gains.red, red, 0.001);
        EXPECT_NEAR(gains.blue, blue, 0.001);
    }

    VmPNX m_image;
    Property m_property;
};

} // namespace

TEST_F(GrayArea, BecomesGrayWhereverItLies)
{
    Fill(1000, 3000, 1500);
    const VmRectT<int> areas[] = {
        {5, 5, 5, 5}, {0, 0, 0, 0}, {15, 11, 15, 11}, {9, 8, 2, 1}, {-50, -50, 99, 99}};
    for (const auto& area : areas)
        ExpectGains(area, 3, 2);

    // A pick on one pixel averages the 4 x 4 around it.
    m_image.m_source.GetRow(4)[5] = black + 1000 + 4 * 500;
    ExpectGains({5, 5, 5, 5}, 3000.0 / 1500, 2);
    ExpectGains({9, 5, 9, 5}, 3, 2);
}

TEST_F(GrayArea, LeansTowardsTheCamerasGainsWhereItCantTell)
{
    const struct
    {
        const char* name;
        int red, green, blue;
        double redGain, blueGain;
    } cases[] = {
        {"black", 0, 0, 0, 2, 1.5},
        {"dark", 150, 150, 150, 1.5, 1.25},
        {"nearly clipped", 15871, 15871, 15871, 2, 1.5},
        {"without red and blue", 0, 5000, 0, 5, 5},
        {"without green", 5000, 0, 5000, 0.2, 0.2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Fill(c.red, c.green, c.blue);
        ExpectGains({4, 4, 9, 9}, c.redGain, c.blueGain);
    }

    Fill(1000, 3000, 1500);
    for (const VmRectT<int>& outside : {VmRectT<int>{100, 4, 110, 9}, {-90, -90, -80, -80}, {17, 0, 17, 9}})
        ExpectGains(outside, 2, 1.5);

    Fill(0, 0, 0);
    m_property.m_modelId = 0;
    m_property.m_gains7315 = {1280, 1024, 3072};
    ExpectGains({4, 4, 9, 9}, 1.25, 3);
}

TEST_F(GrayArea, KnowsTheOtherMosaics)
{
    Fill(1000, 3000, 1500);
    m_property.m_cfaPattern = {0, 1, 1, 2}; // the same samples now mean red 3000, green 1250, blue 3000
    ExpectGains({4, 4, 9, 9}, 1250.0 / 3000, 1250.0 / 3000);

    m_property.m_cfaPattern = {11, 0, 2, 1};
    m_property.m_colorMatrix = {1024, 0, 0, 0, 512, 0, 0, 0, 1024};
    m_property.m_colorMatrixOffsets = {0, 512, 0};
    ExpectGains({4, 4, 9, 9}, 3, 2);
}
