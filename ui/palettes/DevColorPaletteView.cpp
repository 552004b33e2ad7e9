#include "DevColorPaletteView.h"

#include "BfViewDevelopment.h"
#include "Texts.h"

DevColorPaletteView::DevColorPaletteView()
{
    AddRow(
        {.tag = BF_COMMAND_DEVELOP_HUE, .minimum = -100, .label = GetText("Strings/PaletteFixedString/Hue")},
        &BfViewDevelopment::GetHue, &BfViewDevelopment::SetHue);
    AddRow({.tag = BF_COMMAND_DEVELOP_SATURATION,
            .minimum = -100,
            .label = GetText("Strings/PaletteFixedString/Saturation")},
           &BfViewDevelopment::GetSaturation, &BfViewDevelopment::SetSaturation);
}
