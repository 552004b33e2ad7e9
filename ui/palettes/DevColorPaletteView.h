#pragma once

#include "DevPaletteView.h"

// Hue and saturation.
class DevColorPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevColorPaletteView();
};
