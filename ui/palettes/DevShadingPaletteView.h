#pragma once

#include "DevPaletteView.h"

class ShadingCurveView;

// Corrects how a lens darkens the picture towards the corners. For all kinds of pictures.
class DevShadingPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevShadingPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    ShadingCurveView* m_curveView;
};
