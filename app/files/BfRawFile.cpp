#include "BfRawFile.h"

#include "BfVersion.h"
#include "OpenImage.h"
#include "WriterResult.h"
#include "XpFileQueries.h"

using namespace quor_velmic;

XpResult BfWriteRawFile(const XpString& target, const XpString& source, IVmImage& image,
                        IVmSaveCallback* callback)
{
    const int result = SaveAsPnx(target.c_str(), source.c_str(), bfRawFileSoftware, &image, callback);
    if (result == WriterDone)
        return XpOK;
    // The samples come from there, and its card may have been pulled out.
    if (!XpIsFile(source))
        return XpErrFileNotFound;
    switch (result) {
    case WriterNoMemory:
    case WriterNotDeveloped:
        return XpErrNoMemory;
    case WriterNotWritten:
        return XpErrFileWrite;
    case WriterDiskFull:
        return XpErrFileDiskFull;
    case WriterOtherPicture:
        return XpErrImageReplaced;
    case WriterUnreadable:
        return XpErrFileRead;
    default:
        return XpErrFile;
    }
}
