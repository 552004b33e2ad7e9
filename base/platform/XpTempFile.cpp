#include "XpTempFile.h"

#include "Descriptor.h"
#include "FileContent.h"
#include "NamelessFile.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileRevision.h"
#include "XpFileTransfer.h"
#include "XpFormatText.h"
#include "XpPathText.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <random>
#include <sys/mman.h>
#include <sys/stat.h>
#include <thread>

namespace {

constexpr int32_t mostNumbers = 100000;

XpTempFile::KeptFileObserver& GetKeptFileObserver()
{
    static XpTempFile::KeptFileObserver observer;
    return observer;
}

// Whether the file is really there. Some servers still list a file that was deleted while somebody has it
// open, but then it has no links or can't be read.
bool IsWhole(const XpString& path)
{
    const Descriptor file(open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat status;
    char first;
    return file.IsOpen() && fstat(file, &status) == 0 && status.st_nlink > 0 &&
           (!S_ISREG(status.st_mode) || read(file, &first, 1) == std::min<off_t>(status.st_size, 1));
}

} // namespace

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

XpResult XpTempFile::Create(const XpString& folder, XpFile& file, const char* name, int32_t first)
{
    if (TakeNameless(OpenNamelessFile(folder)))
        return file.Open(m_path, XpOpenUpdate);
    XpResult result = XpErrFileExists;
    for (int32_t i = 0; i < mostNumbers && result == XpErrFileExists; ++i) {
        const XpString path = name ? XpJoinPath(folder, XpFormatText(name, first + i)) : MakeTempPath(folder);
        result = file.Open(path, XpOpenUpdate | XpOpenOwn);
        if (result == XpOK)
            m_path = path;
    }
    return result;
}

XpResult XpTempFile::CreateInMemory()
{
    m_isInMemory = TakeNameless(memfd_create("picture", MFD_CLOEXEC));
    return m_isInMemory ? XpOK : XpErrNoMemory;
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
    if (m_isInMemory)
        return WriteContent(*m_nameless, target);
    const bool isNew = access(target, F_OK) != 0 && errno == ENOENT;
    XpResult result = XpReplaceFile(m_path, target);
    // Volumes that have files without a name never lose the target.
    const auto isTargetLost = [&] { return result != XpOK && !m_nameless && !isNew && !IsWhole(target); };
    // In Plasma's places, an SMB server doesn't let a file be replaced while anybody reads it, and only says
    // that something went wrong.
    const bool mayBeRead = !isNew && XpIsInPlasmasPlaces(target);
    const auto isToRetry = [&] { return (mayBeRead && result == XpErrFileWrite) || isTargetLost(); };
    // Elsewhere, the name of a lost target is free again when nobody has it open any more.
    for (int attempt = 0; attempt < (mayBeRead ? 50 : 20) && XpIsFile(m_path) && isToRetry(); ++attempt) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        result = XpReplaceFile(m_path, target);
    }
    if (isTargetLost())
        KeepBeside(target);
    if (result != XpOK)
        return result;
    m_path = "";
    XpNoteWrittenFile(target);
    return XpOK;
}

void XpTempFile::KeepBeside(const XpString& target)
{
    const XpString path = std::exchange(m_path, "");
    if (!XpIsFile(path))
        return; // the disk or server has gone, and whether it still has the target will only be seen later
    const XpString place = XpFollowLinks(target);
    XpString folder, title, extension;
    XpSplitPath(place, &folder, &title, &extension);
    // The name of a deleted file may be taken until everybody has closed it, though the file isn't listed.
    XpString kept = path;
    for (const XpString& wanted : {place, folder + title + "(1)" + extension})
        if (const XpString free = XpFindFreePath(wanted); kept == path && XpMovePath(path, free) == XpOK)
            kept = free;
    if (const KeptFileObserver& observer = GetKeptFileObserver())
        observer(target, kept);
}

void XpTempFile::SetKeptFileObserver(const KeptFileObserver& observer)
{
    GetKeptFileObserver() = observer;
}

XpResult XpWriteWholeFile(const XpString& target, std::string_view content)
{
    // The new file is made beside the target itself, because a link to that may lie on another volume, or
    // where nobody may write.
    XpTempFile replacement;
    XpFile file;
    XpResult result = replacement.Create(XpGetDirectory(XpFollowLinks(target)), file);
    if (result == XpOK) {
        result = content.empty() ? XpOK : file.Write(content.data(), int64_t(content.size()));
        const XpResult closed = file.Close();
        if (result == XpOK)
            result = closed;
    }
    return result == XpOK ? replacement.Replace(target) : result;
}
