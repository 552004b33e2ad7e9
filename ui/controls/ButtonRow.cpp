#include "ButtonRow.h"

#include "Look.h"

#include <QDialog>
#include <QPushButton>

ButtonRow::ButtonRow(QDialog* dialog) : m_dialog(dialog)
{
    setSpacing(Look::dialogSpacing);
    addStretch();
}

QPushButton* ButtonRow::Add(const QString& text)
{
    auto* button = new QPushButton(text, m_dialog);
    button->setMinimumWidth(Look::dialogButtonWidth);
    button->setDefault(true); // the one before no longer is
    addWidget(button);
    return button;
}

void ButtonRow::AddLeft(QWidget* widget)
{
    insertWidget(m_leftCount++, widget);
}
