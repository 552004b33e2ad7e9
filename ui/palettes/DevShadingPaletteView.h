#pragma once

#include "DevPaletteView.h"

class ShadingCurveView;

// How a lens darkens towards the corners, which is made good. For all kinds of pictures.
class DevShadingPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevShadingPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    ShadingCurveView* m_curveView;
};
