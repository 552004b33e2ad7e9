#include "ExportControls.h"

#include "BfDocSummary.h"
#include "BfExportParameters.h"
#include "BfStringsManager.h"
#include "RadioGroup.h"
#include "Texts.h"

#include <QComboBox>
#include <QRadioButton>

namespace {

constexpr int menuWidth = 132;

constexpr const char* qualities[] = {"Strings/Quality/LowName", "Strings/Quality/MiddleName",
                                     "Strings/Quality/HighName", "Strings/Quality/MaxName"};

} // namespace

ExportControls::ExportControls(QWidget* dialog)
    : m_colorSpace(new QComboBox), m_quality(new QComboBox),
      m_eightBits(new QRadioButton(GetText("SaveDialog/8bit"))),
      m_sixteenBits(new QRadioButton(GetText("SaveDialog/16bit"))), m_bitCount(new RadioGroup(dialog))
{
    m_bitCount->addButton(m_eightBits, 8);
    m_bitCount->addButton(m_sixteenBits, 16);
    QObject::connect(m_bitCount, &RadioGroup::idClicked, dialog, [this](int bits) { m_chosenBits = bits; });
    for (const XpColorSpace colorSpace : {XpColorSpaceSrgb, XpColorSpaceAdobeRgb, XpColorSpaceWideGamut})
        m_colorSpace->addItem(ToQString(BfGetColorSpaceName(colorSpace)), colorSpace);
    for (const char* quality : qualities)
        m_quality->addItem(GetText(quality));
    const int width = std::max(menuWidth, m_colorSpace->sizeHint().width());
    for (QComboBox* menu : {m_colorSpace, m_quality})
        menu->setMinimumWidth(width);
}

void ExportControls::Show(const BfExportParameters& parameters)
{
    m_chosenBits = parameters.GetBitCount() == 8 ? 8 : 16;
    m_bitCount->Show(m_chosenBits);
    m_colorSpace->setCurrentIndex(m_colorSpace->findData(parameters.GetColorSpace()));
    m_quality->setCurrentIndex(parameters.GetQuality());
}

void ExportControls::Store(BfExportParameters* parameters) const
{
    parameters->SetBitCount(m_chosenBits);
    parameters->SetColorSpace(XpColorSpace(m_colorSpace->currentData().toInt()));
    parameters->SetQuality(m_quality->currentIndex());
}

void ExportControls::EnableFor(int type)
{
    for (QAbstractButton* button : m_bitCount->buttons())
        button->setEnabled(type == BF_FILE_KIND_TIFF);
    m_bitCount->Show(type == BF_FILE_KIND_TIFF ? m_chosenBits : 8);
    m_quality->setEnabled(type == BF_FILE_KIND_JPEG);
    m_colorSpace->setEnabled(type != BF_FILE_KIND_RAW);
}
