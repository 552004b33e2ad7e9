#include "SettingsDialogController.h"

#include "ButtonRow.h"
#include "ColorManagementTab.h"
#include "DevelopmentTab.h"
#include "Look.h"
#include "RegisteredApplicationTab.h"
#include "Texts.h"

#include <QPushButton>
#include <QTabWidget>

#include <algorithm>

SettingsDialogController::SettingsDialogController(QWidget* parent)
    : QDialog(parent), m_tabs{new RegisteredApplicationTab, new ColorManagementTab, new DevelopmentTab}
{
    setWindowTitle(GetText("Menu/MainSettings"));
    static constexpr const char* titles[] = {"RegisteredProgramsDialog/Title",
                                             "ColorManagementSettings/Title", "DevelopmentSettings/Title"};
    auto* tabs = new QTabWidget;
    for (int i = 0; i < m_tabs.size(); ++i)
        tabs->addTab(m_tabs[i], GetText(titles[i]));
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("Strings/Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    connect(buttons->Add(GetText("Strings/Ok")), &QPushButton::clicked, this, &QDialog::accept);
    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    layout->addWidget(tabs, 1);
    layout->addLayout(buttons);
}

void SettingsDialogController::accept()
{
    if (!std::ranges::all_of(m_tabs, &SettingsTabBase::Check))
        return;
    for (SettingsTabBase* tab : m_tabs)
        tab->_apply();
    QDialog::accept();
}
