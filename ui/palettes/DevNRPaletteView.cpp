#include "DevNRPaletteView.h"

#include "BfDocument.h"
#include "BfViewDevelopment.h"
#include "PaletteSlider.h"
#include "RadioGroup.h"
#include "Texts.h"

#include <cmath>

namespace {

enum Option : int
{
    Off,
    Automatic,
    Manual
};

// The sliders run from 0 to 100.
int ToEngine(int shown)
{
    return 2 * shown - 100;
}

int FromEngine(int value)
{
    return value / 2 + 50;
}

} // namespace

DevNRPaletteView::DevNRPaletteView()
    : m_options(AddRadios({"Strings/PaletteFixedString/Off", "Strings/PaletteFixedString/Auto",
                           "Strings/PaletteFixedString/Manual"}))
{
    connect(m_options, &QButtonGroup::idClicked, this, &DevNRPaletteView::Choose);

    // Each row changes its own amount alone: the others may be shown rounded.
    const auto add = [this](int tag, const char* text, int Amounts::*amount, const Setter& set, int step,
                            int grid) {
        PaletteRow* row = AddRow(
            {.tag = tag, .step = step, .neutral = 50, .canReset = false, .label = GetText(text)},
            [=, this](const BfViewDevelopment&) { return FromEngine(m_amounts.*amount) / grid * grid; },
            [=](BfViewDevelopment& view, int value) {
                set(view, ToEngine(int(std::lround(double(value) / grid)) * grid));
            });
        row->slider->setSingleStep(grid);
        m_manualControls.push_back(row);
    };
    add(BF_COMMAND_DEVELOP_NR_GAIN, "Strings/PaletteFixedString/Amount", &Amounts::gain,
        &BfViewDevelopment::SetNrGain, 5, 1);
    m_manualControls.push_back(AddHeading("Strings/PaletteFixedString/AdditionalAdjustment"));
    add(BF_COMMAND_DEVELOP_NR_CHROMA, "Strings/PaletteFixedString/ColorNR", &Amounts::chroma,
        &BfViewDevelopment::SetNrChroma, 10, 10);
    add(BF_COMMAND_DEVELOP_NR_EDGE, "Strings/PaletteFixedString/EdgeNR", &Amounts::edge,
        &BfViewDevelopment::SetNrEdge, 5, 1);
}

void DevNRPaletteView::Choose(int option)
{
    Submit([&](BfViewDevelopment& view) {
        const Amounts amounts = option == Automatic ? Amounts() : m_amounts;
        view.SetNoiseReduction(option, amounts.gain, amounts.chroma, amounts.edge);
    });
}

bool DevNRPaletteView::isDocumentVersionChanged(const BfViewDevelopment& view)
{
    const XpSharedPtr<BfDocument> document = view.GetDocument();
    const XpString path = document ? document->GetFilePath() : XpString();
    const xpint32 version = document ? document->GetVersionStack()->GetEditedId() : -1;
    const bool isSame = path == m_path && version == m_version;
    m_path = path;
    m_version = version;
    return !isSame;
}

void DevNRPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int option = view.GetNrOption();
    if (isDocumentVersionChanged(view) || option == Manual)
        m_amounts = {view.GetNrGain(), view.GetNrChroma(), view.GetNrEdge()};
    m_options->Show(option);
    for (QWidget* control : m_manualControls)
        control->setEnabled(option == Manual);
}
