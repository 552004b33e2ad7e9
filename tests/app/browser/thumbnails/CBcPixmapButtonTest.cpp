#include "CBcPixmapButton.h"
#include "BcPixmapButtonManager.h"

#include <gtest/gtest.h>

#include <string_view>

namespace {

XpPixmapNSImageRGBA8NonPremultiplied* LoadImage(const char* name)
{
    const bool isFilterButton = std::string_view(name).starts_with("Button");
    auto image = std::make_unique<XpPixmapNSImageRGBA8NonPremultiplied>();
    return image->Create(isFilterButton ? 32 : 12, 12) == XpOK ? image.release() : nullptr;
}

} // namespace

TEST(PixmapButton, ShowsItsStateWhilePressed)
{
    struct Case
    {
        int kind;
        bool wasChecked;
        int pressedState;
        bool afterRelease, afterCancel;
    };
    for (const Case& c : {Case{2, false, 2, true, false}, Case{2, true, 3, false, true},
                          Case{1, false, 1, true, true}, Case{0, true, 0, false, false}}) {
        for (const bool isCancelled : {false, true}) {
            CBcPixmapButton button(c.kind, 1);
            button.SetChecked(c.wasChecked);
            button.Press();
            EXPECT_EQ(button.GetState(), c.pressedState);
            EXPECT_EQ(button.IsChecked(), !c.wasChecked);
            if (isCancelled)
                button.Cancel();
            else
                button.Release();
            EXPECT_EQ(button.IsChecked(), isCancelled ? c.afterCancel : c.afterRelease);
            EXPECT_EQ(button.GetState(), int(button.IsChecked()));
            EXPECT_FALSE(button.IsPressed());
        }
    }
}

TEST(PixmapButton, TakesNameAndSizeFromItsManager)
{
    XpSetNamedImageLoader(LoadImage);
    const BcPixmapButtonManager stars(0);
    const BcPixmapButtonManager labels(2);
    const BcPixmapButtonManager filters(4);
    XpSetNamedImageLoader(nullptr);
    const BcPixmapButtonManager none(3);

    EXPECT_STREQ(stars.GetName(0, 0), "RateDotSmall");
    EXPECT_STREQ(stars.GetName(5, 0), "RateStar");
    EXPECT_STREQ(labels.GetName(0, 2), "ColorLabel_Green_Off");
    EXPECT_STREQ(filters.GetName(3, 3), "ButtonLabelBlue_Off_Push");
    EXPECT_STREQ(filters.GetName(4, 4), "ButtonRAW_On_Normal");
    EXPECT_STREQ(filters.GetName(6, 4), "");
    EXPECT_EQ(labels.GetImage(1, 0), nullptr);
    EXPECT_EQ(labels.GetImage(6, 1), nullptr);
    EXPECT_EQ(none.GetImage(0, 0), nullptr);

    CBcPixmapButton button(1, 3);
    button.SetPosition({37, 246});
    EXPECT_FALSE(button.HitTest({37, 246}));
    button.SetManager(&labels);
    EXPECT_TRUE(button.HitTest({37, 246}));
    EXPECT_TRUE(button.HitTest({48, 257}));
    EXPECT_FALSE(button.HitTest({49, 246}));
    button.SetManager(&filters);
    EXPECT_TRUE(button.HitTest({49, 246}));
}
