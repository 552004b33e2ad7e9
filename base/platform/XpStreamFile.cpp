#include "XpStreamFile.h"

#include "FileContent.h"
#include "FileError.h"

#include <cerrno>
#include <unistd.h>

std::FILE* XpOpenStream(const XpString& path, XpResult* result)
{
    std::FILE* stream = fopen(path, "rbe");
    if (stream && IsSentInOrder(fileno(stream))) {
        (void)fclose(stream);
        const int copy = OpenCopy(path);
        stream = copy >= 0 ? fdopen(copy, "rb") : nullptr;
    }
    if (result)
        *result = stream ? XpOK : FileErrorResult(errno, XpErrFileNotFound, XpErrFileOpenFailed);
    return stream;
}

bool XpIsFileStream(std::FILE* stream)
{
    return fileno(stream) >= 0;
}

XpResult XpReadStreamFile(std::FILE* stream, int64_t offset, void* bytes, size_t count)
{
    auto* next = static_cast<char*>(bytes);
    while (count > 0) {
        const ssize_t part = pread(fileno(stream), next, count, offset);
        if (part < 0 && errno == EINTR)
            continue;
        if (part <= 0)
            return part == 0 ? XpErrFileEndOfFile : XpErrFileRead;
        next += part;
        offset += part;
        count -= size_t(part);
    }
    return XpOK;
}
