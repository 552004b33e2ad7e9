#include "DevKVDPaletteView.h"

#include "BfDocument.h"
#include "BfViewDevelopment.h"
#include "RadioGroup.h"
#include "Texts.h"

namespace {

enum Mode : int
{
    Off,
    Automatic,
    Manual
};

// The model only takes all of these settings at once. To change one, read them, change it, and call Set.
struct DynamicRange
{
    int mode = Off;
    int amount = 0;
    int highlight = 0;
    int shadow = 0;

    explicit DynamicRange(const BfViewDevelopment& view)
    {
        view.GetKVD(&mode, &amount, &highlight, &shadow);
        if (mode < Off || mode > Manual)
            mode = Off;
    }
    void Set(BfViewDevelopment& view) const { view.SetKVD(mode, amount, highlight, shadow); }
};

void SetAsShot(BfViewDevelopment& view)
{
    const XpSharedPtr<BfDocument> document = view.GetDocument();
    const XpSharedPtr<BfVersionData> asShot =
        document ? document->GetVersionStack()->Find(BfVersionStack::AsShotVersionId()) : nullptr;
    if (!asShot)
        return;
    const auto& settings = *asShot->GetParameters()->GetUserParameter();
    view.SetKVD(settings.enableKVD, settings.KVDAnkle, 50, 50);
}

} // namespace

DevKVDPaletteView::DevKVDPaletteView()
    : m_modes(AddRadios({"Strings/PaletteFixedString/Off", "Strings/PaletteFixedString/Auto",
                         "Strings/PaletteFixedString/Manual"}))
{
    connect(m_modes, &QButtonGroup::idClicked, this, [this](int mode) {
        Submit([mode](BfViewDevelopment& view) {
            DynamicRange range(view);
            range.mode = mode;
            range.Set(view);
        });
    });

    const auto add = [this](int tag, const char* text, int DynamicRange::*part, std::optional<int> neutral) {
        m_manualControls.push_back(AddRow(
            {.tag = tag, .neutral = neutral, .canReset = false, .label = GetText(text)},
            [part](const BfViewDevelopment& view) { return DynamicRange(view).*part; },
            [part](BfViewDevelopment& view, int value) {
                DynamicRange range(view);
                range.*part = value;
                range.Set(view);
            }));
    };
    add(BF_COMMAND_DEVELOP_KVD_ANKLE, "Strings/PaletteFixedString/Amount", &DynamicRange::amount, 0);
    m_manualControls.push_back(AddHeading("Strings/PaletteFixedString/AdditionalAdjustment"));
    add(BF_COMMAND_DEVELOP_KVD_SHOULDER, "Strings/PaletteFixedString/Highlight", &DynamicRange::highlight,
        50);
    add(BF_COMMAND_DEVELOP_KVD_SHADOW_DETAIL, "Strings/PaletteFixedString/Shadow", &DynamicRange::shadow, 50);
    AddResetButton(SetAsShot);
}

void DevKVDPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int mode = DynamicRange(view).mode;
    m_modes->Show(mode);
    for (QWidget* control : m_manualControls)
        control->setEnabled(mode == Manual);
}
