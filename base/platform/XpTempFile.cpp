#include "XpTempFile.h"

#include "Descriptor.h"
#include "FileError.h"
#include "NamelessFile.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileTransfer.h"
#include "XpFormatText.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <cerrno>
#include <fcntl.h>
#include <random>
#include <sys/mman.h>

namespace {

constexpr int32_t mostNumbers = 100000;

XpResult CreateForThisUser(const XpString& path)
{
    const Descriptor file(open(path, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
    return file.IsOpen() ? XpOK : FileErrorResult(errno, XpErrFilePathNotFound, XpErrFile);
}

} // namespace

XpResult XpMakeTempFile(const XpString& folder, XpString* path)
{
    const XpString place = folder.IsEmpty() ? XpGetSpecialFolder(XpSpecialFolderTemporary, true) : folder;
    if (place.IsEmpty())
        return XpErrFilePathNotFound;
    const XpString candidate = MakeTempPath(place);
    const XpResult result = CreateForThisUser(candidate);
    if (result == XpOK)
        *path = candidate;
    return result;
}

XpResult XpMakeNumberedFile(const XpString& start, const char* name, XpString* path, int32_t first)
{
    XpResult result = XpErrFileExists;
    for (int32_t i = 0; i < mostNumbers && result == XpErrFileExists; ++i) {
        const XpString candidate = start + XpFormatText(name, first + i);
        result = CreateForThisUser(candidate);
        if (result == XpOK)
            *path = candidate;
    }
    return result;
}

XpString MakeTempPath(const XpString& folder)
{
    std::random_device random;
    XpString name;
    name.Format(".luvara-%08x%08x.tmp", random(), random());
    return XpJoinPath(folder, name);
}

XpTempFile::~XpTempFile()
{
    if (!m_path.IsEmpty() && !m_nameless)
        (void)XpUnlink(m_path);
}

XpResult XpTempFile::Create(const XpString& folder)
{
    return TakeNameless(OpenNamelessFile(folder)) ? XpOK
                                                  : XpMakeTempFile(folder.IsEmpty() ? "./" : folder, &m_path);
}

XpResult XpTempFile::CreateNumbered(const XpString& start, const char* name, int32_t first)
{
    return TakeNameless(OpenNamelessFile(XpGetDirectory(start + name))) // start may end with a slash
               ? XpOK
               : XpMakeNumberedFile(start, name, &m_path, first);
}

XpResult XpTempFile::CreateInMemory()
{
    return TakeNameless(memfd_create("picture", MFD_CLOEXEC)) ? XpOK : XpErrNoMemory;
}

bool XpTempFile::TakeNameless(int file)
{
    if (file < 0)
        return false;
    m_nameless.emplace(file);
    m_path = GetNamelessPath(file);
    return true;
}

XpResult XpTempFile::Replace(const XpString& target)
{
    const XpResult result = XpReplaceFile(m_path, target);
    if (result == XpOK)
        m_path = "";
    return result;
}

XpResult XpWriteWholeFile(const XpString& target, std::string_view content)
{
    // Beside the content itself: a link to it may lie on another volume, or where nobody may write.
    XpTempFile replacement;
    if (const XpResult result = replacement.Create(XpGetDirectory(XpFollowLinks(target))))
        return result;
    XpFile file;
    XpResult result = file.Open(replacement.GetPath(), XpOpenWrite);
    if (result == XpOK) {
        result = file.Write(content.data(), int64_t(content.size()));
        const XpResult closed = file.Close();
        if (result == XpOK)
            result = closed;
    }
    return result == XpOK ? replacement.Replace(target) : result;
}
