#pragma once

#include "PrintPage.h"
#include "XpTempFile.h"

#include <memory>

class QPagedPaintDevice;
class QPdfWriter;
class QPrinter;

// Pages on their way to a printer, or into a PDF file: that takes the place of the one before when it is
// complete. Pages are painted and ended in one thread: the toolkit's fonts go with it.
class PrintJob
{
public:
    // The printer lives longer. An empty path stands for paper.
    PrintJob(QPrinter& printer, const XpString& pdfPath, const QString& title);
    ~PrintJob();

    // False when it can't be printed: then the others can't be either.
    bool AddPage(const PagePainter& paint);
    // Why, or XpOK when all is printed. XpErrNoObject when there was no page.
    XpResult Finish();
    // Drops what was printed so far.
    void Stop();

private:
    class PdfFile;

    QPrinter& m_printer;
    const XpString m_pdfPath;
    XpTempFile m_temporary;
    std::unique_ptr<PdfFile> m_file;
    std::unique_ptr<QPdfWriter> m_writer;
    QPagedPaintDevice* m_device;
    QPainter m_painter;
    XpResult m_result = XpOK;
};
