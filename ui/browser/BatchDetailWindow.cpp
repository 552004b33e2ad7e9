#include "BatchDetailWindow.h"

#include "ButtonRow.h"
#include "DialogForm.h"
#include "Look.h"
#include "Texts.h"

#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int menuWidth = 158;

} // namespace

BatchDetailWindow::BatchDetailWindow(const BfExportParameters& parameters, QWidget* parent)
    : QDialog(parent), m_parameters(parameters), m_controls(this)
{
    setWindowTitle(GetText("BatchDetail/Title"));
    m_controls.Show(parameters);
    m_controls.EnableFor(parameters.GetType());

    for (QComboBox* menu : {m_controls.m_colorSpace, m_controls.m_quality})
        menu->setMinimumWidth(menuWidth);

    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setSpacing(Look::dialogMargin);
    auto* form = new DialogForm;
    layout->addLayout(form);
    form->AddRow(GetText("BatchDetail/TitleRadioGroupBitDepth"),
                 {m_controls.m_eightBits, m_controls.m_sixteenBits});
    form->AddRow(GetText("BatchDetail/TitleComboColorSpace"), {m_controls.m_colorSpace});
    form->AddRow(GetText("BatchDetail/TitleComboCompression"), {m_controls.m_quality});
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("Strings/Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    connect(buttons->Add(GetText("Strings/Ok")), &QPushButton::clicked, this, &QDialog::accept);
    layout->addLayout(buttons);
}

BfExportParameters BatchDetailWindow::GetParameters() const
{
    BfExportParameters parameters = m_parameters;
    m_controls.Store(&parameters);
    return parameters;
}
