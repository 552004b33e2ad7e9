#include "DevContrastPaletteView.h"

#include "BfViewDevelopment.h"

DevContrastPaletteView::DevContrastPaletteView()
{
    AddRow({.tag = BF_COMMAND_DEVELOP_CONTRAST, .minimum = -100}, &BfViewDevelopment::GetContrast,
           &BfViewDevelopment::SetContrast);
}
