#include "PrintJob.h"

#include "Texts.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <QIODevice>
#include <QLibrary>
#include <QPdfWriter>
#include <QPrinter>

namespace {

// The toolkit hands the pages on to the printing system when the painter ends, whatever has happened, and
// does not look at the answer. Both can be mended at the system itself, which keeps its state for each
// thread.
template <class Function>
Function* FindInPrintingSystem(const char* name)
{
    return reinterpret_cast<Function*>(QLibrary::resolve("cups", 2, name));
}

bool HasSystemTakenJob()
{
    constexpr int lastGoodAnswer = 0xFF;
    auto* const getLastAnswer = FindInPrintingSystem<int()>("cupsLastError");
    return !getLastAnswer || getLastAnswer() <= lastGoodAnswer;
}

void DropPages(QPainter& painter)
{
    auto* const setServer = FindInPrintingSystem<void(const char*)>("cupsSetServer");
    if (setServer)
        setServer("/dev/null"); // where nobody takes them
    painter.end();
    if (setServer)
        setServer(nullptr); // the usual one
}

} // namespace

// Where the toolkit writes the pages. It goes on after an error, so the first one is kept here.
class PrintJob::PdfFile : public QIODevice
{
public:
    explicit PdfFile(const XpString& path) : m_file(path), m_result(m_file.Open(XpOpenWrite))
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

PrintJob::PrintJob(QPrinter& printer, const XpString& pdfPath, const QString& title)
    : m_printer(printer), m_pdfPath(pdfPath), m_device(&printer)
{
    printer.setDocName(title);
    if (pdfPath.IsEmpty())
        return;
    m_result = m_temporary.Create(XpGetDirectory(XpFollowLinks(pdfPath)));
    m_file = std::make_unique<PdfFile>(m_temporary.GetPath());
    if (m_result == XpOK)
        m_result = m_file->GetResult();
    m_writer = std::make_unique<QPdfWriter>(m_file.get());
    m_writer->setPageLayout(printer.pageLayout());
    m_writer->setResolution(printer.resolution());
    m_writer->setTitle(title);
    m_writer->setCreator(GetText("Strings/ApplicationName"));
    m_device = m_writer.get();
}

PrintJob::~PrintJob()
{
    Stop();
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
    if (m_file)
        m_result = m_file->GetResult();
    return m_result == XpOK;
}

void PrintJob::Stop()
{
    if (!m_painter.isActive())
        return;
    if (m_writer)
        m_painter.end();
    else
        DropPages(m_painter);
}

XpResult PrintJob::Finish()
{
    if (m_result != XpOK) {
        Stop();
        return m_result;
    }
    if (!m_painter.isActive())
        return m_result = XpErrNoObject;
    if (!m_painter.end() ||
        (!m_writer && (m_printer.printerState() == QPrinter::Error || !HasSystemTakenJob())))
        return m_result = XpErrGeneric;
    if (!m_writer)
        return XpOK;
    m_writer.reset();
    m_result = m_file->Finish();
    return m_result == XpOK ? m_result = m_temporary.Replace(m_pdfPath) : m_result;
}
