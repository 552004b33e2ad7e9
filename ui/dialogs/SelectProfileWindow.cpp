#include "SelectProfileWindow.h"

#include "ButtonRow.h"
#include "DialogForm.h"
#include "ElidedLabel.h"
#include "Texts.h"
#include "XpColorManagement.h"
#include "XpIccProfile.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>

namespace {

constexpr QSize windowSize{480, 400};

enum Column
{
    Name,
    Type,
    Maker,
};

} // namespace

std::optional<BmProfileData> BmProfileData::Read(const XpString& path)
{
    icc_profile profile;
    if (profile.Read(path) != XpOK)
        return {};
    return BmProfileData{profile.GetDescription(),
                         icc_tools::SignatureToString(profile.GetHeader().GetDeviceClass()),
                         icc_tools::SignatureToString(profile.GetHeader().GetCreator())};
}

SelectProfileWindow::SelectProfileWindow(const XpString& profileType, QWidget* parent)
    : QDialog(parent), m_profileType(profileType),
      m_checkShowOnlyMonitorProfile(new QCheckBox(GetText("SelectProfileDialog/ShowOnlyMonitorProfiles"))),
      m_tableProfiles(new QTreeWidget)
{
    setWindowTitle(GetText("SelectProfileDialog/Title"));
    resize(windowSize);
    auto* current = new DialogForm;
    current->AddRow(GetText("SelectProfileDialog/CurrentProfile"),
                    new ElidedLabel(ToQString(GetDefaultDisplayProfile().first)));
    m_tableProfiles->setHeaderLabels({GetText("SelectProfileDialog/ColumnName"),
                                      GetText("SelectProfileDialog/ColumnType"),
                                      GetText("SelectProfileDialog/ColumnMaker")});
    m_tableProfiles->setRootIsDecorated(false);
    m_tableProfiles->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    m_tableProfiles->header()->setStretchLastSection(false);
    m_checkShowOnlyMonitorProfile->setChecked(true);
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("SelectProfileDialog/Cancel")), &QPushButton::clicked, this,
            &QDialog::reject);
    m_buttonOk = buttons->Add(GetText("SelectProfileDialog/OK"));

    auto* layout = new QVBoxLayout(this);
    layout->addLayout(current);
    layout->addWidget(new TextLabel(GetText("SelectProfileDialog/ValidProfiles"), TextLabel::Title));
    layout->addWidget(m_tableProfiles, 1);
    layout->addWidget(m_checkShowOnlyMonitorProfile);
    layout->addLayout(buttons);

    connect(m_buttonOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_tableProfiles, &QTreeWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(m_tableProfiles, &QTreeWidget::itemSelectionChanged, this,
            [this] { m_buttonOk->setEnabled(!m_tableProfiles->selectedItems().isEmpty()); });
    connect(m_checkShowOnlyMonitorProfile, &QCheckBox::clicked, this, &SelectProfileWindow::_filterProfiles);
    AddProfiles();
    _filterProfiles();
}

void SelectProfileWindow::AddProfiles()
{
    std::vector<XpString> paths;
    GetColorSyncProfileList(paths);
    for (const XpString& path : paths) {
        const std::optional<BmProfileData> profile = BmProfileData::Read(path);
        if (!profile)
            continue;
        auto* item = new QTreeWidgetItem(
            m_tableProfiles, {ToQString(profile->name), ToQString(profile->type), ToQString(profile->maker)});
        item->setData(Name, Qt::UserRole, ToQString(path));
    }
}

void SelectProfileWindow::_filterProfiles()
{
    m_tableProfiles->clearSelection();
    m_buttonOk->setEnabled(false);
    const bool showsAll = !m_checkShowOnlyMonitorProfile->isChecked();
    for (int row = 0; row < m_tableProfiles->topLevelItemCount(); ++row) {
        QTreeWidgetItem* const item = m_tableProfiles->topLevelItem(row);
        item->setHidden(!showsAll && item->text(Type) != ToQString(m_profileType));
    }
}

XpString SelectProfileWindow::_profilePath() const
{
    const QList<QTreeWidgetItem*> selected = m_tableProfiles->selectedItems();
    return selected.isEmpty() ? XpString()
                              : ToXpString(selected.constFirst()->data(Name, Qt::UserRole).toString());
}
