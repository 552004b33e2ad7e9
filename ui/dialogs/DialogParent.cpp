#include "DialogParent.h"

#include "IBmWindowController.h"
#include "ProgressWindow.h"

#include <QApplication>
#include <QWidget>

QWidget* FindDialogParent()
{
    QWidget* window = QApplication::activeModalWidget();
    if (!window)
        window = QApplication::activeWindow();
    while (window && (window->windowType() == Qt::Popup || qobject_cast<ProgressWindow*>(window)))
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    // Right after a dialog has closed, the desktop hasn't made another window active yet.
    return window ? window : dynamic_cast<QWidget*>(BmGetWindowController());
}
