#include "PrintJob.h"

#include "Texts.h"
#include "XpPathText.h"

#include <QPdfWriter>
#include <QPrinter>

PrintJob::PrintJob(QPrinter& printer, const XpString& pdfPath, const QString& title)
    : m_printer(printer), m_pdfPath(pdfPath), m_device(&printer)
{
    printer.setDocName(title);
    if (pdfPath.IsEmpty())
        return;
    XpString path;
    m_result = XpMakeTempFile(XpGetDirectory(pdfPath), &path);
    m_temporary = std::make_unique<XpTempFile>(path);
    m_file.setFileName(ToQString(path));
    if (m_result == XpOK && !m_file.open(QFile::WriteOnly))
        m_result = XpErrFileOpenFailed;
    m_writer = std::make_unique<QPdfWriter>(&m_file);
    m_writer->setPageLayout(printer.pageLayout());
    m_writer->setResolution(printer.resolution());
    m_writer->setTitle(title);
    m_writer->setCreator(GetText("Strings/ApplicationName"));
    m_device = m_writer.get();
}

PrintJob::~PrintJob()
{
    if (m_painter.isActive() && !m_writer)
        m_printer.abort();
}

bool PrintJob::AddPage(const PagePainter& paint)
{
    if (m_result == XpOK && !(m_painter.isActive() ? m_device->newPage() : m_painter.begin(m_device)))
        m_result = XpErrGeneric;
    if (m_result != XpOK)
        return false;
    const QRect target(QPoint(), m_device->pageLayout().paintRectPoints().size());
    m_painter.save();
    m_painter.setWindow(target);
    paint(m_painter, target);
    m_painter.restore();
    if (m_file.error() != QFile::NoError)
        m_result = XpErrFileWrite;
    return m_result == XpOK;
}

XpResult PrintJob::Finish()
{
    if (m_result != XpOK)
        return m_result;
    if (!m_painter.isActive())
        return m_result = XpErrNoObject;
    if (!m_painter.end() || (!m_writer && m_printer.printerState() == QPrinter::Error))
        return m_result = XpErrGeneric;
    if (!m_writer)
        return XpOK;
    m_writer.reset();
    const bool isWritten = m_file.flush() && m_file.error() == QFile::NoError;
    m_file.close();
    return m_result = isWritten ? m_temporary->Replace(m_pdfPath) : XpErrFileWrite;
}
