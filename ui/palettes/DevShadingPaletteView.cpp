#include "DevShadingPaletteView.h"

#include "BfViewDevelopment.h"
#include "ShadingCurveView.h"
#include "Texts.h"

#include <QHBoxLayout>

namespace {

struct Falloff
{
    int radius = 80;
    int strength = 0;
    int peripheral = 0;

    explicit Falloff(const BfViewDevelopment& view)
    {
        view.GetPeripheralIllumination(&radius, &strength, &peripheral);
    }
};

} // namespace

DevShadingPaletteView::DevShadingPaletteView() : m_curveView(new ShadingCurveView(this))
{
    const auto add = [this](int tag, const char* text, int Falloff::*part, const Setter& set) {
        AddRow(
            {.tag = tag, .canReset = false, .label = GetText(text)},
            [part](const BfViewDevelopment& view) { return Falloff(view).*part; }, set);
    };
    add(BF_COMMAND_DEVELOP_SHADING_RADIUS, "Strings/PaletteFixedString/Radius", &Falloff::radius,
        &BfViewDevelopment::SetCentralRadius);
    add(BF_COMMAND_DEVELOP_SHADING_CENTRAL, "Strings/PaletteFixedString/Strength", &Falloff::strength,
        &BfViewDevelopment::SetCentralStrength);
    add(BF_COMMAND_DEVELOP_SHADING_PERIPHERAL, "Strings/PaletteFixedString/Peripheral", &Falloff::peripheral,
        &BfViewDevelopment::SetPeripheralStrength);

    QHBoxLayout* line = AddLine(Look::paletteMargin);
    line->addWidget(m_curveView);
    line->addStretch();
    AddResetButton([](BfViewDevelopment& view) { view.SetPeripheralIllumination(80, 0, 0); });
}

void DevShadingPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const Falloff falloff(view);
    m_curveView->Show(falloff.radius, falloff.strength, falloff.peripheral);
}
