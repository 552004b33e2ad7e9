#include "PendingInput.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>

namespace {

PendingInput* Find()
{
    QWidget* const focus = QApplication::focusWidget();
    const auto* const menuButton = qobject_cast<QComboBox*>(focus);
    auto* const input = dynamic_cast<PendingInput*>(menuButton ? menuButton->lineEdit() : focus);
    return input && input->IsPending() ? input : nullptr;
}

} // namespace

bool HasPendingInput()
{
    return Find();
}

void TakePendingInput()
{
    if (PendingInput* const input = Find())
        input->Take();
}
