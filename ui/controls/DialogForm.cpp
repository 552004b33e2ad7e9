#include "DialogForm.h"

#include "Look.h"
#include "TextLabel.h"

#include <QAbstractButton>
#include <QHBoxLayout>

namespace {

constexpr int lineHeight = 9; // with the free space around it

} // namespace

DialogForm::DialogForm(QWidget* parent) : QFormLayout(parent)
{
    setFieldGrowthPolicy(ExpandingFieldsGrow);
    setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setSpacing(Look::dialogSpacing);
}

void DialogForm::AddGroup(const QString& title)
{
    if (rowCount())
        AddLine();
    addRow(new TextLabel(title, TextLabel::Title));
}

void DialogForm::AddRow(const QString& name, QWidget* control)
{
    auto* label = name.isEmpty() ? nullptr : new TextLabel(name, TextLabel::Quiet);
    if (label) {
        label->setBuddy(control);
        label->setMinimumWidth(m_nameWidth);
        label->setAlignment(labelAlignment());
    }
    addRow(label, control);
}

QWidget* DialogForm::AddRow(const QString& name, std::initializer_list<QWidget*> controls)
{
    auto* row = new QWidget;
    row->setMinimumHeight(Look::controlHeight); // also with nothing but texts
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(Look::dialogSpacing);
    bool isFilled = false;
    for (QWidget* control : controls) {
        isFilled |= !control || control->sizePolicy().expandingDirections() & Qt::Horizontal;
        if (control && control->focusPolicy() != Qt::NoFocus && !qobject_cast<QAbstractButton*>(control))
            control->setAccessibleName(name); // the label names the row
        if (control)
            layout->addWidget(control);
        else
            layout->addStretch();
    }
    if (!isFilled)
        layout->addStretch();
    AddRow(name, row);
    return row;
}

void DialogForm::AddWide(QWidget* control)
{
    addRow(control);
}

void DialogForm::AddLine()
{
    auto* line = new QFrame;
    line->setFrameShape(QFrame::HLine);
    line->setFixedHeight(lineHeight);
    addRow(line);
}
