#include "FileResult.h"

namespace PNXWriter {

quor_velmic::WriterResult FileResult(XpResult result)
{
    switch (result) {
    case XpOK:
        return quor_velmic::WriterDone;
    case XpErrFileNotOpen:
    case XpErrFileInvalidArg:
        return quor_velmic::WriterBadArgument;
    case XpErrNoMemory:
        return quor_velmic::WriterNoMemory;
    case XpErrFileAlreadyOpen:
        return quor_velmic::WriterAlreadyOpen;
    case XpErrFileExists:
    case XpErrFileWrite:
        return quor_velmic::WriterNotWritten;
    case XpErrFileDiskFull:
        return quor_velmic::WriterDiskFull;
    case XpErrFileEndOfFile:
        return quor_velmic::WriterEndOfFile;
    default:
        return quor_velmic::WriterFailed;
    }
}

} // namespace PNXWriter
