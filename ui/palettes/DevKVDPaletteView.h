#pragma once

#include "DevPaletteView.h"

// The dynamic range: off, automatic, or with the user's own amounts for shadows and highlights.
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
