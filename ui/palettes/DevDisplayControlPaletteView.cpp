#include "DevDisplayControlPaletteView.h"

#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfViewDevelopment.h"
#include "Texts.h"

#include <QCheckBox>
#include <QHBoxLayout>

namespace {

constexpr uint32_t frames = BF_ASPECT_16_9 | BF_ASPECT_4_3 | BF_ASPECT_1_1;

// Cameras have no frames in pictures of these sizes.
constexpr uint32_t classesWithoutFrame[] = {0x1650438, 0x1654438};

} // namespace

DevDisplayControlPaletteView::DevDisplayControlPaletteView()
{
    AddWarning("Strings/PaletteFixedString/WhiteOver", BF_WARNING_HIGHLIGHTS);
    AddWarning("Strings/PaletteFixedString/BlackUnder", BF_WARNING_SHADOWS);
    AddWarning("Strings/PaletteFixedString/OutOfBounds", BF_WARNING_OUT_OF_GAMUT);
    m_hdRegion = AddBox("Strings/PaletteFixedString/AspectMask");
    connect(m_hdRegion, &QCheckBox::clicked, this, &DevDisplayControlPaletteView::ToggleWholeArea);
}

QCheckBox* DevDisplayControlPaletteView::AddBox(const char* text)
{
    auto* box = new QCheckBox(GetText(text), this);
    QHBoxLayout* line = AddLine(0);
    line->addWidget(box);
    line->addStretch();
    return box;
}

void DevDisplayControlPaletteView::AddWarning(const char* text, int warning)
{
    QCheckBox* box = AddBox(text);
    m_warnings.emplace_back(box, warning);
    connect(box, &QCheckBox::clicked, this, [this, warning] {
        Submit([warning](BfViewDevelopment& view) {
            const XpSharedPtr<BfDocument> document = view.GetDocument();
            if (!document)
                return;
            const bool isOn = document->GetViewSettings()->GetDisplayWarnings() & warning;
            BfGetDocumentController()->SetDisplayWarnings(document, isOn ? 0 : warning, isOn ? warning : 0);
        });
    });
}

void DevDisplayControlPaletteView::ToggleWholeArea()
{
    Submit([](BfViewDevelopment& view) {
        const XpSharedPtr<BfDocument> document = view.GetDocument();
        if (!document)
            return;
        const BfImageInformation& information = *document->GetImageInformation();
        const bool isFramed = information.GetAspectMode() & frames;
        BfGetDocumentController()->SetAspectMode(document, isFramed ? uint32_t(BF_ASPECT_FULL)
                                                                    : information.GetAspectClass());
    });
}

void DevDisplayControlPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const XpSharedPtr<BfDocument> document = view.GetDocument();
    if (!document)
        return;
    for (const auto& [box, warning] : m_warnings)
        box->setChecked(document->GetViewSettings()->GetDisplayWarnings() & warning);

    const BfImageInformation& information = *document->GetImageInformation();
    const bool isRaw = document->GetFileKind() == BF_FILE_KIND_RAW;
    const bool canBeFramed = std::ranges::find(classesWithoutFrame, information.GetAspectClass()) ==
                             std::ranges::end(classesWithoutFrame);
    m_hdRegion->setEnabled(isRaw && canBeFramed);
    m_hdRegion->setChecked(isRaw && !(canBeFramed && information.GetAspectMode() & frames));
}
