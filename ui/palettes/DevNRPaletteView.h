#pragma once

#include "DevPaletteView.h"
#include "XpString.h"

// Noise reduction: off, automatic, or with amounts of the user's.
class DevNRPaletteView : public DevPaletteView
{
    Q_OBJECT

public:
    DevNRPaletteView();

private:
    // In the numbers of the engine, -100 to 100.
    struct Amounts
    {
        int gain = 0;
        int chroma = 0;
        int edge = 0;
    };

    void ShowSettings(BfViewDevelopment& view) override;
    void Choose(int option);
    bool isDocumentVersionChanged(const BfViewDevelopment& view);

    RadioGroup* m_options;
    std::vector<QWidget*> m_manualControls;
    // Those of the manual mode. They stay to be seen while another mode is on, and come back with it.
    Amounts m_amounts;

    // The version that was shown last.
    XpString m_path;
    xpint32 m_version = -1;
};
