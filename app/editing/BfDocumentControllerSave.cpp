#include "BfDocumentController.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfExportParameters.h"
#include "BfNotificationManager.h"
#include "BfPictureFile.h"
#include "BfStringsManager.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

namespace {

// The whole character, also when it takes several bytes.
XpString WithoutFirstCharacter(const XpString& text)
{
    xpint32 length = 1;
    while ((text[length] & 0xC0) == 0x80)
        ++length;
    return text.Right(text.GetLength() - length);
}

// A path in the folder that no file has; empty when no name is short enough. A long title gives up its
// beginning, because its end is what tells pictures apart.
XpString FindFreePath(const XpString& folder, XpString title, const XpString& extension, int type,
                      XpString& lastTried)
{
    for (int number = 0;; ++number) {
        XpString name = title + extension;
        if (number > 0)
            name.Format("%s(%d)%s", title.c_str(), number, extension.c_str());
        lastTried = BfDocumentManager::MakeOutputPath(XpJoinPath(folder, name), type);
        if (XpGetFileName(lastTried).GetLength() > XpLongestFileName) {
            title = WithoutFirstCharacter(title);
            if (title.IsEmpty())
                return "";
            number = -1;
        } else if (!XpIsFile(lastTried)) {
            return lastTried;
        }
    }
}

} // namespace

XpResult BfDocumentController::StoreDocument(const XpSharedPtr<BfDocument>& document,
                                             const XpSharedPtr<BfDocumentWriter>& writer,
                                             const XpString& path)
{
    if (!document || !document->IsOpen())
        return XpErrGeneric;
    // Both would change the versions of the engine's image.
    if (const XpSharedPtr<BfDocumentWriter> running = document->GetWriter())
        (void)running->Wait();
    document->StopRendering();
    document->SetWriter(writer);
    const XpResult result = writer->Store(document, path);
    if (result != XpOK)
        BfPostNotification(BfMakePrompt<BfNotificationError>(document, BF_COMMAND_SAVE,
                                                             BfGetErrorString(result, document->GetName())));
    return result;
}

XpResult BfDocumentController::SaveRaw(bool updateDocument, const XpSharedPtr<BfDocument>& document,
                                       const XpString& path, XpColorSpace colorSpace)
{
    const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_RAW, updateDocument, colorSpace, 0, 0,
                                                           nullptr, 0, false);
    return StoreDocument(document, writer, path);
}

XpResult BfDocumentController::ExportJpeg(bool updateDocument, const XpSharedPtr<BfDocument>& document,
                                          const XpString& path, XpColorSpace colorSpace, int qualityIndex,
                                          const XpRect* rect, double angle, bool trim)
{
    const auto writer = std::make_shared<BfDocumentWriter>(
        BF_FILE_KIND_JPEG, updateDocument, colorSpace, BfGetJpegQuality(qualityIndex), 0, rect, angle, trim);
    return StoreDocument(document, writer, path);
}

XpResult BfDocumentController::ExportTiff(bool updateDocument, const XpSharedPtr<BfDocument>& document,
                                          const XpString& path, XpColorSpace colorSpace, int bitsPerSample,
                                          const XpRect* rect, double angle, bool trim)
{
    const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_TIFF, updateDocument, colorSpace, 0,
                                                           bitsPerSample, rect, angle, trim);
    return StoreDocument(document, writer, path);
}

XpResult BfDocumentController::SaveWithParameters(const XpSharedPtr<BfDocument>& document,
                                                  const XpString& path, const BfExportParameters& parameters)
{
    const XpColorSpace colorSpace = parameters.GetColorSpace();
    switch (parameters.GetType()) {
    case BF_FILE_KIND_RAW:
        return SaveRaw(false, document, path, colorSpace);
    case BF_FILE_KIND_JPEG:
        return ExportJpeg(false, document, path, colorSpace, parameters.GetQuality(), nullptr, 0, false);
    case BF_FILE_KIND_TIFF:
        return ExportTiff(false, document, path, colorSpace, parameters.GetBitCount(), nullptr, 0, false);
    default:
        return XpErrGeneric;
    }
}

XpResult BfDocumentController::ExportWithParameters(const XpSharedPtr<BfDocument>& document,
                                                    const BfExportParameters& parameters,
                                                    XpString& outputPath)
{
    if (!document || !document->IsOpen())
        return XpErrGeneric;
    const XpString& source = document->GetSourcePath();
    const XpString path = FindFreePath(BfGetConfiguration()->GetExportDirPath(), XpGetFileTitle(source),
                                       XpGetExtension(source), parameters.GetType(), outputPath);
    return path.IsEmpty() ? XpErrGeneric : SaveWithParameters(document, path, parameters);
}
