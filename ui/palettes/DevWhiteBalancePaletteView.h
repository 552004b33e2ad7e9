#pragma once

#include "DevPaletteView.h"

class IconButton;
class QComboBox;

// What is white in the picture: as the camera has set it, by a temperature, by a grey point that is picked in
// the picture, or by a preset that can be adjusted; and a correction between green and magenta.
class DevWhiteBalancePaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevWhiteBalancePaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QHBoxLayout* AddType(int type, const char* text, int distance);
    IconButton* AddPickButton(const char* icon, const char* toolTip, bool isForArea);
    void SetType(int type);
    void TogglePicking(bool isForArea);

    RadioGroup* m_types; // bfWhiteBalanceType
    PaletteRow* m_temperature;
    IconButton* m_buttonGrayPoint;
    IconButton* m_buttonGrayArea;
    QComboBox* m_popupWbPreset;
    PaletteRow* m_adjustment;
};
