#pragma once

#include "DevPaletteView.h"

// How bright the picture is, in steps of a third.
class DevExposurePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevExposurePaletteView();
};
