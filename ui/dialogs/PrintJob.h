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

// Pages on their way into a PDF file, which takes the place of the one before when it is complete, or to a
// printer, which gets such a file. Pages are painted and ended in one thread: the toolkit's fonts go with it.
class PrintJob
{
public:
    PrintJob(const PrinterPage& page, const PrintTarget& target, const QString& title);
    ~PrintJob();

    // False when it can't be printed: then the others can't be either.
    bool AddPage(const PagePainter& paint);
    // Why, or XpOK when all is printed. XpErrNoObject when there was no page. A printer that does not take
    // the pages is waited for until `isStopped` says otherwise, but not for ever.
    XpResult Finish(const std::function<bool()>& isStopped = {});
    // Drops what was printed so far.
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
