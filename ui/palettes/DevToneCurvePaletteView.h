#pragma once

#include "DevPaletteView.h"

class QComboBox;
class ToneCurveView;

// The tone curves of the three colours and of the luminance. A menu chooses the one that is drawn.
class DevToneCurvePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevToneCurvePaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QComboBox* m_popupChannel;
    ToneCurveView* m_viewToneCurve;
};
