#pragma once

#include "DevPaletteView.h"

// The dynamic range: as the camera sees it fit, or with amounts of the user's for shadows and highlights.
class DevKVDPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevKVDPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    RadioGroup* m_modes;
    std::vector<QWidget*> m_manualControls;
};
