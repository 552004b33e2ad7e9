#include "DevHiColorPaletteView.h"

#include "BfViewDevelopment.h"
#include "RadioGroup.h"

DevHiColorPaletteView::DevHiColorPaletteView()
    : m_rendering(AddRadios({"Strings/PaletteFixedString/Standard", "Strings/PaletteFixedString/Advanced"}))
{
    connect(m_rendering, &QButtonGroup::idClicked, this,
            [this](int id) { Submit([id](BfViewDevelopment& view) { view.SetFlagHueTurnBlock(id); }); });
}

void DevHiColorPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int rendering = view.GetFlagHueTurnBlock();
    if (rendering == 0 || rendering == 1)
        m_rendering->Show(rendering);
}
