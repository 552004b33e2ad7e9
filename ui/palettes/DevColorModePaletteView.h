#pragma once

#include "DevPaletteView.h"

// The picture style, of those that the picture offers.
class DevColorModePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevColorModePaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    class QComboBox* m_popupColorMode;
};
