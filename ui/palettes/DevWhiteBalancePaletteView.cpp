#include "DevWhiteBalancePaletteView.h"

#include "BfOperationSettings.h"
#include "BfViewDevelopment.h"
#include "BfViewSettings.h"
#include "ColorBarView.h"
#include "IconButton.h"
#include "RadioGroup.h"
#include "Texts.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QRadioButton>

namespace {

constexpr int presets[] = {13, 4, 5, 6, 8, 9, 7, 10, 11, 12};
constexpr int presetMenuWidth = 144; // at least

// Minus and plus go to the multiples of a step.
auto StepBy(int step)
{
    return [step](int value, int direction) { return value / step * step + direction * step; };
}

} // namespace

DevWhiteBalancePaletteView::DevWhiteBalancePaletteView() : m_types(new RadioGroup(this))
{
    AddType(BF_WHITE_BALANCE_CAMERA, "Strings/PaletteFixedString/CameraSetting", 0);

    AddType(BF_WHITE_BALANCE_TEMPERATURE, "Strings/PaletteFixedString/ColorTemp", 0);
    m_temperature =
        AddRow({.tag = BF_COMMAND_DEVELOP_WB_MODE,
                .minimum = 2100,
                .maximum = 9900,
                .step = 100,
                .format = "%dK",
                .neutral = {},
                .canReset = false},
               &BfViewDevelopment::GetColorTemperature, &BfViewDevelopment::SetColorTemperature, 0);
    m_temperature->SetName(GetText("Strings/PaletteFixedString/ColorTemp"));
    m_temperature->SetStepRule(StepBy(100));
    ColorBarView* bar = m_temperature->AddColorBar();
    bar->_setColor1Red(0, 0, 1);
    bar->_setColor2Red(1, 1, 0);

    QHBoxLayout* line =
        AddType(BF_WHITE_BALANCE_GRAY_POINT, "Strings/PaletteFixedString/GrayPoint", Look::paletteRowSpacing);
    m_buttonGrayPoint = AddPickButton("pick-point", "Strings/ToolTips/PickPoint", false);
    m_buttonGrayArea = AddPickButton("pick-area", "Strings/ToolTips/PickArea", true);
    line->addWidget(m_buttonGrayPoint);
    line->addWidget(m_buttonGrayArea);

    line = AddType(BF_WHITE_BALANCE_PRESET, "Strings/PaletteFixedString/Preset", 0);
    m_popupWbPreset = new QComboBox(this);
    m_popupWbPreset->setMinimumWidth(presetMenuWidth);
    for (const int preset : presets)
        m_popupWbPreset->addItem(GetText("WBPreset", preset), preset);
    connect(m_popupWbPreset, &QComboBox::activated, this, [this](int index) {
        const int preset = m_popupWbPreset->itemData(index).toInt();
        Submit([preset](BfViewDevelopment& view) { view.SetWhiteBalancePreset(preset); });
    });
    line->addWidget(m_popupWbPreset);
    line->addSpacing(Look::iconButtonSize);
    m_adjustment =
        AddRow({.tag = BF_COMMAND_DEVELOP_TEMPERATURE_ADJUST,
                .minimum = -1000,
                .maximum = 1000,
                .step = 50,
                .format = "%+dK",
                .canReset = false},
               &BfViewDevelopment::GetTemperatureAdjust, &BfViewDevelopment::SetTemperatureAdjust, 0);
    m_adjustment->SetName(GetText("Strings/PaletteFixedString/Preset"));
    m_adjustment->SetStepRule(StepBy(50));

    PaletteRow* correction =
        AddRow({.tag = BF_COMMAND_DEVELOP_COLOR_RENDERING,
                .minimum = -100,
                .label = GetText("Strings/PaletteFixedString/ColorCorrection")},
               &BfViewDevelopment::GetColorRendering, &BfViewDevelopment::SetColorRendering);
    correction->SetStepRule(StepBy(10));
    bar = correction->AddColorBar();
    bar->_setColor1Red(0, 1, 0);
    bar->_setColor2Red(1, 0, 1);

    connect(m_types, &QButtonGroup::idClicked, this, &DevWhiteBalancePaletteView::SetType);
}

QHBoxLayout* DevWhiteBalancePaletteView::AddType(int type, const char* text, int distance)
{
    QHBoxLayout* line = AddLine(distance);
    auto* radio = new QRadioButton(GetText(text), this);
    m_types->addButton(radio, type);
    line->addWidget(radio);
    line->addStretch();
    return line;
}

IconButton* DevWhiteBalancePaletteView::AddPickButton(const char* icon, const char* toolTip, bool isForArea)
{
    auto* button = new IconButton(icon, GetText(toolTip), this);
    button->setCheckable(true);
    connect(button, &QToolButton::clicked, this, [this, isForArea] { TogglePicking(isForArea); });
    return button;
}

void DevWhiteBalancePaletteView::SetType(int type)
{
    Submit([type](BfViewDevelopment& view) {
        const bool wasPicking = view.GetGrayPickMode() >= BF_PICK_GRAY_POINT;
        if (type != BF_WHITE_BALANCE_GRAY_POINT)
            view.EndGrayPick();
        view.SetWhiteBalanceType(type);
        if (wasPicking)
            NotifyToolChanged();
    });
}

void DevWhiteBalancePaletteView::TogglePicking(bool isForArea)
{
    Submit([isForArea](BfViewDevelopment& view) {
        if (view.GetGrayPickMode() == (isForArea ? BF_PICK_GRAY_AREA : BF_PICK_GRAY_POINT))
            view.SetWhiteBalanceType(BF_WHITE_BALANCE_GRAY_POINT); // stays chosen, but picking ends
        else
            view.StartGrayPick(isForArea);
        NotifyToolChanged();
    });
}

void DevWhiteBalancePaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int pickMode = view.GetGrayPickMode();
    m_buttonGrayPoint->setChecked(pickMode == BF_PICK_GRAY_POINT);
    m_buttonGrayArea->setChecked(pickMode == BF_PICK_GRAY_AREA);

    // While the user picks a grey point, its radio button is already on.
    const int type = pickMode == BF_PICK_NONE ? view.GetWhiteBalanceType() : int(BF_WHITE_BALANCE_GRAY_POINT);
    if (type == BF_WHITE_BALANCE_NONE)
        return;
    m_types->Show(type);
    m_temperature->setEnabled(type == BF_WHITE_BALANCE_TEMPERATURE);
    m_buttonGrayPoint->setEnabled(type == BF_WHITE_BALANCE_GRAY_POINT);
    m_buttonGrayArea->setEnabled(type == BF_WHITE_BALANCE_GRAY_POINT);
    m_popupWbPreset->setEnabled(type == BF_WHITE_BALANCE_PRESET);
    m_adjustment->setEnabled(type == BF_WHITE_BALANCE_PRESET);
    if (const int preset = m_popupWbPreset->findData(view.GetWhiteBalancePreset());
        type == BF_WHITE_BALANCE_PRESET && preset >= 0)
        m_popupWbPreset->setCurrentIndex(preset);
}
