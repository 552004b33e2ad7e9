#include "Application.h"

#include "BfDocumentReaderJPEG.h"
#include "BfDocumentReaderKTF.h"
#include "BfDocumentReaderTIFF.h"
#include "VmEngine.h"

#include <stdexcept>

namespace {

XpSharedPtr<BfDocumentReader> MakeReader(int fileKind)
{
    if (fileKind == BF_FILE_KIND_RAW)
        return std::make_shared<BfDocumentReaderKTF>();
    if (fileKind == BF_FILE_KIND_JPEG)
        return std::make_shared<BfDocumentReaderJPEG>();
    return std::make_shared<BfDocumentReaderTIFF>();
}

} // namespace

Application::Application()
{
    if (quor_velmic::InitializeEngine(2) != 0 ||
        strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml") != XpOK)
        throw std::runtime_error("the application does not start");
    notifications.AddObserver(&log);
}

Application::~Application()
{
    notifications.Stop();
    quor_velmic::TerminateEngine();
}

XpSharedPtr<BfDocument> Application::Open(const XpString& path) const
{
    return Open(std::make_shared<BfDocSummary>(path));
}

XpSharedPtr<BfDocument> Application::Open(const XpSharedPtr<BfDocSummary>& summary) const
{
    const XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    const bool isRead = MakeReader(summary->m_fileKind)->Read(document) == XpOK;
    return isRead && document->IsOpen() ? document : nullptr;
}

XpSharedPtr<BfDocumentWriter> MakeWriter(int type)
{
    return std::make_shared<BfDocumentWriter>(type, false, XpColorSpaceSrgb, 90, 8, nullptr, 0, false);
}

XpResult Save(const XpSharedPtr<BfDocument>& document, const XpSharedPtr<BfDocumentWriter>& writer,
              const XpString& path)
{
    const XpResult result = writer->Store(document, path);
    return result == XpOK ? writer->Wait() : result;
}
