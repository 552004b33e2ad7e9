#pragma once

#include "DevPaletteView.h"

class QComboBox;
class ToneCurveView;

// The tone curves of the three colours and of the luminance. A menu chooses the one that the user can change.
class DevToneCurvePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevToneCurvePaletteView();

    // Each picture begins with its luminance.
    void _initialize(BfViewDevelopment* view) override;

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QComboBox* m_popupChannel;
    ToneCurveView* m_viewToneCurve;
};
