#include "BfImageInformation.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "XpImageIoKTF_RAW.h"
#include "XpTiffTagManager.h"

#include <gtest/gtest.h>

TEST(BfImageInformation, KnowsHowTheCameraHasFramedThePicture)
{
    struct Case
    {
        int height;
        int width;
        uint32_t aspectClass;
    };
    const Case cases[] = {
        {1080, 1920, 0x2780438}, {1080, 1440, 0x45A0438}, {1080, 1616, 0x1650438}, {1080, 1620, 0x1654438},
        {3000, 4000, 0x4000000}, {2000, 2000, 0x8000000}, {1000, 3000, 0x1000000}, {171, 320, 0x2000000},
        {170, 320, 0x1000000},   {0, 0, 0x1000000},
    };
    const ScratchFolder folder;
    const std::string path = (folder / "a.pnx").c_str();
    for (const Case& c : cases) {
        RawFile file{RawFileOptions()};
        file.makerNote.Set(45100, TagType::Long, {c.height, c.width});
        ASSERT_TRUE(file.Save(path));
        const auto tags = XpImageIoKTF_RAW().GetTiffTagManager(path.c_str());
        EXPECT_EQ(ComputeAspectClass(tags), c.aspectClass) << c.width << " x " << c.height;
    }
    EXPECT_EQ(ComputeAspectClass({}), 0U);
    EXPECT_EQ(ComputeAspectClass(std::make_shared<XpTiffTagManager>()), 0x1000000U);
}
