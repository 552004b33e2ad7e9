#include "XpTempFile.h"

#include "Descriptor.h"
#include "FileError.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <cerrno>
#include <fcntl.h>
#include <random>

XpResult XpMakeTempFile(const XpString& folder, XpString* path)
{
    const XpString place = folder.IsEmpty() ? XpGetSpecialFolder(XpSpecialFolderTemporary, true) : folder;
    if (place.IsEmpty())
        return XpErrFilePathNotFound;
    const XpString candidate = MakeTempPath(place);
    const Descriptor file(open(candidate, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!file.IsOpen())
        return FileErrorResult(errno, XpErrFilePathNotFound, XpErrFile);
    *path = candidate;
    return XpOK;
}

XpString MakeTempPath(const XpString& folder)
{
    std::random_device random;
    XpString name;
    name.Format(".luvara-%08x%08x.tmp", random(), random());
    return XpJoinPath(folder, name);
}
