#include "FileError.h"

#include <cerrno>

XpResult FileErrorResult(int errorNumber, XpResult missing, XpResult otherwise)
{
    switch (errorNumber) {
    case ENOENT:
        return missing;
    case EBADF:
    case EACCES:
    case EROFS:
        return XpErrFileAccessDenied;
    case EEXIST:
        return XpErrFileExists;
    case ENOTDIR:
    case EISDIR:
    case ELOOP:
    case ENAMETOOLONG:
        return XpErrFileNotOpen;
    case EINVAL:
        return XpErrFileInvalidArg;
    case EMFILE:
        return XpErrFileTooManyOpen;
    case ENOSPC:
    case EDQUOT:
        return XpErrFileDiskFull;
    default:
        return otherwise;
    }
}
