#pragma once

#include "DevPaletteView.h"
#include "XpString.h"

// Noise reduction: off, automatic, or with the user's own amounts.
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
    // The amounts of the manual mode. Other modes still show them, and they come back with the manual one.
    Amounts m_amounts;

    // The version that was shown last.
    XpString m_path;
    xpint32 m_version = -1;
};
