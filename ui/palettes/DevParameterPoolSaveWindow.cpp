#include "DevParameterPoolSaveWindow.h"

#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "DialogForm.h"
#include "MessageDialogController.h"
#include "Texts.h"
#include "XpStandardFolders.h"

#include <QFileInfo>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int longestName = 60;
constexpr int fieldWidth = 260;

} // namespace

DevParameterPoolSaveWindow::DevParameterPoolSaveWindow(QWidget* parent)
    : QDialog(parent), m_editName(new QLineEdit)
{
    setWindowTitle(GetText("ParameterPool/SaveTitle"));
    m_editName->setMaxLength(longestName);
    m_editName->setMinimumWidth(fieldWidth);
    auto* form = new DialogForm(this);
    form->AddRow(GetText("ParameterPool/SaveName"), m_editName);
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("Strings/Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    QPushButton* const buttonOk = buttons->Add(GetText("ParameterPool/SaveButton"));
    connect(buttonOk, &QPushButton::clicked, this, &QDialog::accept);
    form->addRow(buttons);

    buttonOk->setEnabled(false);
    connect(m_editName, &QLineEdit::textChanged, buttonOk,
            [buttonOk](const QString& name) { buttonOk->setEnabled(!name.trimmed().isEmpty()); });
}

QString DevParameterPoolSaveWindow::GetName() const
{
    return m_editName->text();
}

XpString DevParameterPoolSaveWindow::GetPath() const
{
    return XpGetSettingsFolder() + "/" + ToXpString(GetName()) + ".xml";
}

void DevParameterPoolSaveWindow::accept()
{
    const QString name = GetName();
    if (name.contains('/') || name.startsWith('.')) {
        MessageDialogController(GetText("ParameterPool/InvalidName"), BF_PROMPT_OK | BF_PROMPT_ICON_WARNING)
            ._doModal();
        return;
    }
    if (QFileInfo::exists(ToQString(GetPath()))) {
        const QString question = ToQString(BfFormatString("Messages/Batch/OverWrite", ToXpString(name)));
        MessageDialogController dialog(question, BF_PROMPT_CANCEL | BF_PROMPT_OK | BF_PROMPT_ICON_WARNING);
        if (dialog._doModal() != BF_PROMPT_OK)
            return;
    }
    QDialog::accept();
}
