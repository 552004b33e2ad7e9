#pragma once

#include "DevPaletteView.h"

class QComboBox;

// The picture style, of those that the picture offers.
class DevColorModePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevColorModePaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QComboBox* m_popupColorMode;
};
