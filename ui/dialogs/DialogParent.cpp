#include "DialogParent.h"

#include "IBmWindowController.h"

#include <QApplication>
#include <QWidget>

QWidget* FindDialogParent()
{
    QWidget* window = QApplication::activeModalWidget();
    if (!window)
        window = QApplication::activeWindow();
    const auto isSeen = [&] {
        return window->windowType() != Qt::Popup && !window->testAttribute(Qt::WA_DontShowOnScreen);
    };
    while (window && !isSeen())
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    // Right after a dialog has closed, the desktop hasn't made another window active yet.
    return window ? window : dynamic_cast<QWidget*>(BmGetWindowController());
}
