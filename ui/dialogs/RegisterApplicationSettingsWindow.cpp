#include "RegisterApplicationSettingsWindow.h"

#include "BfDocSummary.h"
#include "ButtonRow.h"
#include "DesktopEntry.h"
#include "DialogForm.h"
#include "FilePanel.h"
#include "Icons.h"
#include "Texts.h"
#include "XpFileQueries.h"
#include "XpStandardFolders.h"

#include <QComboBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int longestName = 60;
constexpr int fieldWidth = 280;

QIcon GetEntryIcon(const XpString& icon)
{
    const QIcon common = Icons::Get("send-to");
    const QString name = ToQString(icon);
    return name.startsWith(u'/') ? QIcon(name) : QIcon::fromTheme(name, common);
}

// In a menu, a single "&" would underline the next letter.
QString ToMenuText(const XpString& text)
{
    return ToQString(text).replace(u'&', QLatin1String("&&"));
}

// Returns the path of the program. As in a terminal, an installed one can be typed by its name alone.
XpString FindTypedProgram(const XpString& text)
{
    const XpString program = text.Find('/') < 0 ? XpFindProgram(text) : XpString();
    return program.IsEmpty() ? XpToFullPath(text, XpGetSpecialFolder(XpSpecialFolderHome, false)) : program;
}

} // namespace

QIcon GetApplicationIcon(const XpString& program)
{
    const std::optional<DesktopEntry> entry = DesktopEntry::Read(program);
    return GetEntryIcon(entry ? entry->icon : XpString());
}

RegisterApplicationSettingsWindow::RegisterApplicationSettingsWindow(const BfExportParameters& application,
                                                                     QWidget* parent)
    : QDialog(parent), m_application(application), m_textName(new QLineEdit), m_textPath(new QLineEdit),
      m_buttonBrowse(new QPushButton(GetText("RegisteredProgramsSettings/Browse"))),
      m_popupType(new QComboBox), m_format(this)
{
    setWindowTitle(GetText("RegisteredProgramsSettings/Title"));
    MakeControls();
    m_textName->setText(ToQString(application.GetName()));
    m_textPath->setText(ToQString(application.GetPath()));
    const int type = application.GetType() == BF_FILE_KIND_JPEG ? BF_FILE_KIND_JPEG : BF_FILE_KIND_TIFF;
    m_popupType->setCurrentIndex(m_popupType->findData(type));
    m_format.Show(application);
    _updateControls();
}

void RegisterApplicationSettingsWindow::MakeControls()
{
    m_textName->setMaxLength(longestName);
    m_textPath->setMinimumWidth(fieldWidth);
    m_popupType->addItem(GetText("Strings/FileFilter/Jpeg/Type"), BF_FILE_KIND_JPEG);
    m_popupType->addItem(GetText("Strings/FileFilter/Tiff/Type"), BF_FILE_KIND_TIFF);
    m_popupType->setMinimumWidth(m_format.m_colorSpace->minimumWidth());

    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    auto* form = new DialogForm;
    layout->addLayout(form);
    form->AddRow(GetText("RegisteredProgramsSettings/Name"), m_textName);
    form->AddRow(GetText("RegisteredProgramsSettings/Referer"), {m_textPath, m_buttonBrowse});
    form->AddGroup(GetText("RegisteredProgramsSettings/DataType"));
    form->AddRow(GetText("RegisteredProgramsSettings/FileType"), {m_popupType});
    form->AddRow(GetText("RegisteredProgramsSettings/BitDepth"),
                 {m_format.m_eightBits, m_format.m_sixteenBits});
    form->AddRow(GetText("RegisteredProgramsSettings/ColorSpace"), {m_format.m_colorSpace});
    form->AddRow(GetText("RegisteredProgramsSettings/Quality"), {m_format.m_quality});
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("RegisteredProgramsSettings/Cancel")), &QPushButton::clicked, this,
            &QDialog::reject);
    m_buttonOk = buttons->Add(GetText("RegisteredProgramsSettings/OK"));
    layout->addLayout(buttons);

    connect(m_buttonOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_buttonBrowse, &QPushButton::clicked, this, &RegisterApplicationSettingsWindow::receiveBrowse);
    connect(m_popupType, &QComboBox::activated, this, &RegisterApplicationSettingsWindow::_updateControls);
    for (const QLineEdit* field : {m_textName, m_textPath})
        connect(field, &QLineEdit::textChanged, this, &RegisterApplicationSettingsWindow::_updateControls);
}

void RegisterApplicationSettingsWindow::_updateControls()
{
    m_format.EnableFor(m_popupType->currentData().toInt());
    m_buttonOk->setEnabled(!m_textName->text().trimmed().isEmpty() &&
                           !m_textPath->text().trimmed().isEmpty());
}

// Offers what is installed, and any other program.
void RegisterApplicationSettingsWindow::receiveBrowse()
{
    QMenu menu;
    for (const DesktopEntry& entry : DesktopEntry::FindPictureApplications())
        connect(menu.addAction(GetEntryIcon(entry.icon), ToMenuText(entry.name)), &QAction::triggered, this,
                [this, entry] { SetProgram(ToQString(entry.path), ToQString(entry.name)); });
    menu.addSeparator();
    connect(menu.addAction(GetText("RegisteredProgramsSettings/OtherProgram")), &QAction::triggered, this,
            &RegisterApplicationSettingsWindow::BrowseFiles);
    menu.exec(m_buttonBrowse->mapToGlobal(QPoint(0, m_buttonBrowse->height())));
}

void RegisterApplicationSettingsWindow::BrowseFiles()
{
    const QString path =
        FilePanel(this, GetText("RegisteredProgramsSettings/Title"), m_textPath->text()).Run().value(0);
    if (!path.isEmpty())
        SetProgram(path, QFileInfo(path).completeBaseName());
}

void RegisterApplicationSettingsWindow::SetProgram(const QString& path, const QString& name)
{
    m_textPath->setText(path);
    m_textPath->setFocus(); // where Return means "OK"
    if (m_textName->text().isEmpty())
        m_textName->setText(name.first(std::min<qsizetype>(name.size(), longestName)));
}

BfExportParameters RegisterApplicationSettingsWindow::_exportParameters() const
{
    BfExportParameters application = m_application;
    application.SetName(ToXpString(m_textName->text()));
    application.SetPath(FindTypedProgram(ToXpString(m_textPath->text())));
    application.SetType(m_popupType->currentData().toInt());
    m_format.Store(&application);
    return application;
}
