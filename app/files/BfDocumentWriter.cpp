#include "BfDocumentWriter.h"

#include "BfDocSummary.h"
#include "BfDocumentWriterImplJPEG.h"
#include "BfDocumentWriterImplKTF.h"
#include "BfDocumentWriterImplTIFF.h"

BfDocumentWriter::BfDocumentWriter(int type, bool updateDocument, XpColorSpace colorSpace, int jpegQuality,
                                   int tiffBits, const XpRect* rectangle, double angle, bool trim)
{
    const BfDocumentWriterImpl::Picture picture{
        colorSpace, rectangle ? *rectangle : XpRect(), angle, trim, jpegQuality, tiffBits == 8 ? 8 : 16};
    if (type == BF_FILE_KIND_RAW)
        m_impl = std::make_unique<BfDocumentWriterImplKTF>(this, updateDocument, picture);
    else if (type == BF_FILE_KIND_JPEG)
        m_impl = std::make_unique<BfDocumentWriterImplJPEG>(this, updateDocument, picture);
    else if (type == BF_FILE_KIND_TIFF)
        m_impl = std::make_unique<BfDocumentWriterImplTIFF>(this, updateDocument, picture);
}

BfDocumentWriter::~BfDocumentWriter()
{
    if (!m_impl)
        return;
    m_impl->Finish();
    if (BfNotificationManager* const manager = BfGetNotificationManager())
        manager->RemoveAndDeleteObserver(std::move(m_impl));
}

XpResult BfDocumentWriter::Store(const XpSharedPtr<BfDocument>& document, const XpString& path)
{
    const XpResult result = m_impl && document ? m_impl->Start(document, path) : XpErrFileOpenFailed;
    if (result != XpOK)
        SetFinished(result);
    return result;
}

XpString BfDocumentWriter::GetPath() const
{
    return m_impl ? m_impl->GetPath() : XpString();
}
