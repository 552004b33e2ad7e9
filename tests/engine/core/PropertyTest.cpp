#include "Property.h"

#include <gtest/gtest.h>

using quor_velmic::Property;

TEST(Property, AnotherStyleKeepsTheShotsNoiseReductionAndLens)
{
    Property shot;
    shot.m_tag794A = 1;
    shot.m_distortionCount = 2;
    shot.m_distortionA = {3, 4};

    Property style;
    style.m_colorMode = 9;
    style.m_tag795D = 7;
    shot = style;
    EXPECT_EQ(shot.m_colorMode, 9);
    EXPECT_EQ(shot.m_tag794A, 1);
    EXPECT_EQ(shot.m_tag795D, 0);
    EXPECT_EQ(shot.m_distortionA, (std::vector<int16_t>{3, 4}));

    const Property copy(shot);
    EXPECT_EQ(copy.m_tag794A, 1);
    EXPECT_EQ(copy.m_distortionA, shot.m_distortionA);
}
