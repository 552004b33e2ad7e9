#pragma once

#include "SettingsTabBase.h"

class QCheckBox;
class RadioGroup;

// The switches of the engine. Each group of radio buttons is a choice of two.
class DevelopmentTab : public SettingsTabBase
{
    Q_OBJECT

public:
    explicit DevelopmentTab(QWidget* parent = nullptr);

private:
    void Store() const override;

    QCheckBox* m_checkUseSIMD;
    RadioGroup* m_radioRoughImage;
    RadioGroup* m_radioMemoryMode;
};
