#pragma once

#include "DevPaletteView.h"

// How bright the picture is. Minus and plus change it by thirds of a stop.
class DevExposurePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevExposurePaletteView();
};
