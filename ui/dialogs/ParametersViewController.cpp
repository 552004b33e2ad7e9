#include "ParametersViewController.h"

#include "BcLbViewController.h"
#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "ElidedLabel.h"
#include "Look.h"
#include "ParametersToneCurveView.h"
#include "Texts.h"

#include <QHeaderView>
#include <QPushButton>
#include <QScreen>
#include <QTreeWidget>

namespace {

constexpr QSize windowSize{540, 560};

using Settings = BfDevelopmentParameters;

struct Row
{
    const char* name;
    XpString (Settings::*value)() const; // null for the heading of a group
    bool isInGroup = false;
};

// The names are keys in Strings.xml: "Commands/11" is "Exposure", for code 10011 in BfNotificationCode.h.
constexpr Row rows[] = {
    {"Commands/11", &Settings::FormatExposure},
    {"Commands/6", &Settings::GetWhiteBalanceText},
    {"Commands/7", &Settings::FormatTemperatureAdjust},
    {"Commands/8", &Settings::FormatColorRendering},
    {"Commands/24", &Settings::GetColorModeText},
    {"Commands/10", &Settings::FormatContrast},
    {"Commands/37", &Settings::GetKVDText},
    {"Strings/PaletteFixedString/Amount", &Settings::FormatKVDAnkle, true},
    {"Strings/PaletteFixedString/Highlight", &Settings::FormatKVDShoulder, true},
    {"Strings/PaletteFixedString/Shadow", &Settings::FormatKVDShadowDetail, true},
    {"Commands/34", &Settings::GetHueTurnBlockText},
    {"Commands/18", &Settings::FormatHue},
    {"Commands/9", &Settings::FormatSaturation},
    {"Strings/PaletteTitle/Shading", nullptr},
    {"Strings/PaletteFixedString/Radius", &Settings::FormatCentralRadius, true},
    {"Strings/PaletteFixedString/Strength", &Settings::FormatCentralStrength, true},
    {"Strings/PaletteFixedString/Peripheral", &Settings::FormatPeripheralStrength, true},
    {"Strings/PaletteTitle/Sharpness", nullptr},
    {"Strings/PaletteFixedString/Amount", &Settings::FormatApConGain, true},
    {"Commands/13", &Settings::FormatOverShoot, true},
    {"Commands/14", &Settings::FormatUnderShoot, true},
    {"Strings/PaletteFixedString/Threshold", &Settings::FormatThreshold, true},
    {"Commands/38", &Settings::GetNRText},
    {"Strings/PaletteFixedString/Amount", &Settings::FormatNrGain, true},
    {"Commands/33", &Settings::FormatNrChroma, true},
    {"Commands/17", &Settings::FormatNrEdge, true},
};

} // namespace

ParametersViewController::ParametersViewController(QWidget* parent)
    : QDialog(parent), m_textName(new ElidedLabel), m_tableParameters(new QTreeWidget),
      m_viewToneCurve(new ParametersToneCurveView)
{
    setWindowTitle(GetText("ShowProcessSettings/Title"));
    resize(windowSize.boundedTo(screen()->availableSize() * 0.9));
    auto* name = new QHBoxLayout;
    name->addWidget(new TextLabel(GetText("ShowProcessSettings/SettingName"), TextLabel::Quiet));
    name->addWidget(m_textName, 1);

    m_tableParameters->setHeaderLabels(
        {GetText("Strings/ParametersView/Column1"), GetText("Strings/ParametersView/Column2")});
    m_tableParameters->setRootIsDecorated(false);
    m_tableParameters->setSelectionMode(QAbstractItemView::NoSelection);
    m_tableParameters->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    auto* content = new QHBoxLayout;
    content->setSpacing(Look::dialogMargin);
    content->addWidget(m_tableParameters, 1);
    content->addWidget(m_viewToneCurve, 0, Qt::AlignTop);

    auto* buttons = new ButtonRow(this);
    m_buttonOk = buttons->Add(GetText("ShowProcessSettings/OK"));
    connect(m_buttonOk, &QPushButton::clicked, this, &QDialog::accept);

    auto* layout = new QVBoxLayout(this);
    layout->addLayout(name);
    layout->addLayout(content, 1);
    layout->addLayout(buttons);
}

void ParametersViewController::setDataSet(const BfDevelopmentParameters& parameters)
{
    m_parameters = parameters;
    m_viewToneCurve->_initialize(parameters);
    setTitle(parameters.GetName());

    m_tableParameters->clear();
    for (const Row& row : rows)
        AddRow((row.isInGroup ? "   " : "") + BfGetString(row.name),
               row.value ? (m_parameters.*row.value)() : XpString());
    const int distortion = parameters.GetDistortionCorrection();
    if (distortion == 1 || distortion == 2) // else there is nothing to correct it with
        AddRow(BfGetString("Commands/30"), BfGetString(distortion == 1 ? "Strings/PaletteFixedString/On"
                                                                       : "Strings/PaletteFixedString/Off"));
}

void ParametersViewController::AddRow(const XpString& name, const XpString& value)
{
    new QTreeWidgetItem(m_tableParameters, {ToQString(name), ToQString(value)});
}

void ParametersViewController::setTitle(const XpString& title)
{
    m_textName->setText(ToQString(title));
}

void ParametersViewController::setupLbDialog()
{
    m_bLbParam = true;
    setWindowFlags(Qt::Tool); // which hides it
    m_buttonOk->hide();
}

void ParametersViewController::reject()
{
    QDialog::reject();
    if (BcLbViewController* const lightbox = BfGetLightboxViewController(); lightbox && m_bLbParam)
        lightbox->SetShowParameters(false);
}
