#include "DevDistortionCorrectionPaletteView.h"

#include "BfViewDevelopment.h"
#include "RadioGroup.h"

#include <QAbstractButton>

namespace {

// What the setting holds. The first two are not the user's choice.
enum Correction : int
{
    AlwaysOn = -1,
    NotAvailable = 0,
    On = 1,
    Off = 2
};

enum Radio : int
{
    OnRadio,
    OffRadio
};

} // namespace

DevDistortionCorrectionPaletteView::DevDistortionCorrectionPaletteView()
    : m_correction(AddRadios({"Strings/PaletteFixedString/On", "Strings/PaletteFixedString/Off"}))
{
    connect(m_correction, &QButtonGroup::idClicked, this, [this](int id) {
        Submit([id](BfViewDevelopment& view) { view.SetDistortionCorrection(id == OnRadio ? On : Off); });
    });
}

void DevDistortionCorrectionPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int correction = view.GetDistortionCorrection();
    if (correction < AlwaysOn || correction > Off)
        return;
    m_correction->Show(correction == On || correction == AlwaysOn ? OnRadio : OffRadio);
    for (QAbstractButton* radio : m_correction->buttons())
        radio->setEnabled(correction == On || correction == Off);
}
