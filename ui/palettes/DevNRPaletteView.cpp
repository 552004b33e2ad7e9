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

// The sliders run from 0 to 100, the colour noise in tens.
constexpr int colorNoiseStep = 10;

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

    // Each row changes its own value alone: another one may be shown rounded.
    const auto add = [this](int tag, const char* text, int step, const Getter& get, const Setter& set) {
        m_rows.push_back(AddRow(
            {.tag = tag, .step = step, .neutral = 50, .canReset = false, .label = GetText(text)}, get, set));
        return m_rows.back();
    };
    add(
        BF_COMMAND_DEVELOP_NR_GAIN, "Strings/PaletteFixedString/Amount", 5,
        [this](const BfViewDevelopment&) { return FromEngine(m_amounts.gain); },
        [](BfViewDevelopment& view, int value) { view.SetNrGain(ToEngine(value)); });
    AddHeading("Strings/PaletteFixedString/AdditionalAdjustment");
    add(
        BF_COMMAND_DEVELOP_NR_CHROMA, "Strings/PaletteFixedString/ColorNR", colorNoiseStep,
        [this](const BfViewDevelopment&) {
            return FromEngine(m_amounts.chroma) / colorNoiseStep * colorNoiseStep;
        },
        [](BfViewDevelopment& view, int value) {
            view.SetNrChroma(ToEngine(int(std::lround(double(value) / colorNoiseStep)) * colorNoiseStep));
        })
        ->slider->setSingleStep(colorNoiseStep);
    add(
        BF_COMMAND_DEVELOP_NR_EDGE, "Strings/PaletteFixedString/EdgeNR", 5,
        [this](const BfViewDevelopment&) { return FromEngine(m_amounts.edge); },
        [](BfViewDevelopment& view, int value) { view.SetNrEdge(ToEngine(value)); });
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
    for (PaletteRow* row : m_rows)
        row->setEnabled(option == Manual);
}
