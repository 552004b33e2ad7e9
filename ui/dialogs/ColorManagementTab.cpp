#include "ColorManagementTab.h"

#include "BfConfiguration.h"
#include "BfDocumentController.h"
#include "DialogForm.h"
#include "ElidedLabel.h"
#include "RadioGroup.h"
#include "SelectProfileWindow.h"
#include "Texts.h"

#include <QPushButton>
#include <QRadioButton>

namespace {

struct ColorSpace
{
    XpColorSpace stored;
    const char* text;
};
constexpr ColorSpace colorSpaces[] = {
    {XpColorSpaceSrgb, "ColorManagementSettings/sRGB"},
    {XpColorSpaceAdobeRgb, "ColorManagementSettings/Adobe"},
    {XpColorSpaceWideGamut, "ColorManagementSettings/Wide"},
    {XpColorSpaceUnknown, "ColorManagementSettings/AsShot"},
};

enum MonitorProfile
{
    SystemProfile,
    ChosenProfile,
};

} // namespace

ColorManagementTab::ColorManagementTab(QWidget* parent)
    : SettingsTabBase(parent), m_radioWorkingColorSpace(new RadioGroup(this)),
      m_radioMonitorProfile(new RadioGroup(this)), m_textMonitorProfile(new ElidedLabel),
      m_buttonModify(new QPushButton(GetText("ColorManagementSettings/Change"))),
      m_monitorProfilePath(BfGetConfiguration()->GetMonitorProfilePath())
{
    auto* form = new DialogForm(this);
    form->AddGroup(GetText("ColorManagementSettings/InitialColorSpace"));
    for (const ColorSpace& colorSpace : colorSpaces) {
        auto* button = new QRadioButton(GetText(colorSpace.text));
        m_radioWorkingColorSpace->addButton(button, colorSpace.stored);
        form->AddWide(button);
    }
    m_radioWorkingColorSpace->Show(BfGetConfiguration()->GetWorkingColorSpace());
    connect(m_radioWorkingColorSpace, &QButtonGroup::idClicked, this, [this] { _setModified(); });

    QWidget* const monitor = MakeMonitorGroup();
    form->AddWide(monitor);
    form->setRowVisible(monitor, false);
    _updateControls();
}

QWidget* ColorManagementTab::MakeMonitorGroup()
{
    auto* group = new QWidget;
    auto* form = new DialogForm(group);
    form->AddLine();
    form->AddGroup(GetText("ColorManagementSettings/Monitor"));
    auto* system = new QRadioButton(GetText("ColorManagementSettings/sRGBforDefault"));
    auto* chosen = new QRadioButton(GetText("ColorManagementSettings/Else"));
    m_radioMonitorProfile->addButton(system, SystemProfile);
    m_radioMonitorProfile->addButton(chosen, ChosenProfile);
    m_radioMonitorProfile->Show(BfGetConfiguration()->GetUseMonitorProfile() ? ChosenProfile : SystemProfile);
    form->AddWide(system);
    form->AddRow({}, {chosen, m_textMonitorProfile, m_buttonModify});
    form->AddWide(new TextLabel(GetText("ColorManagementSettings/Caution"), TextLabel::Quiet));
    connect(m_radioMonitorProfile, &QButtonGroup::idClicked, this, [this] {
        _updateControls();
        _setModified();
    });
    connect(m_buttonModify, &QPushButton::clicked, this, &ColorManagementTab::receiveModify);
    return group;
}

void ColorManagementTab::_updateControls()
{
    const bool isChosen = m_radioMonitorProfile->checkedId() == ChosenProfile;
    m_textMonitorProfile->setEnabled(isChosen);
    m_buttonModify->setEnabled(isChosen);
    const std::optional<BmProfileData> profile = BmProfileData::Read(m_monitorProfilePath);
    m_textMonitorProfile->setText(profile ? ToQString(profile->name) : QString());
}

void ColorManagementTab::receiveModify()
{
    SelectProfileWindow window("mntr", this);
    if (window.exec() != QDialog::Accepted)
        return;
    m_monitorProfilePath = window._profilePath();
    _updateControls();
    _setModified();
}

void ColorManagementTab::Store() const
{
    BfGetDocumentController()->SetColorManagement(m_radioMonitorProfile->checkedId() == ChosenProfile,
                                                  m_monitorProfilePath);
    if (const int colorSpace = m_radioWorkingColorSpace->checkedId(); colorSpace >= 0)
        BfGetConfiguration()->SetWorkingColorSpace(XpColorSpace(colorSpace));
}
