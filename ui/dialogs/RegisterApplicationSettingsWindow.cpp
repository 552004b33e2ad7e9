#include "RegisterApplicationSettingsWindow.h"

#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "DesktopEntry.h"
#include "DialogForm.h"
#include "Icons.h"
#include "RadioGroup.h"
#include "Texts.h"

#include <QComboBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int longestName = 60;
constexpr int fieldWidth = 280;
constexpr int menuWidth = 132;

enum FileType // of BfExportParameters
{
    Jpeg = 2,
    Tiff = 3,
};

constexpr const char* qualities[] = {"Strings/Quality/LowName", "Strings/Quality/MiddleName",
                                     "Strings/Quality/HighName", "Strings/Quality/MaxName"};

QIcon GetEntryIcon(const XpString& icon)
{
    const QIcon common = Icons::Get("send-to");
    const QString name = ToQString(icon);
    return name.startsWith(u'/') ? QIcon(name) : QIcon::fromTheme(name, common);
}

// Names of applications come from outside.
QString ToMenuText(const XpString& text)
{
    return ToQString(text).replace(u'&', QLatin1String("&&"));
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
      m_popupType(new QComboBox), m_radioBitCount(new RadioGroup(this)), m_popupColorSpace(new QComboBox),
      m_popupQuality(new QComboBox)
{
    setWindowTitle(GetText("RegisteredProgramsSettings/Title"));
    MakeControls();
    m_textName->setText(ToQString(application.GetName()));
    m_textPath->setText(ToQString(application.GetPath()));
    m_popupType->setCurrentIndex(m_popupType->findData(application.GetType() == Jpeg ? Jpeg : Tiff));
    m_radioBitCount->Show(application.GetBitCount() == 8 ? 8 : 16);
    m_popupColorSpace->setCurrentIndex(m_popupColorSpace->findData(application.GetColorSpace()));
    m_popupQuality->setCurrentIndex(application.GetQuality());
    _updateControls();
}

void RegisterApplicationSettingsWindow::MakeControls()
{
    m_textName->setMaxLength(longestName);
    m_textPath->setMinimumWidth(fieldWidth);
    m_popupType->addItem(GetText("Strings/FileFilter/Jpeg/Type"), Jpeg);
    m_popupType->addItem(GetText("Strings/FileFilter/Tiff/Type"), Tiff);
    auto* eightBits = new QRadioButton(GetText("RegisteredProgramsSettings/8bit"));
    auto* sixteenBits = new QRadioButton(GetText("RegisteredProgramsSettings/16bit"));
    m_radioBitCount->addButton(eightBits, 8);
    m_radioBitCount->addButton(sixteenBits, 16);
    for (const int colorSpace : {1, 2, 3})
        m_popupColorSpace->addItem(ToQString(BfGetColorSpaceName(colorSpace)), colorSpace);
    for (const char* quality : qualities)
        m_popupQuality->addItem(GetText(quality));

    for (QComboBox* menu : {m_popupType, m_popupColorSpace, m_popupQuality})
        menu->setMinimumWidth(menuWidth);

    auto* form = new DialogForm;
    form->AddRow(GetText("RegisteredProgramsSettings/Name"), m_textName);
    form->AddRow(GetText("RegisteredProgramsSettings/Referer"), {m_textPath, m_buttonBrowse});
    form->AddGroup(GetText("RegisteredProgramsSettings/DataType"));
    form->AddRow(GetText("RegisteredProgramsSettings/FileType"), {m_popupType});
    form->AddRow(GetText("RegisteredProgramsSettings/BitDepth"), {eightBits, sixteenBits});
    form->AddRow(GetText("RegisteredProgramsSettings/ColorSpace"), {m_popupColorSpace});
    form->AddRow(GetText("RegisteredProgramsSettings/Quality"), {m_popupQuality});
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("RegisteredProgramsSettings/Cancel")), &QPushButton::clicked, this,
            &QDialog::reject);
    m_buttonOk = buttons->Add(GetText("RegisteredProgramsSettings/OK"));
    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    layout->addLayout(form);
    layout->addLayout(buttons);

    connect(m_buttonOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_buttonBrowse, &QPushButton::clicked, this, &RegisterApplicationSettingsWindow::receiveBrowse);
    connect(m_popupType, &QComboBox::activated, this, &RegisterApplicationSettingsWindow::_updateControls);
    for (const QLineEdit* field : {m_textName, m_textPath})
        connect(field, &QLineEdit::textChanged, this, &RegisterApplicationSettingsWindow::_updateControls);
}

void RegisterApplicationSettingsWindow::_updateControls()
{
    const bool isTiff = m_popupType->currentData() == Tiff;
    for (QAbstractButton* button : m_radioBitCount->buttons())
        button->setEnabled(isTiff);
    m_popupQuality->setEnabled(!isTiff);
    m_buttonOk->setEnabled(!m_textName->text().isEmpty() && !m_textPath->text().isEmpty());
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
        QFileDialog::getOpenFileName(this, GetText("RegisteredProgramsSettings/Title"), m_textPath->text());
    if (!path.isEmpty())
        SetProgram(path, QFileInfo(path).completeBaseName());
}

void RegisterApplicationSettingsWindow::SetProgram(const QString& path, const QString& name)
{
    m_textPath->setText(path);
    if (m_textName->text().isEmpty())
        m_textName->setText(name.first(std::min<qsizetype>(name.size(), longestName)));
}

BfExportParameters RegisterApplicationSettingsWindow::_exportParameters() const
{
    BfExportParameters application = m_application;
    application.SetName(ToXpString(m_textName->text()));
    application.SetPath(ToXpString(m_textPath->text()));
    application.SetType(m_popupType->currentData().toInt());
    application.SetBitCount(m_radioBitCount->checkedId());
    application.SetColorSpace(m_popupColorSpace->currentData().toInt());
    application.SetQuality(m_popupQuality->currentIndex());
    return application;
}
