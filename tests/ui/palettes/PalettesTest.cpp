#include "BfDisplayPixels.h"
#include "BfViewSettings.h"
#include "DevColorModePaletteView.h"
#include "DevColorPaletteView.h"
#include "DevContrastPaletteView.h"
#include "DevDisplayControlPaletteView.h"
#include "DevDistortionCorrectionPaletteView.h"
#include "DevExposurePaletteView.h"
#include "DevHiColorPaletteView.h"
#include "DevKVDPaletteView.h"
#include "DevNRPaletteView.h"
#include "DevShadingPaletteView.h"
#include "DevSharpnessPaletteView.h"
#include "DevWhiteBalancePaletteView.h"
#include "DevelopedDocument.h"
#include "IconButton.h"
#include "NumberField.h"
#include "PaletteSlider.h"
#include "SingleSettings.h"
#include "Texts.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QTest>
#include <gmock/gmock.h>

#include <stdexcept>

using quor_velmic::VmUserParameter;
using testing::ElementsAre;

namespace {

class Palettes : public testing::Test
{
protected:
    template <class Palette>
    struct Shown : Palette
    {
        explicit Shown(const DevelopedDocument& picture)
        {
            this->_initialize(picture.model);
            this->show();
        }

        PaletteRow& GetRow(int tag) const
        {
            for (PaletteRow* row : this->template findChildren<PaletteRow*>())
                if (row->GetTag() == tag)
                    return *row;
            throw std::out_of_range("no such row");
        }
        QAbstractButton& GetButton(const char* text) const
        {
            for (QAbstractButton* button : this->template findChildren<QAbstractButton*>())
                if (button->text() == text || button->toolTip() == text)
                    return *button;
            throw std::out_of_range(text);
        }
        void Type(int tag, const char* text) const
        {
            NumberField& field = *GetRow(tag).field;
            field.selectAll();
            QTest::keyClicks(&field, text);
            QTest::keyClick(&field, Qt::Key_Return);
        }
        void Choose(int data) const
        {
            auto* menu = this->template findChild<QComboBox*>();
            menu->setCurrentIndex(menu->findData(data));
            emit menu->activated(menu->currentIndex());
        }
    };

    std::array<int, std::size(singleSettings) + 3> Take()
    {
        std::array<int, std::size(singleSettings) + 3> values{};
        std::ranges::transform(singleSettings, values.begin(),
                               [&](auto setting) { return picture.GetSettings().*setting; });
        picture.document->GetImage(0)->GetDevelopmentParameters().GetPeripheralIllumination(
            &values[values.size() - 3], &values[values.size() - 2], &values[values.size() - 1]);
        return values;
    }

    // Moves all that a palette has to move: each time one setting changes, in one step, and a refresh changes
    // nothing.
    template <class Palette>
    void MoveAllRows(int expectedRows)
    {
        Shown<Palette> palette(picture);
        int rows = 0;
        for (const PaletteRow* row : palette.template findChildren<PaletteRow*>()) {
            if (!row->isEnabled())
                continue;
            ++rows;
            const auto before = Take();
            // A drag from beside the knob, and back to another place.
            const int width = row->slider->width();
            QTest::mousePress(row->slider, Qt::LeftButton, {}, QPoint(width * 3 / 4, 11));
            QTest::mouseMove(row->slider, QPoint(width / 4, 11));
            palette._updateControls();
            QTest::mouseRelease(row->slider, Qt::LeftButton, {}, QPoint(width / 5, 11));
            const auto after = Take();
            const int command = picture.history.GetUndoCount() ? picture.history.PeekUndo()->GetId() : 0;
            EXPECT_NE(GetText("Commands", command - 10000), "") << "for undoing " << row->GetTag();
            EXPECT_EQ(picture.TakeSteps(), 1) << row->GetTag();
            int changes = 0;
            for (size_t i = 0; i < before.size(); ++i)
                changes += before[i] != after[i];
            EXPECT_EQ(changes, 1) << row->GetTag();

            row->plus->click();
            row->plus->click();
            row->minus->click();
            EXPECT_EQ(picture.TakeSteps(), 3) << row->GetTag();
            const auto moved = Take();
            palette._updateControls();
            EXPECT_EQ(picture.TakeSteps(), 0);
            EXPECT_EQ(Take(), moved);
        }
        EXPECT_EQ(rows, expectedRows);
    }

    DevelopedDocument picture;
};

} // namespace

TEST_F(Palettes, ChangeOneSettingInOneStep)
{
    // Values that the palettes show rounded, or that lie beyond the ends of their sliders.
    picture.Prepare([](VmUserParameter& values) {
        values.WhiteBalanceMode = 2;
        values.enableKVD = 2;
        values.KVDAnkle = 130;
        values.enableNR = 1;
        values.nrGain = 35;
        values.nrChroma = 33;
        values.nrEdge = -7;
    });
    picture.document->GetImage(0)->GetDevelopmentParameters().SetNrOption(2);
    picture.model->RefreshParameters(picture.document);
    MoveAllRows<DevExposurePaletteView>(1);
    MoveAllRows<DevWhiteBalancePaletteView>(2);
    MoveAllRows<DevContrastPaletteView>(1);
    MoveAllRows<DevKVDPaletteView>(3);
    MoveAllRows<DevColorPaletteView>(2);
    MoveAllRows<DevShadingPaletteView>(3);
    MoveAllRows<DevSharpnessPaletteView>(4);
    MoveAllRows<DevNRPaletteView>(3);
}

TEST_F(Palettes, StepExposureByThirds)
{
    const Shown<DevExposurePaletteView> palette(picture);
    const PaletteRow& row = palette.GetRow(BF_COMMAND_DEVELOP_EXPOSURE);
    const struct
    {
        const char* typed;
        int value;
        const char *shown, *less, *more;
    } cases[] = {
        {"0", 0, "+0.00EV", "-0.33EV", "+0.33EV"},       {"0.5", 150, "+0.50EV", "+0.00EV", "+0.67EV"},
        {"-0.5", -150, "-0.50EV", "-0.67EV", "+0.00EV"}, {"0.33", 99, "+0.33EV", "+0.00EV", "+0.67EV"},
        {"1.5", 450, "+1.50EV", "+1.00EV", "+1.67EV"},   {"9", 600, "+2.00EV", "+1.67EV", "+2.00EV"},
        {"-9", -600, "-2.00EV", "-2.00EV", "-1.67EV"},   {"0.3267", 98, "+0.33EV", "+0.00EV", "+0.67EV"},
    };
    for (const auto& c : cases) {
        for (const auto& [button, expected] : {std::pair(row.minus, c.less), {row.plus, c.more}}) {
            palette.Type(row.GetTag(), c.typed);
            EXPECT_EQ(picture.GetSettings().Exposure, c.value);
            EXPECT_EQ(row.field->text(), c.shown);
            button->click();
            EXPECT_EQ(row.field->text(), expected) << c.typed;
        }
    }
    picture.TakeSteps();
    row.reset->click();
    EXPECT_EQ(picture.GetSettings().Exposure, 0);
    EXPECT_EQ(picture.TakeSteps(), 1);
}

TEST_F(Palettes, OfferWhatTheWhiteBalanceUses)
{
    Shown<DevWhiteBalancePaletteView> palette(picture);
    const auto getState = [&] {
        std::string state;
        for (const char* text : {"Camera setting", "Temperature", "Grey point", "Preset"})
            if (palette.GetButton(text).isChecked())
                state = text;
        if (palette.GetRow(BF_COMMAND_DEVELOP_WB_MODE).isEnabled())
            state += ", kelvin";
        if (palette.GetRow(BF_COMMAND_DEVELOP_TEMPERATURE_ADJUST).isEnabled())
            state += ", adjustment";
        if (palette.findChild<QComboBox*>()->isEnabled())
            state += ", menu";
        if (palette.GetButton("Click on something grey in the picture").isEnabled())
            state += ", picking";
        return state;
    };
    const struct
    {
        int mode;
        const char* state;
    } cases[] = {{1, "Camera setting"},
                 {2, "Temperature, kelvin"},
                 {3, "Grey point, picking"},
                 {4, "Preset, adjustment, menu"},
                 {13, "Preset, adjustment, menu"},
                 {14, "Preset, adjustment, menu"}}; // no mode of the user's: all stays as it was
    for (const auto& c : cases) {
        picture.Prepare([&](VmUserParameter& values) { values.WhiteBalanceMode = c.mode; });
        palette._updateControls();
        EXPECT_EQ(getState(), c.state) << c.mode;
    }

    palette.Choose(9);
    EXPECT_EQ(picture.GetSettings().WhiteBalanceMode, 9);
    palette.GetButton("Temperature").click();
    EXPECT_EQ(getState(), "Temperature, kelvin");
    palette.Type(BF_COMMAND_DEVELOP_WB_MODE, "5050K");
    palette.GetRow(BF_COMMAND_DEVELOP_WB_MODE).minus->click();
    EXPECT_EQ(picture.GetSettings().ColorTemperature, 4900);
    EXPECT_EQ(picture.TakeSteps(), 4);
    palette.GetButton("Preset").click();
    EXPECT_EQ(picture.GetSettings().WhiteBalanceMode, 9); // the last one
}

TEST_F(Palettes, StartAndEndThePickingOfAGreyPoint)
{
    const Shown<DevWhiteBalancePaletteView> palette(picture);
    QAbstractButton& point = palette.GetButton("Click on something grey in the picture");
    QAbstractButton& area = palette.GetButton("Draw a frame around something grey in the picture");
    const BfViewSettings& view = *picture.document->GetViewSettings();

    palette.GetButton("Grey point").click();
    EXPECT_EQ(view.GetPickMode(), BF_PICK_DONE);
    EXPECT_FALSE(point.isChecked() || area.isChecked());
    point.click();
    EXPECT_EQ(view.GetPickMode(), BF_PICK_GRAY_POINT);
    area.click();
    EXPECT_EQ(view.GetPickMode(), BF_PICK_GRAY_AREA);
    EXPECT_TRUE(!point.isChecked() && area.isChecked());
    area.click();
    EXPECT_EQ(view.GetPickMode(), BF_PICK_DONE);
    EXPECT_TRUE(palette.GetButton("Grey point").isChecked());
    EXPECT_EQ(picture.TakeSteps(), 0); // there is no grey point yet
    point.click();
    palette.GetButton("Camera setting").click();
    EXPECT_EQ(view.GetPickMode(), BF_PICK_NONE);
}

TEST_F(Palettes, KeepTheAmountsOfManualNoiseReduction)
{
    const auto getAmounts = [&] {
        const VmUserParameter& values = picture.GetSettings();
        return std::array{values.enableNR, values.nrGain, values.nrChroma, values.nrEdge};
    };
    picture.Prepare([](VmUserParameter& values) {
        values.enableNR = 1;
        values.nrGain = 35;
        values.nrChroma = 33;
        values.nrEdge = -1;
    });
    picture.document->GetImage(0)->GetDevelopmentParameters().SetNrOption(2);
    picture.model->RefreshParameters(picture.document);
    Shown<DevNRPaletteView> palette(picture);
    const auto getShown = [&] {
        std::vector<std::string> texts;
        for (const int tag :
             {BF_COMMAND_DEVELOP_NR_GAIN, BF_COMMAND_DEVELOP_NR_CHROMA, BF_COMMAND_DEVELOP_NR_EDGE})
            texts.push_back(palette.GetRow(tag).field->text().toStdString());
        return texts;
    };
    EXPECT_THAT(getShown(), ElementsAre("67", "60", "50"));

    palette.GetButton("Automatic").click();
    EXPECT_THAT(getAmounts(), ElementsAre(1, 0, 0, 0));
    EXPECT_THAT(getShown(), ElementsAre("67", "60", "50"));
    EXPECT_FALSE(palette.GetRow(BF_COMMAND_DEVELOP_NR_GAIN).isEnabled());
    palette.GetButton("Off").click();
    EXPECT_EQ(picture.GetSettings().enableNR, 0);
    palette.GetButton("Manual").click();
    EXPECT_THAT(getAmounts(), ElementsAre(1, 35, 33, -1));
    EXPECT_EQ(picture.TakeSteps(), 3);

    palette.Type(BF_COMMAND_DEVELOP_NR_CHROMA, "37");
    EXPECT_THAT(getAmounts(), ElementsAre(1, 35, -20, -1));
    EXPECT_THAT(getShown(), ElementsAre("67", "40", "50"));

    // Another version doesn't inherit them.
    palette.GetButton("Automatic").click();
    picture.versions.SetEditedId(2);
    palette._updateControls();
    EXPECT_THAT(getShown(), ElementsAre("50", "50", "50"));
}

TEST_F(Palettes, ReturnToTheDynamicRangeOfTheCamera)
{
    VmUserParameter& asShot = *picture.versions.Find(0)->GetParameters()->GetUserParameter();
    asShot.enableKVD = 1;
    asShot.KVDAnkle = 3;
    picture.Prepare([](VmUserParameter& values) { values.enableKVD = 5; });
    const Shown<DevKVDPaletteView> palette(picture);
    EXPECT_TRUE(palette.GetButton("Off").isChecked()); // for what the palette doesn't know
    palette.GetButton("Manual").click();
    palette.Type(BF_COMMAND_DEVELOP_KVD_SHOULDER, "80");
    picture.TakeSteps();

    palette.GetButton("Reset").click();
    const VmUserParameter& values = picture.GetSettings();
    EXPECT_THAT((std::array{values.enableKVD, values.KVDAnkle, values.KVDShoulder, values.KVDShadowDetail}),
                ElementsAre(1, 3, 50, 50));
    EXPECT_TRUE(palette.GetButton("Automatic").isChecked());
    EXPECT_FALSE(palette.GetRow(BF_COMMAND_DEVELOP_KVD_SHOULDER).isEnabled());
    EXPECT_EQ(picture.TakeSteps(), 1);
}

TEST_F(Palettes, ResetGroupsInOneStep)
{
    picture.Prepare([](VmUserParameter& values) {
        values.ApConGain = 1;
        values.OverShoot = 2;
        values.UnderShoot = 3;
        values.Threshold = 4;
    });
    const Shown<DevSharpnessPaletteView> sharpness(picture);
    sharpness.GetButton("Reset").click();
    EXPECT_EQ(picture.TakeSteps(), 1);
    for (const PaletteRow* row : sharpness.findChildren<PaletteRow*>())
        EXPECT_EQ(row->GetValue(), 0);

    const Shown<DevShadingPaletteView> shading(picture);
    shading.Type(BF_COMMAND_DEVELOP_SHADING_RADIUS, "30");
    shading.Type(BF_COMMAND_DEVELOP_SHADING_PERIPHERAL, "100");
    picture.TakeSteps();
    shading.GetButton("Reset").click();
    EXPECT_EQ(picture.TakeSteps(), 1);
    EXPECT_EQ(shading.GetRow(BF_COMMAND_DEVELOP_SHADING_RADIUS).GetValue(), 80);
    EXPECT_EQ(shading.GetRow(BF_COMMAND_DEVELOP_SHADING_PERIPHERAL).GetValue(), 0);
}

TEST_F(Palettes, ShowWhichDistortionCanBeCorrected)
{
    Shown<DevDistortionCorrectionPaletteView> palette(picture);
    QAbstractButton& on = palette.GetButton("On");
    QAbstractButton& off = palette.GetButton("Off");
    const struct
    {
        int value;
        bool isOn, isChoice;
    } cases[] = {{1, true, true}, {2, false, true}, {0, false, false}, {-1, true, false}, {7, true, false}};
    for (const auto& c : cases) {
        picture.Prepare([&](VmUserParameter& values) { values.DistortionCorrection = c.value; });
        palette._updateControls();
        EXPECT_EQ(on.isChecked(), c.isOn) << c.value;
        EXPECT_EQ(off.isChecked(), !c.isOn) << c.value;
        EXPECT_TRUE(on.isEnabled() == c.isChoice && off.isEnabled() == c.isChoice) << c.value;
    }
    picture.Prepare([](VmUserParameter& values) { values.DistortionCorrection = 1; });
    palette._updateControls();
    off.click();
    EXPECT_EQ(picture.GetSettings().DistortionCorrection, 2);
    EXPECT_EQ(picture.TakeSteps(), 1);
}

TEST_F(Palettes, OfferTheStylesOfThePicture)
{
    Shown<DevColorModePaletteView> palette(picture);
    const auto* menu = palette.findChild<QComboBox*>();
    EXPECT_EQ(menu->count(), 0);
    BfDevelopmentParameters& parameters = picture.document->GetImage(0)->GetDevelopmentParameters();
    for (const int mode : {3, 1, 8})
        parameters.AddColorMode(mode, XpColorSpaceUnknown);
    picture.Prepare([](VmUserParameter& values) { values.ColorModeByNum = 1; });
    palette._updateControls();
    EXPECT_EQ(menu->count(), 3);
    EXPECT_EQ(menu->currentData(), 1);
    palette.Choose(8);
    EXPECT_EQ(picture.GetSettings().ColorModeByNum, 8);
    EXPECT_EQ(picture.TakeSteps(), 1);

    const Shown<DevHiColorPaletteView> rendering(picture);
    rendering.GetButton("Advanced").click();
    rendering.GetButton("Standard").click();
    EXPECT_EQ(picture.GetSettings().FlagHueTurnBlock, 0);
}

TEST_F(Palettes, ChangeWhatTheDisplayShows)
{
    Shown<DevDisplayControlPaletteView> palette(picture);
    const BfViewSettings& view = *picture.document->GetViewSettings();
    palette.GetButton("Clipped highlights").click();
    palette.GetButton("Clipped shadows").click();
    EXPECT_EQ(view.GetDisplayWarnings(), BF_WARNING_HIGHLIGHTS | BF_WARNING_SHADOWS);
    palette.GetButton("Clipped highlights").click();
    EXPECT_EQ(view.GetDisplayWarnings(), BF_WARNING_SHADOWS);

    BfImageInformation& information = *picture.document->GetImageInformation();
    information.SetAspectClass(0x2780438);
    information.SetAspectMode(BF_ASPECT_16_9);
    palette._updateControls();
    QAbstractButton& wholeArea = palette.GetButton("Show whole recorded area");
    EXPECT_FALSE(wholeArea.isChecked());
    wholeArea.click();
    EXPECT_EQ(information.GetAspectMode(), BF_ASPECT_FULL);
    EXPECT_TRUE(wholeArea.isChecked());
    wholeArea.click();
    EXPECT_EQ(information.GetAspectMode(), 0x2780438u);

    information.SetAspectClass(0x1650438); // has no frame
    information.SetAspectMode(BF_ASPECT_FULL);
    palette._updateControls();
    EXPECT_TRUE(wholeArea.isChecked() && !wholeArea.isEnabled());
    picture.document->GetSummary()->m_fileKind = BF_FILE_KIND_JPEG;
    palette._updateControls();
    EXPECT_FALSE(wholeArea.isChecked() || wholeArea.isEnabled());
    EXPECT_EQ(picture.TakeSteps(), 0);
}

TEST_F(Palettes, SendNothingWhileLocked)
{
    Shown<DevContrastPaletteView> palette(picture);
    const PaletteRow& row = palette.GetRow(BF_COMMAND_DEVELOP_CONTRAST);
    palette.setLockControles(true);
    palette.Type(row.GetTag(), "30");
    row.reset->click();
    row.plus->click();
    EXPECT_EQ(picture.GetSettings().Contrast, 0);
    EXPECT_EQ(picture.TakeSteps(), 0);
    palette.setLockControles(false);
    EXPECT_EQ(row.field->text(), "0");
}
