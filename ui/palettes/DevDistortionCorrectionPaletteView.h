#pragma once

#include "DevPaletteView.h"

// Whether the bent lines of the lens are straightened. Some pictures leave no choice.
class DevDistortionCorrectionPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevDistortionCorrectionPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    RadioGroup* m_correction; // 0 on, 1 off
};
