#include "BfDocumentWriterImplKTF.h"

#include "BfDocument.h"
#include "BfRawFile.h"
#include "IVmImage.h"
#include "XpFileQueries.h"
#include "XpReadLock.h"

namespace {

// Gives the engine's image the versions of the document. Its first version, the picture as it was shot,
// always stays as it is.
XpResult StoreVersions(const BfVersionStack& versions, quor_velmic::IVmImage& image)
{
    while (image.GetVersionCount() > 1)
        image.RemoveVersion(1);
    int current = 0;
    for (unsigned i = 0; const XpSharedPtr<BfVersionData> version = versions.GetAt(i); ++i) {
        if (version->GetId() == BfVersionStack::AsShotVersionId())
            continue;
        quor_velmic::VmUserParameter settings = *version->GetParameters()->GetUserParameter();
        // A version without a date keeps what the file said.
        if (const XpDateTime date = version->GetModified(); date.GetYear() > 0)
            settings.date = date.Format();
        if (image.AddVersion(settings))
            return XpErrNoMemory;
        if (version->GetId() == versions.GetCurrentId())
            current = image.GetVersionCount() - 1;
    }
    image.SetCurrentVersion(current);
    return XpOK;
}

} // namespace

XpResult BfDocumentWriterImplKTF::Write()
{
    BfDocument& document = *GetDocument();
    const XpSharedPtr<quor_velmic::IVmImage> image = document.GetEngineImage();
    if (!image)
        return XpErrFile;
    PostProgress(0);
    XpResult result = XpOK;
    {
        const XpReadLock lock(GetDocument()->GetStateLock());
        result = StoreVersions(*document.GetVersionStack(), *image);
        image->SetRotation(document.GetImageInformation()->GetOrientation());
    }
    // Without the lock: nobody else changes the versions of the engine's image, and the user goes on working.
    const XpString source = document.GetFilePath();
    if (result == XpOK)
        result = BfWriteRawFile(GetPath(), source, *image, this);
    PostProgress(100);
    return result;
}

bool BfDocumentWriterImplKTF::OnProgressSaving(double fraction)
{
    const bool goesOn = !IsCancelled() && XpIsFile(GetDocument()->GetSourcePath());
    PostProgress(goesOn && fraction <= 0.99 ? int(fraction * 100) : 100);
    return goesOn;
}
