#pragma once

#include "DevPaletteView.h"

// The contrast of the picture.
class DevContrastPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevContrastPaletteView();
};
