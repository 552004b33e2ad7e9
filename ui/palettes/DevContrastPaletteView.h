#pragma once

#include "DevPaletteView.h"

class DevContrastPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevContrastPaletteView();
};
