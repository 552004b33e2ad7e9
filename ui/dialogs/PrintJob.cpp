#include "PrintJob.h"

#include "PrintServer.h"
#include "Texts.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <QDir>
#include <QIODevice>
#include <QPdfWriter>

namespace {

constexpr int resolution = 1200;     // of good printers
constexpr double printPatience = 30; // seconds

XpString GetFolder(const PrintTarget& target)
{
    return target.pdfPath.IsEmpty() ? ToXpString(QDir::tempPath() + u'/')
                                    : XpGetDirectory(XpFollowLinks(target.pdfPath));
}

} // namespace

// The file for the toolkit's pages. It keeps the first error, because the toolkit goes on after one.
class PrintJob::PdfFile : public QIODevice
{
public:
    PdfFile(XpTempFile& temporary, const XpString& folder) : m_result(temporary.Create(folder, m_file))
    {
        QIODevice::open(WriteOnly | Unbuffered);
    }

    XpResult GetResult() const { return m_result; }
    XpResult Finish()
    {
        if (m_result == XpOK)
            m_result = m_file.Flush();
        const XpResult closed = m_file.Close();
        return m_result == XpOK ? m_result = closed : m_result;
    }

protected:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 length) override
    {
        if (m_result == XpOK && length > 0)
            m_result = m_file.Write(data, length);
        return m_result == XpOK ? length : -1;
    }

private:
    XpFile m_file;
    XpResult m_result;
};

PrintJob::PrintJob(const PrinterPage& page, const PrintTarget& target, const QString& title)
    : m_page(page), m_target(target), m_title(title)
{
    m_file = std::make_unique<PdfFile>(m_temporary, GetFolder(target));
    m_result = m_file->GetResult();
    m_writer = std::make_unique<QPdfWriter>(m_file.get());
    m_writer->setPageLayout(page.layout);
    m_writer->setResolution(resolution);
    m_writer->setTitle(title);
    m_writer->setCreator(GetText("Strings/ApplicationName"));
}

PrintJob::~PrintJob()
{
    Stop();
}

bool PrintJob::AddPage(const PagePainter& paint)
{
    if (m_result == XpOK && !(m_painter.isActive() ? m_writer->newPage() : m_painter.begin(m_writer.get())))
        m_result = XpErrGeneric;
    if (m_result != XpOK)
        return false;
    const QRect target(QPoint(), m_page.layout.paintRectPoints().size());
    m_painter.save();
    m_painter.setWindow(target);
    paint(m_painter, target);
    m_painter.restore();
    m_result = m_file->GetResult();
    return m_result == XpOK;
}

void PrintJob::Stop()
{
    if (m_painter.isActive())
        m_painter.end();
}

XpResult PrintJob::Finish(const std::function<bool()>& isStopped)
{
    const bool hasPages = m_painter.isActive();
    Stop();
    if (m_result != XpOK)
        return m_result;
    if (!hasPages)
        return m_result = XpErrNoObject;
    m_writer.reset();
    m_result = m_file->Finish();
    if (m_result != XpOK)
        return m_result;
    return m_result = m_target.pdfPath.IsEmpty() ? Send(isStopped) : m_temporary.Replace(m_target.pdfPath);
}

XpResult PrintJob::Send(const std::function<bool()>& isStopped) const
{
    PrintOptions options = m_page.options;
    options.merge(PrintOptions(m_target.options));
    PrintServer server(printPatience, isStopped);
    if (server.Print(m_target.printer, m_temporary.GetPath(), m_title, options))
        return XpOK;
    return isStopped && isStopped() ? XpErrCancelled : XpErrGeneric;
}
