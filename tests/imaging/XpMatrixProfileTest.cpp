#include "XpMatrixProfile.h"
#include "XpFile.h"
#include "XpMemoryFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

namespace {

std::string Number(uint32_t value)
{
    return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

std::string Fixed(double value)
{
    return Number(uint32_t(int32_t(std::lround(value * 65536))));
}

// A profile whose three channels have one curve.
std::string Profile(const std::string& curve, double blue = 1)
{
    const std::string xyz[] = {Fixed(1) + Fixed(0) + Fixed(0), Fixed(0) + Fixed(1) + Fixed(0),
                               Fixed(0) + Fixed(0) + Fixed(blue)};
    std::string header(128, '\0'), table = Number(6), data;
    header.replace(16, 4, "RGB ");
    const auto add = [&](const char* signature, const std::string& content) {
        table += signature + Number(uint32_t(132 + 6 * 12 + data.size())) + Number(uint32_t(content.size()));
        data += content;
    };
    add("rXYZ", "XYZ " + Number(0) + xyz[0]);
    add("gXYZ", "XYZ " + Number(0) + xyz[1]);
    add("bXYZ", "XYZ " + Number(0) + xyz[2]);
    for (const char* signature : {"rTRC", "gTRC", "bTRC"})
        add(signature, curve);
    return header + table + data;
}

XpResult Read(std::string bytes, XpMatrixProfile& profile)
{
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    return profile.Read(&file);
}

} // namespace

TEST(XpMatrixProfile, KnowsTheCurvesOfScreens)
{
    const std::string curve = "curv" + Number(0);
    const auto function = [](char kind, std::initializer_list<double> parameters) {
        std::string text = "para" + Number(0) + std::string{0, kind, 0, 0};
        for (const double parameter : parameters)
            text += Fixed(parameter);
        return text;
    };
    struct Case
    {
        const char* name;
        std::string curve;
        double sample, light;
    };
    for (const Case& c :
         {Case{"none", curve + Number(0), 0.5, 0.5},
          Case{"exponent", curve + Number(1) + std::string("\2\0", 2), 0.5, 0.25},
          Case{"table", curve + Number(3) + std::string("\0\0\x40\0\xFF\xFF", 6), 0.75, 0.625},
          Case{"function 0", function(0, {2}), 0.5, 0.25},
          Case{"function 1", function(1, {2, 2, -0.5}), 0.5, 0.25},
          Case{"function 2", function(2, {2, 1, 0, 0.1}), 0.5, 0.35},
          Case{"sRGB", function(3, {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045}), 0.5, 0.214},
          Case{"sRGB, dark", function(3, {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045}), 0.02, 0.00155},
          Case{"function 4", function(4, {2, 1, 0, 0.5, 0.1, 0.2, 0.3}), 0.05, 0.325}}) {
        XpMatrixProfile profile;
        EXPECT_EQ(Read(Profile(c.curve), profile), XpOK) << c.name;
        EXPECT_NEAR(profile.GetLight(1, c.sample), c.light, 1e-4) << c.name;
    }
}

TEST(XpMatrixProfile, RefusesWhatItCannotUse)
{
    const std::string good = Profile("curv" + Number(0) + Number(0));
    std::string grey = good;
    grey.replace(16, 4, "GRAY");
    std::string noBlue = good;
    noBlue.replace(noBlue.find("bXYZ"), 4, "none");
    for (const std::string& bytes :
         {grey, noBlue, good.substr(0, 250), good.substr(0, 100), std::string(),
          Profile("curv" + Number(0) + Number(0xFFFFFFFF)), Profile("curv" + Number(0) + Number(0), 0)}) {
        XpMatrixProfile profile;
        EXPECT_NE(Read(bytes, profile), XpOK);
        EXPECT_EQ(profile.GetLight(0, 0.5), 0.5); // as it was
    }
}

TEST(XpMatrixProfile, FindsWhiteInThePicturesProfiles)
{
    for (const char* name : {"Quor_PLV_Internal.icc", "Quor_sRGB.icc", "Quor_AdobeRGB_1998.icc"}) {
        XpFile file(XpString(LUVARA_RESOURCES "/") + name);
        ASSERT_EQ(file.Open(XpOpenRead), XpOK);
        XpMatrixProfile profile;
        ASSERT_EQ(profile.Read(&file), XpOK);
        const double white[] = {0.9642, 1, 0.8249};
        for (size_t row = 0; row < 3; ++row) {
            const auto& sums = profile.GetMatrix()[row];
            EXPECT_NEAR(sums[0] + sums[1] + sums[2], white[row], 2e-4) << name;
        }
    }
}
