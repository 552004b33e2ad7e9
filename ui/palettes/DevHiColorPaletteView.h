#pragma once

#include "DevPaletteView.h"

// How strong colours are rendered: the standard way, or with more care.
class DevHiColorPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevHiColorPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    RadioGroup* m_rendering; // 0 standard, 1 advanced
};
