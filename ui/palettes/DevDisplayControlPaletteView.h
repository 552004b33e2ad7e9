#pragma once

#include "DevPaletteView.h"

#include <utility>

class QCheckBox;

// What the display shows besides the picture: where colours are clipped or out of gamut, and the parts of a
// raw picture outside the frame that the camera was set to. It changes no picture.
class DevDisplayControlPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevDisplayControlPaletteView();

private:
    void ShowSettings(BfViewDevelopment& view) override;

    QCheckBox* AddBox(const char* text);
    void AddWarning(const char* text, int warning);

    std::vector<std::pair<QCheckBox*, int>> m_warnings; // with their bfDisplayWarningFlags
    QCheckBox* m_hdRegion;
};
