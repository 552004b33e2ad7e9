#pragma once

#include "DevPaletteView.h"

// How much the edges are sharpened, and which.
class DevSharpnessPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevSharpnessPaletteView();
};
