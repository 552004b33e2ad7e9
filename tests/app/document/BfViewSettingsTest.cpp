#include "BfViewSettings.h"

#include <gtest/gtest.h>

TEST(BfViewSettings, SaysHowFarTheUserCanZoom)
{
    struct Case
    {
        double fitScale;
        double scale;
        bool canZoomOut;
        bool canZoomIn;
    };
    const Case cases[] = {
        {0.25, 0.07, true, true},   {0.25, 0.06, false, true}, {0.05, 0.06, true, true},
        {0.05, 0.059, false, true}, {0, 0.2, true, true},      {0.25, 3.99, true, true},
        {0.25, 5.0, true, false},
    };
    for (const Case& c : cases) {
        BfViewSettings settings;
        settings.SetFitScale(c.fitScale);
        settings.SetScale(c.scale);
        EXPECT_EQ(settings.CanZoomOut(), c.canZoomOut) << c.scale << " with " << c.fitScale;
        EXPECT_EQ(settings.CanZoomIn(), c.canZoomIn) << c.scale;
        EXPECT_LE(settings.GetScale(), 4.0);
    }
}
