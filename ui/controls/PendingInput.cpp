#include "PendingInput.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>

namespace {

PendingInput* FindIn(QWidget* control)
{
    auto* const input = dynamic_cast<PendingInput*>(control);
    return input && input->IsPending() ? input : nullptr;
}

} // namespace

bool HasPendingChange()
{
    return FindIn(QApplication::focusWidget());
}

void TakePendingInput()
{
    QWidget* const focus = QApplication::focusWidget();
    const auto* const menuButton = qobject_cast<QComboBox*>(focus);
    if (PendingInput* const input = FindIn(menuButton ? menuButton->lineEdit() : focus))
        input->Take();
}
