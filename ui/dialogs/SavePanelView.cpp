#include "SavePanelView.h"

#include "BfDocument.h"
#include "BfStringsManager.h"
#include "DialogForm.h"
#include "RadioGroup.h"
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

constexpr int menuWidth = 128;

constexpr const char* qualities[] = {"Strings/Quality/LowName", "Strings/Quality/MiddleName",
                                     "Strings/Quality/HighName", "Strings/Quality/MaxName"};

XpString GetParametersPath()
{
    return XpJoinPath(XpGetPreferencePath(true), "ExportParameter.xml");
}

} // namespace

SavePanelView::SavePanelView(const XpSharedPtr<BfDocument>& document, bool isPicture, QWidget* dialog)
    : m_imageSize(document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL).Size()),
      m_popupQuality(new QComboBox), m_popupColorSpace(new QComboBox), m_radioBitCount(new RadioGroup(this))
{
    (void)m_params.LoadFromFile(GetParametersPath()); // without it the defaults hold
    m_params.SetColorSpace(std::max(document->GetImageInformation()->GetColorSpace(), 1));

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(MakeFormRows());
    layout->addStretch(1);
    if (isPicture)
        layout->addLayout(MakePictureRows(document, dialog));
    layout->addStretch(2);
}

DialogForm* SavePanelView::MakeFormRows()
{
    for (const char* quality : qualities)
        m_popupQuality->addItem(GetText(quality));
    m_popupQuality->setCurrentIndex(m_params.GetQuality());
    connect(m_popupQuality, &QComboBox::activated, this, [this](int index) { m_params.SetQuality(index); });
    for (const int colorSpace : {1, 2, 3})
        m_popupColorSpace->addItem(ToQString(BfGetColorSpaceName(colorSpace)));
    m_popupColorSpace->setCurrentIndex(m_params.GetColorSpace() - 1);
    connect(m_popupColorSpace, &QComboBox::activated, this,
            [this](int index) { m_params.SetColorSpace(index + 1); });
    auto* eightBits = new QRadioButton(GetText("SaveDialog/8bit"));
    auto* sixteenBits = new QRadioButton(GetText("SaveDialog/16bit"));
    m_radioBitCount->addButton(eightBits, 8);
    m_radioBitCount->addButton(sixteenBits, 16);
    m_radioBitCount->Show(m_params.GetBitCount() == 8 ? 8 : 16);
    connect(m_radioBitCount, &RadioGroup::idClicked, this, [this](int bits) { m_params.SetBitCount(bits); });

    auto* form = new DialogForm;
    form->SetNameWidth(nameWidth);
    for (const auto& [name, menu] : {std::pair{"SaveDialog/Quality", m_popupQuality},
                                     std::pair{"SaveDialog/ColorSpace", m_popupColorSpace}}) {
        menu->setFixedWidth(menuWidth);
        form->AddRow(GetText(name), menu);
    }
    form->AddRow(GetText("SaveDialog/BitDepth"), {eightBits, sixteenBits});
    return form;
}

DialogForm* SavePanelView::MakePictureRows(const XpSharedPtr<BfDocument>& document, QWidget* dialog)
{
    m_editResultW = new SizeField;
    m_editResultH = new SizeField;
    connect(m_editResultW, &SizeField::SizeEdited, this, [this](int width) {
        m_typedSize = {width, int(std::floor(double(width) * m_imageSize.h / m_imageSize.w + 0.5))};
        ShowResultSize();
    });
    connect(m_editResultH, &SizeField::SizeEdited, this, [this](int height) {
        m_typedSize = {int(std::floor(double(height) * m_imageSize.w / m_imageSize.h + 0.5)), height};
        ShowResultSize();
    });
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
    m_popupQuality->setEnabled(type == BF_FILE_KIND_JPEG);
    m_popupColorSpace->setEnabled(type != BF_FILE_KIND_RAW);
    for (QAbstractButton* button : m_radioBitCount->buttons())
        button->setEnabled(type == BF_FILE_KIND_TIFF);
}

BmSaveTarget SavePanelView::GetTarget(int type) const
{
    BmSaveTarget target;
    target.parameters = m_params;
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
    (void)m_params.SaveToFile(GetParametersPath()); // else the next panel begins with what was there before
}
