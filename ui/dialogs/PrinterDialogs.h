#pragma once

#include "Printer.h"

#include <QPageRanges>

#include <functional>

class QWidget;

// These show the toolkit's dialogs for a printer. They begin with `choice`, and change it when the user
// accepts another page. The toolkit asks the printing system on the main thread, so that must have answered
// just before.

void RunPageSetup(const Printer& printer, PageChoice& choice, QWidget* parent);

struct PrinterAnswers
{
    PrintOptions options;
    QPageRanges pages;
};

// Shows the last dialog before a print, and returns nothing when the user cancels it or the printer has gone.
// The user can change to another printer: `load` reads the one with this name into `printer`, and returns
// whether that was possible. Only an index has more than one page.
std::optional<PrinterAnswers> RunPrinterDialog(const Printer& printer, PageChoice& choice,
                                               const std::function<bool(const QString&)>& load, int pageCount,
                                               QWidget* parent);
