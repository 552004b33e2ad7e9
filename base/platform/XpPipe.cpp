#include "XpPipe.h"

#include "Descriptor.h"

#include <climits>
#include <fcntl.h>
#include <sys/stat.h>

XpResult XpSendToPipe(const XpString& path, const XpString& text)
{
    if (text.GetLength() > PIPE_BUF)
        return XpErrFileInvalidArg;
    // Opening fails when nobody reads.
    const Descriptor pipe(open(path, O_WRONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC));
    struct stat status;
    if (!pipe.IsOpen() || fstat(pipe, &status) != 0 || !S_ISFIFO(status.st_mode) ||
        status.st_uid != geteuid())
        return XpErrFileOpenFailed;
    return write(pipe, text.c_str(), size_t(text.GetLength())) == text.GetLength() ? XpOK : XpErrFileWrite;
}
