#pragma once

#include "Printer.h"

#include <QPageRanges>

#include <functional>

class QWidget;

// The toolkit's dialogs for a printer, which change the choice when the user accepts them. By themselves they
// begin with the printer's own paper, and ask the printing system on the main thread: it must have answered
// just before.

void RunPageSetup(const Printer& printer, PageChoice& choice, QWidget* parent);

struct PrinterAnswers
{
    PrintOptions options;
    QPageRanges pages;
};

// The last questions before a print, about another printer too: `load` puts the one with this name into
// `printer`, and answers whether that was possible. An index has several pages.
std::optional<PrinterAnswers> RunPrinterDialog(const Printer& printer, PageChoice& choice,
                                               const std::function<bool(const QString&)>& load, int pageCount,
                                               QWidget* parent);
