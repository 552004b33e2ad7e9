#pragma once

#include "PrintPage.h"
#include "Printer.h"
#include "XpTempFile.h"

#include <functional>
#include <memory>

class QPdfWriter;

// Where the pages go: into a PDF file, or to a printer.
struct PrintTarget
{
    XpString pdfPath; // empty for paper
    QString printer;
    PrintOptions options;
};

// Collects pages in a temporary PDF file. When that is complete, it replaces the target or goes to the
// printer. AddPage, Finish and Stop must be called on the same thread: its end destroys the toolkit's fonts.
class PrintJob
{
public:
    PrintJob(const PrinterPage& page, const PrintTarget& target, const QString& title);
    ~PrintJob();

    // Returns false when the page can't be printed: then no other page can be, either.
    bool AddPage(const PagePainter& paint);
    // Completes the PDF file, which then replaces the target or goes to the printer. Gives up when the
    // printer takes nothing for long, or when `isStopped` returns true. Returns XpErrNoObject without pages.
    XpResult Finish(const std::function<bool()>& isStopped = {});
    // Gives up the print: no page may be added afterwards, and Finish delivers none.
    void Stop();

private:
    class PdfFile;

    XpResult Send(const std::function<bool()>& isStopped) const;

    const PrinterPage m_page;
    const PrintTarget m_target;
    const QString m_title;
    XpTempFile m_temporary;
    std::unique_ptr<PdfFile> m_file;
    std::unique_ptr<QPdfWriter> m_writer;
    QPainter m_painter;
    XpResult m_result = XpOK;
};
