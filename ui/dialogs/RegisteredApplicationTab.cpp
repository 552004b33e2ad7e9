#include "RegisteredApplicationTab.h"

#include "BfConfiguration.h"
#include "BfDocSummary.h"
#include "BfStringsManager.h"
#include "BfViewBatch.h"
#include "DialogForm.h"
#include "FilePanel.h"
#include "FirstClickOnly.h"
#include "Look.h"
#include "RegisterApplicationSettingsWindow.h"
#include "TextLabel.h"
#include "Texts.h"
#include "XpStandardFolders.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

#include <algorithm>

namespace {

constexpr int nameWidth = 156;
constexpr QSize tableSize{388, 120};

enum Column
{
    Name,
    Receives,
};

XpString DescribeFormat(const BfExportParameters& application)
{
    const XpString colorSpace = BfGetColorSpaceName(application.GetColorSpace());
    if (application.GetType() != BF_FILE_KIND_TIFF)
        return BfFormatString("Strings/TwoParts", BfGetString("Strings/FileFilter/Jpeg/Type"), colorSpace);
    const XpString bits = BfFormatString("Strings/BitCount", application.GetBitCount());
    return BfFormatString("Strings/TwoParts", BfGetString("Strings/FileFilter/Tiff/Type"),
                          BfFormatString("Strings/TwoParts", bits, colorSpace));
}

} // namespace

RegisteredApplicationTab::RegisteredApplicationTab(QWidget* parent)
    : SettingsTabBase(parent), m_tableApplications(new QTreeWidget),
      m_buttonAdd(new QPushButton(GetText("RegisteredProgramsDialog/Add"))),
      m_buttonEdit(new QPushButton(GetText("RegisteredProgramsDialog/Edit"))),
      m_buttonDelete(new QPushButton(GetText("RegisteredProgramsDialog/Delete"))),
      m_textTargetFolder(new QLineEdit)
{
    BfConfiguration& configuration = *BfGetConfiguration();
    for (int i = 0; i < configuration.GetRegisteredApplicationCount(); ++i)
        m_applications.push_back(*configuration.GetRegisteredApplication(i));

    m_tableApplications->setHeaderLabels(
        {GetText("RegisteredProgramsDialog/ColumnName"), GetText("RegisteredProgramsDialog/ColumnReceives")});
    m_tableApplications->setRootIsDecorated(false);
    m_tableApplications->setMinimumSize(tableSize);
    m_tableApplications->header()->resizeSection(Name, nameWidth);
    m_textTargetFolder->setText(ToQString(configuration.GetExportDirPath()));
    auto* browse = new QPushButton(GetText("RegisteredProgramsDialog/Browse"));

    auto* layout = new QGridLayout(this);
    layout->addWidget(new TextLabel(GetText("RegisteredProgramsDialog/GroupName"), TextLabel::Title), 0, 0, 1,
                      3);
    layout->addWidget(m_tableApplications, 1, 0, 4, 2);
    layout->addWidget(m_buttonAdd, 1, 2);
    layout->addWidget(m_buttonEdit, 2, 2);
    layout->addWidget(m_buttonDelete, 3, 2);
    layout->setRowStretch(4, 1);
    layout->addWidget(new TextLabel(GetText("RegisteredProgramsDialog/Folder"), TextLabel::Quiet), 5, 0);
    layout->addWidget(m_textTargetFolder, 5, 1);
    layout->addWidget(browse, 5, 2);

    connect(m_buttonAdd, &QPushButton::clicked, this, &RegisteredApplicationTab::receiveAdd);
    connect(m_buttonEdit, &QPushButton::clicked, this, &RegisteredApplicationTab::receiveEdit);
    connect(m_buttonDelete, &QPushButton::clicked, this, &RegisteredApplicationTab::receiveDelete);
    new FirstClickOnly(m_buttonDelete);
    connect(browse, &QPushButton::clicked, this, &RegisteredApplicationTab::receiveSelectTargetFolder);
    connect(m_textTargetFolder, &QLineEdit::textEdited, this, [this] { _setModified(); });
    connect(m_textTargetFolder, &QLineEdit::editingFinished, this,
            [this] { m_textTargetFolder->setText(ToQString(GetTargetFolder())); });
    connect(m_tableApplications, &QTreeWidget::itemSelectionChanged, this,
            &RegisteredApplicationTab::_updateControls);
    connect(m_tableApplications, &QTreeWidget::itemDoubleClicked, this,
            &RegisteredApplicationTab::receiveEdit);
    ShowApplications(0); // if there is only one, the arrow keys couldn't select it
}

void RegisteredApplicationTab::ShowApplications(int selectedRow)
{
    m_tableApplications->clear();
    for (const BfExportParameters& application : m_applications) {
        auto* item = new QTreeWidgetItem(
            m_tableApplications, {ToQString(application.GetName()), ToQString(DescribeFormat(application))});
        item->setForeground(Receives, Look::quietText);
        item->setIcon(Name, GetApplicationIcon(application.GetPath()));
    }
    if (QTreeWidgetItem* const selected = m_tableApplications->topLevelItem(selectedRow))
        m_tableApplications->setCurrentItem(selected);
    _updateControls();
}

int RegisteredApplicationTab::GetSelectedRow() const
{
    const QList<QTreeWidgetItem*> selected = m_tableApplications->selectedItems();
    return selected.isEmpty() ? -1 : m_tableApplications->indexOfTopLevelItem(selected.constFirst());
}

void RegisteredApplicationTab::_updateControls()
{
    m_buttonAdd->setEnabled(int(m_applications.size()) < BfConfiguration::mostRegisteredApplications);
    m_buttonEdit->setEnabled(GetSelectedRow() >= 0);
    m_buttonDelete->setEnabled(GetSelectedRow() >= 0);
}

void RegisteredApplicationTab::receiveAdd()
{
    RegisterApplicationSettingsWindow window({}, this);
    if (window.exec() != QDialog::Accepted)
        return;
    m_tableApplications->setFocus(); // else Return would open the window again
    m_applications.push_back(window._exportParameters());
    ShowApplications(int(m_applications.size()) - 1);
    _setModified();
}

void RegisteredApplicationTab::receiveEdit()
{
    const int row = GetSelectedRow();
    if (row < 0)
        return;
    RegisterApplicationSettingsWindow window(m_applications[size_t(row)], this);
    if (window.exec() != QDialog::Accepted)
        return;
    m_tableApplications->setFocus();
    m_applications[size_t(row)] = window._exportParameters();
    ShowApplications(row);
    _setModified();
}

void RegisteredApplicationTab::receiveDelete()
{
    const int row = GetSelectedRow();
    if (row < 0)
        return;
    m_tableApplications->setFocus(); // else the next key would replace the folder
    m_applications.erase(m_applications.begin() + row);
    ShowApplications(std::min(row, int(m_applications.size()) - 1));
    _setModified();
}

void RegisteredApplicationTab::receiveSelectTargetFolder()
{
    const QString folder = RunFolderPanel(this, GetTargetFolder());
    if (folder.isEmpty())
        return;
    m_textTargetFolder->setText(folder);
    m_textTargetFolder->setFocus();
    _setModified();
}

XpString RegisteredApplicationTab::GetTargetFolder() const
{
    return XpToFullPath(ToXpString(m_textTargetFolder->text()),
                        XpGetSpecialFolder(XpSpecialFolderPictures, false));
}

bool RegisteredApplicationTab::Check() const
{
    const XpString folder = GetTargetFolder();
    return folder == BfGetConfiguration()->GetExportDirPath() || BfViewBatch::CheckFolder(folder);
}

void RegisteredApplicationTab::Store() const
{
    BfConfiguration& configuration = *BfGetConfiguration();
    configuration.ClearRegisteredApplications();
    configuration.SetExportDirPath(GetTargetFolder());
    for (const BfExportParameters& application : m_applications)
        configuration.AddRegisteredApplication(application);
}
