#pragma once

#include "SettingsTabBase.h"
#include "XpString.h"

class ElidedLabel;
class QPushButton;
class RadioGroup;

// The colour space in which pictures are opened, and the profile of the screen. The controls for the profile
// are always hidden, so the stored choice stays as it is.
class ColorManagementTab : public SettingsTabBase
{
    Q_OBJECT

public:
    explicit ColorManagementTab(QWidget* parent = nullptr);

private:
    void Store() const override;
    QWidget* MakeMonitorGroup();
    void _updateControls();
    void receiveModify();

    RadioGroup* m_radioWorkingColorSpace;
    RadioGroup* m_radioMonitorProfile;
    ElidedLabel* m_textMonitorProfile;
    QPushButton* m_buttonModify;
    XpString m_monitorProfilePath;
};
