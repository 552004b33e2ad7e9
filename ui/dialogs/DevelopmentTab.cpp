#include "DevelopmentTab.h"

#include "BfConfiguration.h"
#include "DialogForm.h"
#include "RadioGroup.h"
#include "Texts.h"

#include <QCheckBox>
#include <QRadioButton>

namespace {

// The ids of the radio buttons. In the first pair, the upper button means "on", in the second the lower one.
enum RoughImage
{
    ShowRoughImage,
    ShowFinishedImage,
};
enum MemoryMode
{
    FreeMemory,
    KeepInMemory,
};

RadioGroup* AddChoice(DialogForm& form, std::initializer_list<const char*> texts, int chosen)
{
    auto* group = new RadioGroup(&form);
    for (const char* text : texts) {
        auto* button = new QRadioButton(GetText(text));
        group->addButton(button, int(group->buttons().size()));
        form.AddWide(button);
    }
    group->Show(chosen);
    return group;
}

} // namespace

DevelopmentTab::DevelopmentTab(QWidget* parent) : SettingsTabBase(parent)
{
    const BfConfiguration& configuration = *BfGetConfiguration();
    auto* form = new DialogForm(this);
    form->AddGroup(GetText("DevelopmentSettings/RoughImage"));
    m_radioRoughImage =
        AddChoice(*form, {"DevelopmentSettings/RoughImageOn", "DevelopmentSettings/RoughImageOff"},
                  configuration.GetUsePreDevelopment() ? ShowRoughImage : ShowFinishedImage);
    form->AddGroup(GetText("DevelopmentSettings/MemoryMode"));
    m_radioMemoryMode = AddChoice(*form, {"DevelopmentSettings/MemoryOff", "DevelopmentSettings/MemoryOn"},
                                  configuration.GetUseMemoryCache() ? KeepInMemory : FreeMemory);
    form->AddLine();
    m_checkUseSIMD = new QCheckBox(GetText("DevelopmentSettings/UseSIMD"));
    m_checkUseSIMD->setChecked(configuration.GetUseSIMD());
    m_checkUseSIMD->setEnabled(configuration.IsSIMDAvailable());
    form->AddWide(m_checkUseSIMD);

    connect(m_checkUseSIMD, &QCheckBox::clicked, this, [this] { _setModified(); });
    for (const RadioGroup* group : {m_radioRoughImage, m_radioMemoryMode})
        connect(group, &QButtonGroup::idClicked, this, [this] { _setModified(); });
}

void DevelopmentTab::Store() const
{
    BfConfiguration& configuration = *BfGetConfiguration();
    configuration.SetUseSIMD(m_checkUseSIMD->isChecked());
    configuration.SetUsePreDevelopment(m_radioRoughImage->checkedId() == ShowRoughImage);
    configuration.SetUseMemoryCache(m_radioMemoryMode->checkedId() == KeepInMemory);
}
