#include "XpPixmap.h"

#include <gtest/gtest.h>

#include <memory>

TEST(XpPixmap, KeepsItsRowsUnpaddedInOneBlock)
{
    XpPixmapRGB16 pixmap;
    ASSERT_EQ(pixmap.Create(10, 4), XpOK);
    EXPECT_EQ(pixmap.bytes, 240);
    EXPECT_EQ(pixmap.GetPlane(0)->widthBytes, 60);
    EXPECT_EQ(pixmap.GetPlane(0)->data, pixmap.buffer);
    EXPECT_EQ(pixmap.GetPlane(3)->data, pixmap.buffer + 240);
    EXPECT_EQ(pixmap.GetPlane(3)->width, 0);
    EXPECT_EQ(pixmap.GetPlanePixelFlags(0), 7);
    EXPECT_EQ(pixmap.GetPlanePixelFlags(1), 0);
}

TEST(XpPixmap, RefusesSizesThatNoMemoryHoldsAndIsThenEmpty)
{
    const XpSize sizes[] = {{-1, 5}, {5, -1}, {65536, 65536}, {0x7FFFFFFF, 1}, {40000, 40000}};
    for (const XpSize& size : sizes) {
        XpPixmapRGB8 pixmap;
        ASSERT_EQ(pixmap.Create(2, 2), XpOK);
        EXPECT_EQ(pixmap.Create(size.w, size.h), XpErrNoMemory) << size.w << " x " << size.h;
        EXPECT_EQ(pixmap.buffer, nullptr);
        EXPECT_EQ(pixmap.width, 0);
    }
}

TEST(XpPixmap, ClonesItsPixelsIntoItsOwnMemory)
{
    XpPixmapRGB8 pixmap;
    ASSERT_EQ(pixmap.Create(3, 2), XpOK);
    pixmap.Row(1)[8] = 77;
    const std::unique_ptr<XpPixmapBase> copy(static_cast<XpPixmapBase&>(pixmap).Clone());
    pixmap.Row(1)[8] = 1;
    EXPECT_EQ(copy->buffer[17], 77);
}

TEST(XpPixmap, OfTheScreenStartsWhiteAndTellsThatItChanged)
{
    XpPixmapNSImageRGBA8 pixmap;
    EXPECT_FALSE(pixmap.GetPrivateHandle());
    ASSERT_EQ(pixmap.Create(40, 50), XpOK);
    const XpSharedPtr<XpDisplayImage> image = pixmap.GetPrivateHandle();
    EXPECT_EQ(image->pixels, pixmap.buffer);
    EXPECT_EQ(pixmap.Row(49)[159], 0xFF);

    pixmap.NotifyUpdatedInRect({10, 20, 30, 45});
    pixmap.NotifyUpdatedInRect({-5, 30, 12, 90});
    pixmap.NotifyUpdatedInRect({-5, 50, 12, 90});
    EXPECT_EQ(image->GetChangeCount(), 2u) << "one lay outside";

    ASSERT_EQ(pixmap.Create(1, 1), XpOK);
    EXPECT_NE(pixmap.GetPrivateHandle(), image);
    EXPECT_EQ(image->pixels[0], 0xFF) << "a view may still paint the old image";
}
