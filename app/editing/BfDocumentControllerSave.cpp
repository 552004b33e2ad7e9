#include "BfDocumentController.h"

#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfExportParameters.h"
#include "BfNotificationManager.h"
#include "BfPictureFile.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

XpResult BfDocumentController::StoreDocument(const XpSharedPtr<BfDocument>& document,
                                             const XpSharedPtr<BfDocumentWriter>& writer,
                                             const XpString& path)
{
    if (!document || !document->IsOpen())
        return XpErrGeneric;
    // Two saves at once would both change the versions of the engine's image.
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
    const XpString wanted =
        XpJoinPath(BfGetConfiguration()->GetExportDirPath(), XpGetFileName(document->GetSourcePath()));
    BfRunSlowWork(BfGetString("Messages/DocumentWrite/Name"), [&] {
        outputPath = XpFindFreePath(BfDocumentManager::MakeOutputPath(wanted, parameters.GetType()));
    });
    return XpGetFileName(outputPath).GetLength() > XpLongestFileName
               ? XpErrGeneric
               : SaveWithParameters(document, outputPath, parameters);
}
