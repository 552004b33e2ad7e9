#include "BfDocumentReaderJPEG.h"

#include "BfDocument.h"
#include "IVmImage.h"
#include "VmUserParameter.h"
#include "XpFile.h"
#include "XpImageIoJpeg.h"

XpResult BfDocumentReaderJPEG::DoRead(XpImageIoProgressCallback* progress, File& file)
{
    XpFile source(GetDocument()->GetFilePath());
    if (const XpResult result = source.Open(XpOpenRead))
        return result;
    XpImageIoJpeg codec;
    XpSize size;
    // Asked before the engine, which can't tell unknown kinds from damaged files.
    if (const XpResult result = codec.GetDimension(&source, 0, &size))
        return source.HasReadError() ? XpErrFileRead : result;
    if (const XpResult result = OpenEngineImage(progress, file))
        return result;
    ReadTagsAndProfile(codec, source, file);
    XpImageIoJpeg::AddOuterResolution(&source, &file.tags);
    file.foreign = ReadForeignSegments(&source, 0);
    return source.HasReadError() ? XpErrFileRead : XpOK;
}

void BfDocumentReaderJPEG::Fill(const File&)
{
    constexpr int asShot = 1;
    BfDevelopmentParameters& parameters = GetDocument()->GetImage(0)->GetDevelopmentParameters();
    parameters.AddColorMode(asShot, XpColorSpaceUnknown);
    parameters.Set(quor_velmic::VmUserParameter(), 0, 0, 50, 50);
}
