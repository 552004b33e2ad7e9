#pragma once

#include "BcLabelInfo.h"
#include "BfApplication.h"
#include "Icons.h"
#include "PictureFile.h"
#include "ScratchFolder.h"
#include "WaitWithWindows.h"

#include <gtest/gtest.h>

// The whole core, for a user whose home is "home/me" in a scratch folder. Derived classes have the views as
// members, so that those go first.
class BrowserCore : public testing::Test
{
protected:
    BrowserCore()
    {
        qputenv("HOME", m_home.c_str());
        qputenv("XDG_CACHE_HOME", (m_folder / "cache").c_str());
        Icons::InstallNamedImages();
        BfCreateApplication();
    }
    ~BrowserCore() override
    {
        BcLabelInfo::GetInstance().Close(); // or it would save labels during the next test
        BfDestroyApplication();
    }

    // Grey, and brighter to the right: from 0 to 250.
    XpString WritePicture(const char* name, int width = 1000, int height = 800) const
    {
        std::vector<uint8_t> rgb;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                rgb.insert(rgb.end(), 3, uint8_t(x * 250 / width));
        const std::vector<uint8_t> file = EncodeJpeg(rgb, width, height, 95);
        return m_folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    }

    template <class Condition>
    static void WaitFor(Condition condition)
    {
        ASSERT_TRUE(WaitWithWindows(condition));
    }

    const ScratchFolder m_folder;
    const XpString m_home = m_folder / "home/me";
};
