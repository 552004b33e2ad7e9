#include "DevDisplayControlPaletteView.h"

#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfViewDevelopment.h"
#include "Texts.h"

#include <QCheckBox>
#include <QHBoxLayout>

DevDisplayControlPaletteView::DevDisplayControlPaletteView()
{
    AddWarning("Strings/PaletteFixedString/WhiteOver", BF_WARNING_HIGHLIGHTS);
    AddWarning("Strings/PaletteFixedString/BlackUnder", BF_WARNING_SHADOWS);
    AddWarning("Strings/PaletteFixedString/OutOfBounds", BF_WARNING_OUT_OF_GAMUT);
    m_hdRegion = AddBox("Strings/PaletteFixedString/AspectMask");
    connect(m_hdRegion, &QCheckBox::clicked, this, [this] {
        Submit(
            [](BfViewDevelopment& view) { BfGetDocumentController()->ToggleWholeArea(view.GetDocument()); });
    });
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
            BfGetDocumentController()->ToggleDisplayWarning(view.GetDocument(), warning);
        });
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
    m_hdRegion->setEnabled(isRaw && information.CanBeFramed());
    m_hdRegion->setChecked(isRaw && !IsFramed(information.GetAspectMode()));
}
