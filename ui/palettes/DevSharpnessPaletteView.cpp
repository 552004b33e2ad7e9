#include "DevSharpnessPaletteView.h"

#include "BfViewDevelopment.h"
#include "Texts.h"

DevSharpnessPaletteView::DevSharpnessPaletteView()
{
    const auto add = [this](int tag, const char* text, const Getter& get, const Setter& set) {
        AddRow({.tag = tag, .minimum = -100, .canReset = false, .label = GetText(text)}, get, set);
    };
    add(BF_COMMAND_DEVELOP_APACON_GAIN, "Strings/PaletteFixedString/Amount", &BfViewDevelopment::GetApConGain,
        &BfViewDevelopment::SetApConGain);
    AddHeading("Strings/PaletteFixedString/AdditionalAdjustment");
    add(BF_COMMAND_DEVELOP_OVERSHOOT, "Strings/PaletteFixedString/Overshoot",
        &BfViewDevelopment::GetOverShoot, &BfViewDevelopment::SetOverShoot);
    add(BF_COMMAND_DEVELOP_UNDERSHOOT, "Strings/PaletteFixedString/Undershoot",
        &BfViewDevelopment::GetUnderShoot, &BfViewDevelopment::SetUnderShoot);
    add(BF_COMMAND_DEVELOP_THRESHOLD, "Strings/PaletteFixedString/Threshold",
        &BfViewDevelopment::GetThreshold, &BfViewDevelopment::SetThreshold);
    AddResetButton([](BfViewDevelopment& view) { view.SetSharpness(0, 0, 0, 0); });
}
