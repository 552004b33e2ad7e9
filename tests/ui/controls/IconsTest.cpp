#include "Icons.h"

#include "XpPixmap.h"

#include <gtest/gtest.h>

#include <memory>

TEST(Icons, AreSharpOnDenseScreens)
{
    const QIcon icon = Icons::Get("undo");
    const QImage once = icon.pixmap(QSize(16, 16), 1).toImage();
    const QPixmap twice = icon.pixmap(QSize(16, 16), 2);
    EXPECT_EQ(twice.size(), QSize(32, 32));
    EXPECT_EQ(twice.devicePixelRatio(), 2);
    EXPECT_NE(twice.toImage().scaled(16, 16), once); // drawn anew, not enlarged
    EXPECT_NE(icon.pixmap(QSize(16, 16), 1, QIcon::Disabled).toImage(), once);
    EXPECT_TRUE(Icons::Get("no such icon").isNull());
}

TEST(Icons, GiveTheCoreItsMarksAndButtons)
{
    struct Case
    {
        const char* name;
        int width, height;
    };
    Icons::InstallNamedImages();
    for (const Case& c :
         {Case{"RateDotSmall", 13, 13}, Case{"RateStar", 13, 13}, Case{"ColorLabel_Green_Off", 13, 13},
          Case{"ButtonLabelBlue_Off_Push", 32, 22}, Case{"ButtonRAW_On_Normal", 48, 22},
          Case{"SeparatorLine", 2, 24}, Case{"BrokenFileImage.jpg", 408, 304}}) {
        const std::unique_ptr<XpPixmapNSImageRGBA8NonPremultiplied> image(XpLoadNamedImage(c.name));
        ASSERT_TRUE(image) << c.name;
        EXPECT_EQ(image->width, c.width) << c.name;
        EXPECT_EQ(image->height, c.height) << c.name;
    }
    const std::unique_ptr<XpPixmapNSImageRGBA8NonPremultiplied> star(XpLoadNamedImage("RateStar"));
    const unsigned char* middle = star->Row(6) + ptrdiff_t{4} * 6;
    EXPECT_EQ(QColor(middle[0], middle[1], middle[2], middle[3]), Look::star);
    EXPECT_EQ(star->Row(0)[3], 0); // nothing around it
    EXPECT_EQ(XpLoadNamedImage("missing"), nullptr);
    XpSetNamedImageLoader(nullptr);
}
