#pragma once

#include "DevPaletteView.h"

class QComboBox;

// The menu of the picture styles that the picture offers.
class DevColorModePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevColorModePaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QComboBox* m_popupColorMode;
};
