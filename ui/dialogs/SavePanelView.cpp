#include "SavePanelView.h"

#include "BfDocument.h"
#include "DialogForm.h"
#include "SizeField.h"
#include "TextLabel.h"
#include "Texts.h"
#include "TrimmingRows.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <QComboBox>
#include <QRadioButton>

#include <cmath>

namespace {

// Limits for the size that the user types, in pixels. A picture that keeps its own size may exceed them.
constexpr int smallestSide = 100;
constexpr int largestSide = 10000;

XpString GetParametersPath()
{
    return XpJoinPath(XpGetPreferencePath(true), "ExportParameter.xml");
}

} // namespace

SavePanelView::SavePanelView(const XpSharedPtr<BfDocument>& document, bool writesJpegOrTiff, QWidget* dialog)
    : m_imageSize(document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL).Size())
{
    (void)m_params.LoadFromFile(GetParametersPath()); // without it the defaults hold
    m_params.SetColorSpace(std::max(document->GetImageInformation()->GetColorSpace(), XpColorSpaceSrgb));
    m_format.Show(m_params);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(MakeFormRows());
    layout->addStretch(1);
    if (writesJpegOrTiff)
        layout->addLayout(MakePictureRows(document, dialog));
    layout->addStretch(2);
}

DialogForm* SavePanelView::MakeFormRows()
{
    auto* form = new DialogForm;
    form->SetNameWidth(nameWidth);
    for (const auto& [name, menu] : {std::pair{"SaveDialog/Quality", m_format.m_quality},
                                     std::pair{"SaveDialog/ColorSpace", m_format.m_colorSpace}})
        form->AddRow(GetText(name), menu);
    form->AddRow(GetText("SaveDialog/BitDepth"), {m_format.m_eightBits, m_format.m_sixteenBits});
    return form;
}

DialogForm* SavePanelView::MakePictureRows(const XpSharedPtr<BfDocument>& document, QWidget* dialog)
{
    m_editResultW = new SizeField;
    m_editResultH = new SizeField;
    connect(m_editResultW, &SizeField::SizeEdited, this, [this](int width) { SetWidth(width); });
    connect(m_editResultH, &SizeField::SizeEdited, this,
            [this](int height) { SetWidth(double(height) * m_imageSize.w / m_imageSize.h); });
    auto* form = new DialogForm;
    form->AddRow(GetText("SaveDialog/Width"),
                 {m_editResultW, new TextLabel(GetText("SaveDialog/Height"), TextLabel::Quiet), m_editResultH,
                  new TextLabel(GetText("Strings/Pixels"), TextLabel::Quiet)});
    m_trimming = new TrimmingRows(
        form, m_imageSize, [document](TrimmingAndInclinationView& view) { view.initWithDocument(document); },
        dialog);
    connect(m_trimming, &TrimmingRows::Changed, this, &SavePanelView::ShowResultSize);
    ShowResultSize();
    return form;
}

void SavePanelView::SetWidth(double width)
{
    const double aspect = double(m_imageSize.w) / m_imageSize.h;
    const double smallest = smallestSide * std::max(aspect, 1.0);
    const double largest = largestSide * std::min(aspect, 1.0);
    const double limited = std::min(std::max(width, smallest), largest);
    const auto round = [](double side) { return std::max(int(std::floor(side + 0.5)), 1); };
    m_typedSize = width == 0 ? XpSize() : XpSize{round(limited), round(limited / aspect)};
    ShowResultSize();
}

void SavePanelView::ShowResultSize()
{
    const bool isTrimming = m_trimming->IsTrimming();
    const XpSize size = isTrimming ? m_trimming->GetRect().Size() : m_typedSize.w ? m_typedSize : m_imageSize;
    m_editResultW->ShowSize(size.w);
    m_editResultH->ShowSize(size.h);
    m_editResultW->setEnabled(!isTrimming);
    m_editResultH->setEnabled(!isTrimming);
}

void SavePanelView::_updateControls(int type)
{
    m_format.EnableFor(type);
}

BmSaveTarget SavePanelView::GetTarget(int type) const
{
    BmSaveTarget target;
    target.parameters = m_params;
    m_format.Store(&target.parameters);
    target.parameters.SetType(type);
    if (!m_trimming)
        return target;
    target.angle = m_trimming->GetAngle();
    target.parameters.m_bTrimming = m_trimming->IsTrimming();
    target.parameters.m_targetRect =
        m_trimming->IsTrimming() ? m_trimming->GetRect() : XpRect({}, m_typedSize);
    return target;
}

void SavePanelView::_storeParameter()
{
    m_format.Store(&m_params);
    (void)m_params.SaveToFile(GetParametersPath()); // if this fails, the next panel begins as this one did
}
