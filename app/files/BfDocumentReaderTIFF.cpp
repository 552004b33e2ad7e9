#include "BfDocumentReaderTIFF.h"

#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "XpFile.h"
#include "XpImageIoTiff.h"
#include "XpStandardFolders.h"

namespace {

int Ask(const char* message, const XpString& path, int buttons)
{
    return BfAskUser(BfMakePrompt<BfNotificationWarning>(
        nullptr, BF_COMMAND_OPEN, BfFormatString(message, XpGetHFSFileName(path)), buttons));
}

bool AskTryCorrect(const XpString& path)
{
    return Ask("Warnings/DocumentRead/TryCorrect", path,
               BF_PROMPT_YES | BF_PROMPT_NO | BF_PROMPT_RETURN_CANCELS) == BF_PROMPT_YES;
}

void TellCorrected(const XpString& path)
{
    (void)Ask("Warnings/DocumentRead/NotifyCorrected", path, BF_PROMPT_OK);
}

} // namespace

XpResult BfDocumentReaderTIFF::DoRead(XpImageIoProgressCallback* progress, File& file)
{
    XpFile source(GetDocument()->GetFilePath());
    if (const XpResult result = source.Open(XpOpenRead))
        return result;
    XpImageIoTiff codec;
    // First, so that the engine finds the mended file.
    if (const XpResult result = codec.CheckLayout(&source, 0, AskTryCorrect, TellCorrected))
        return source.HasReadError() ? XpErrFileRead : result;
    if (const XpResult result = OpenEngineImage(progress, file))
        return result;
    ReadTagsAndProfile(codec, source, file);
    return source.HasReadError() ? XpErrFileRead : XpOK;
}

void BfDocumentReaderTIFF::Fill(const File&)
{
    constexpr int standard = 2;
    GetDocument()->GetImage(0)->GetDevelopmentParameters().AddColorMode(standard, XpColorSpaceUnknown);
}
