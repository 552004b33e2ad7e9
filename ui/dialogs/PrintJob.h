#pragma once

#include "PrintPage.h"
#include "XpTempFile.h"

#include <QFile>

#include <memory>
#include <optional>

class QPagedPaintDevice;
class QPrinter;

// Pages on their way to the printer or into a PDF file, which is there when all of them are. One thread at a
// time.
class PrintJob
{
public:
    // The printer lives longer. Its pages go into the file when it prints into one.
    PrintJob(QPrinter& printer, const QString& title);
    ~PrintJob(); // without Finish nothing is printed

    // False when the page could not be printed; then all others are in vain.
    bool AddPage(const PagePainter& paint);
    bool Finish();

private:
    QPrinter& m_printer;
    std::optional<XpTempFile> m_temporary; // beside the PDF file that it replaces
    QFile m_file;
    std::unique_ptr<QPagedPaintDevice> m_pdf;
    QPainter m_painter;
    bool m_isBroken = false;
};
