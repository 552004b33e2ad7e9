#include "BfDevelopmentParameters.h"

#include "BfNotificationCode.h"
#include "BfShell.h"
#include "ScratchFolder.h"
#include "SingleSettings.h"
#include "XpIniDict.h"
#include "XpLocale.h"
#include "XpPropertyList.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <string>

using quor_velmic::VmUserParameter;

namespace {

// Every setting differs from its default.
BfDevelopmentParameters MakeSettings()
{
    BfDevelopmentParameters settings;
    settings.SetName("Evening");
    VmUserParameter& block = *settings.GetUserParameter();
    int32_t value = 2;
    for (const auto setting : singleSettings)
        block.*setting = value += 2;
    block.WhiteBalanceMode = 5;
    block.ColorTemperature = 4800;
    block.enableNR = 1;
    block.enableKVD = 2;
    block.FlagHueTurnBlock = 0;
    block.DistortionCorrection = 1;
    block.toneCurves[0].AddPoint({0.25, 0.5});
    block.toneCurves[2].SetPoint(0, {0, 0.125});
    block.toneCurves[3].AddPoint({0.5, 0.25});
    block.toneCurves[3].AddPoint({0.75, 0.5});
    block.toneCurves[3].SetPoint(2, {0.5, 0.375}); // the palette lets them come so close
    block.shadingCorrection.Set(70, 20, 30);
    settings.SetNrOption(2);
    return settings;
}

XpIniDict& Store(BfDevelopmentParameters settings, XpIniDict& root)
{
    root.RemoveAll();
    EXPECT_EQ(settings.Save(&root), XpOK);
    return root;
}

std::array<int, 3> GetShading(const BfDevelopmentParameters& settings)
{
    std::array<int, 3> values{};
    settings.GetPeripheralIllumination(&values[0], &values[1], &values[2]);
    return values;
}

std::string GetText(const BfDevelopmentParameters& settings)
{
    XpIniDict root;
    return XpWritePropertyList(Store(settings, root));
}

class InvalidSettings : public testing::Test
{
protected:
    InvalidSettings()
    {
        BfSetMessageDialog([this](int flags, const XpString&) {
            EXPECT_EQ(flags, BF_PROMPT_ICON_WARNING | BF_PROMPT_OK);
            ++m_messages;
            return BF_PROMPT_OK;
        });
    }
    ~InvalidSettings() override { BfSetMessageDialog(nullptr); }

    int m_messages = 0;
};

} // namespace

TEST(BfDevelopmentParameters, AreTheSameAfterTheirFile)
{
    const ScratchFolder folder;
    BfDevelopmentParameters settings = MakeSettings();
    ASSERT_EQ(settings.SaveToFile(folder / "a.xml"), XpOK);
    BfDevelopmentParameters loaded;
    ASSERT_EQ(loaded.LoadFromFile(folder / "a.xml"), XpOK);
    EXPECT_EQ(GetText(loaded), GetText(settings));
    for (size_t i = 0; i < std::size(singleSettings); ++i) {
        const auto get = [i](const BfDevelopmentParameters& set) {
            return set.GetUserParameter()->*singleSettings[i];
        };
        EXPECT_EQ(get(loaded), get(settings)) << "the setting in place " << i;
        EXPECT_NE(get(loaded), get({})) << "the setting in place " << i;
    }
    for (const int channel : {0, 1, 2, 3})
        EXPECT_EQ(loaded.GetToneCurve(channel)->GetPoints(), settings.GetToneCurve(channel)->GetPoints());
    EXPECT_EQ(GetShading(loaded), GetShading(settings));

    EXPECT_EQ(GetText(*settings.Clone()), GetText(settings));
    loaded = BfDevelopmentParameters();
    EXPECT_EQ(GetText(loaded), GetText({}));
}

TEST(BfDevelopmentParameters, TakeValuesFromOtherProgramsWithCare)
{
    const struct
    {
        const char* key;
        int stored;
        int32_t VmUserParameter::*setting;
        int expected;
    } cases[] = {
        {"nrGain", 5, &VmUserParameter::nrGain, 4},
        {"nrEdge", -5, &VmUserParameter::nrEdge, -4},
        {"nrChroma", 6, &VmUserParameter::nrChroma, 6},
        {"EffectMode", 3, &VmUserParameter::EffectMode, 0},
        // Values that no palette offers are limited, or the picture would look different once it is saved.
        {"Exposure", 100000, &VmUserParameter::Exposure, 600},
        {"ColorTemperature", 70000, &VmUserParameter::ColorTemperature, 9900},
        {"WhiteBalanceMode", 0, &VmUserParameter::WhiteBalanceMode, 1},
        {"Saturation", -300, &VmUserParameter::Saturation, -100},
        {"KVDShadowDetail", -1, &VmUserParameter::KVDShadowDetail, 0},
        {"DistortionCorrection", 3, &VmUserParameter::DistortionCorrection, 0},
        {"DistortionCorrection", 2, &VmUserParameter::DistortionCorrection, 2},
    };
    for (const auto& c : cases) {
        XpIniDict root;
        XpIniElement* entry = Store(MakeSettings(), root)["DevelopmentParameters/Adjuster"];
        ASSERT_EQ((*entry)[XpString(c.key)]->SetValue(c.stored), XpOK);
        BfDevelopmentParameters loaded;
        EXPECT_EQ(loaded.Load(&root), XpOK);
        EXPECT_EQ(loaded.GetUserParameter()->*c.setting, c.expected) << c.key << " " << c.stored;
    }
}

// Settings files travel: a point outside the square would let the engine write beyond its table.
TEST(BfDevelopmentParameters, UseOnlyPointsInsideTheSquare)
{
    const char* const curve = "DevelopmentParameters/ToneCurve_Y/ToneCurve/";
    const struct
    {
        const char* path;
        double value;
        size_t expected; // points
    } cases[] = {{"ControlPoint2/X", 5, 2}, {"ControlPoint1/Y", -1e300, 2}, {"ControlPoint3/X", NAN, 3}};
    for (const auto& c : cases) {
        XpIniDict root;
        Store(MakeSettings(), root);
        ASSERT_EQ(root[XpString(curve) + c.path]->SetValue(c.value), XpOK);
        ASSERT_EQ(root[XpString(curve) + "ControlPointCount"]->SetValue(2000000000), XpOK);
        BfDevelopmentParameters loaded;
        EXPECT_EQ(loaded.Load(&root), XpOK);
        EXPECT_EQ(loaded.GetToneCurve(3)->GetPoints().size(), c.expected) << c.path;
    }
}

TEST_F(InvalidSettings, AreReportedOnceAndChangeNothing)
{
    const struct
    {
        const char* missing;
        bool isValid;
    } cases[] = {
        {"Name", false},
        {"Adjuster", false},
        {"ToneCurve_B", false},
        {"Adjuster/GrayPointY1", true},
        {"Adjuster/KVDShadowDetail", true},
        {"Adjuster/DistortionCorrection", true},
        {"ToneCurve_G/ToneCurve", true},
        {"PeripheralIllumination", true},
        {"CustomParameters", true},
    };
    for (const auto& c : cases) {
        XpIniDict root;
        ASSERT_EQ(Store(MakeSettings(), root).RemoveElement(XpString("DevelopmentParameters/") + c.missing),
                  XpOK);
        BfDevelopmentParameters loaded;
        m_messages = 0;
        EXPECT_EQ(loaded.Load(&root), c.isValid ? XpOK : XpErrGeneric) << c.missing;
        EXPECT_EQ(m_messages, int(!c.isValid)) << c.missing;
        EXPECT_EQ(GetText(loaded) == GetText({}), !c.isValid) << c.missing;
        EXPECT_EQ(loaded.GetNrOption(), c.isValid ? 2 : 0) << c.missing;
    }
}

TEST_F(InvalidSettings, AreThoseOfTheWrongKind)
{
    XpIniDict root;
    XpIniElement& adjuster = *Store(MakeSettings(), root)["DevelopmentParameters/Adjuster"];
    ASSERT_EQ(adjuster.RemoveElement("Contrast"), XpOK);
    BfDevelopmentParameters loaded = MakeSettings();
    EXPECT_EQ(loaded.Load(&root), XpOK);
    EXPECT_EQ(loaded.GetUserParameter()->Contrast, 0) << "the default of a setting that the file lacks";
    ASSERT_EQ(adjuster.AddElement("Contrast", XpIniNodeString), XpOK);
    EXPECT_EQ(loaded.Load(&root), XpErrGeneric);
    EXPECT_EQ(m_messages, 1);
}

TEST(BfDevelopmentParameters, KeepWhatBelongsToTheImage)
{
    const struct
    {
        int own, other, expected;
    } cases[] = {{0, 1, 0}, {2, 1, 1}, {1, 0, 1}, {1, 2, 2}};
    for (const auto& c : cases) {
        BfDevelopmentParameters image;
        image.SetName("image");
        image.AddColorMode(quor_velmic::VmColorModeVivid, XpColorSpaceSrgb);
        image.GetUserParameter()->DistortionCorrection = c.own;
        image.GetUserParameter()->name = "Evening";
        BfDevelopmentParameters pasted = MakeSettings();
        pasted.GetUserParameter()->DistortionCorrection = c.other;
        image.CopyAdjustments(pasted);
        EXPECT_EQ(image.GetDistortionCorrection(), c.expected) << c.own << " " << c.other;
        EXPECT_EQ(image.GetName(), "image");
        EXPECT_EQ(image.GetUserParameter()->name, "Evening");
        EXPECT_EQ(image.FindColorModeValue(quor_velmic::VmColorModeVivid), 1);
        EXPECT_EQ(image.GetUserParameter()->Contrast, pasted.GetUserParameter()->Contrast);
        EXPECT_EQ(image.GetNrOption(), 2);
    }
}

TEST(BfDevelopmentParameters, ReadAsTheUserWritesNumbers)
{
    const XpLocale previous = XpGetLocale();
    XpLocale german = previous;
    german.decimalSeparator = ",";
    XpSetLocale(german);
    BfDevelopmentParameters settings;
    VmUserParameter& block = *settings.GetUserParameter();
    block.Exposure = -150;
    block.Contrast = 20;
    block.nrGain = -100;
    block.KVDShoulder = 30;
    EXPECT_EQ(settings.FormatExposure(), "-0,50EV");
    EXPECT_EQ(settings.FormatContrast(), "+20");
    EXPECT_EQ(settings.FormatNrGain(), "");
    EXPECT_EQ(settings.FormatKVDShoulder(), "");
    block.enableNR = 1;
    block.enableKVD = 2;
    EXPECT_EQ(settings.FormatNrGain(), "0");
    EXPECT_EQ(settings.FormatKVDShoulder(), "30");
    XpSetLocale(previous);
}
