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
    switch (result) {
    case WriterDone:
        return XpOK;
    case WriterNoMemory:
        return XpErrNoMemory;
    case WriterNotWritten:
        return XpErrFileWrite;
    case WriterDiskFull:
        return XpErrFileDiskFull;
    case WriterOtherPicture:
        return XpErrImageReplaced;
    }
    // The samples come from there, and its card may have been pulled out.
    if (!XpIsFile(source))
        return XpErrFileNotFound;
    if (result == WriterUnreadable)
        return XpErrFileRead;
    return result == WriterNotDeveloped ? XpErrNoMemory : XpErrFile;
}
