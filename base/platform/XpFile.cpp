#include "XpFile.h"

#include "FileContent.h"
#include "FileError.h"
#include "WrittenFile.h"
#include "XpClaim.h"
#include "XpDateTime.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpPathText.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <optional>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr int64_t blockSize = 65536;

bool MustExist(int32_t flags)
{
    return (flags & XpOpenUpdate) == XpOpenRead || (flags & XpOpenChange) == XpOpenChange;
}

int SystemFlags(int32_t flags)
{
    const int create = MustExist(flags) ? 0 : flags & XpOpenNew ? O_CREAT | O_EXCL : O_CREAT;
    switch (flags & XpOpenUpdate) {
    case XpOpenRead:
        return O_RDONLY;
    case XpOpenWrite:
        return O_WRONLY | create | O_TRUNC;
    case XpOpenUpdate:
        return O_RDWR | create;
    default:
        return -1;
    }
}

int OpenOnDisk(const XpString& path, int flags, mode_t mode)
{
    // Editors are started from this program, and must not inherit open files.
    return TEMP_FAILURE_RETRY(open(path, flags | O_CLOEXEC, mode));
}

} // namespace

// Lives while a file is changed in a copy. For each path there is only one at a time, and others wait: of two
// copies, the later one would undo what was changed in the other.
class XpFile::Copy
{
public:
    explicit Copy(const XpString& original) : m_original(original), m_claim(original) { LookAtOriginal(); }

    void LookAtOriginal() { m_before = XpGetFileFacts(m_original); }
    // Fails when the original has gone or was changed since LookAtOriginal: a server may need minutes to send
    // a copy.
    XpResult ReplaceOriginal(int copy) const
    {
        std::optional<XpFileFacts> now = XpGetFileFacts(m_original);
        // Over WebDAV, a new file gets its date only after a second.
        if (m_before && now && m_before->written == 0)
            now->written = 0;
        const bool isUntouched = m_before && now && now->IsUntouchedSince(*m_before);
        return isUntouched ? WriteContent(copy, m_original) : XpErrFileNotFound;
    }

private:
    const XpString m_original;
    const XpClaim<XpString> m_claim;
    std::optional<XpFileFacts> m_before;
};

XpFile::XpFile() = default;

XpFile::XpFile(const XpString& path)
{
    (void)SetFullPath(path);
}

XpFile::XpFile(const XpString& path, int32_t byteOrder) : XpFile(path)
{
    (void)SetByteOrder(byteOrder);
}

XpFile::~XpFile()
{
    (void)Close();
}

XpResult XpFile::Open(const XpString& path, int32_t flags, int32_t lockMode)
{
    (void)SetPath(path);
    return Open(flags, lockMode);
}

XpResult XpFile::SetPath(const XpString& path)
{
    (void)Close();
    return SetFullPath(path);
}

XpString XpFile::GetVisibleName() const
{
    return XpGetFileTitle(GetFullPath());
}

int64_t XpFile::GetSize()
{
    struct stat status;
    if (m_descriptor < 0)
        return stat(GetFullPath(), &status) == 0 ? status.st_size : -1;
    if (fstat(m_descriptor, &status) != 0)
        return -1;
    return m_unwritten ? std::max<int64_t>(status.st_size, m_blockStart + m_blockLength) : status.st_size;
}

XpResult XpFile::GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access)
{
    struct stat status;
    if (stat(GetFullPath(), &status) != 0)
        return XpErrFileNotFound;
    if (creation)
        *creation = XpDateTime(status.st_ctime);
    if (modification)
        *modification = XpDateTime(status.st_mtime);
    if (access)
        *access = XpDateTime(status.st_atime);
    return XpOK;
}

bool XpFile::IsReadOnly() const
{
    return XpIsPathReadOnly(GetFullPath());
}

bool XpFile::IsHidden() const
{
    return XpIsHiddenName(GetFullPath());
}

XpResult XpFile::Open(int32_t flags, int32_t lockMode)
{
    if (m_descriptor >= 0)
        return XpErrFileAlreadyOpen;
    m_flags = flags;
    const int systemFlags = SystemFlags(flags);
    if (systemFlags < 0)
        return XpErrFileInvalidArg;
    const bool isOwn = (flags & XpOpenOwn) == XpOpenOwn;
    m_descriptor = OpenOnDisk(GetFullPath(), systemFlags, isOwn ? 0600 : 0666);
    if (m_descriptor >= 0 && systemFlags == O_RDONLY && IsSentInOrder(m_descriptor)) {
        (void)close(m_descriptor);
        m_descriptor = OpenCopy(GetFullPath());
    }
    if (m_descriptor < 0 && !GoOnInCopy())
        return ErrorResult(errno, (flags & XpOpenUpdate) == XpOpenUpdate ? XpErrFile : XpErrFileOpenFailed);
    if (lockMode == XpLockFile)
        (void)TEMP_FAILURE_RETRY(flock(m_descriptor, LOCK_EX));
    m_block = std::make_unique_for_overwrite<char[]>(blockSize);
    m_position = m_diskPosition = m_blockStart = m_blockLength = 0;
    m_unwritten = m_hasReadError = false;
    m_writtenLength = -1;
    return XpOK;
}

XpResult XpFile::Close()
{
    if (m_descriptor < 0)
        return XpErrFileNotOpenOnClose;
    XpResult result = Flush();
    const bool isChanged = m_writtenLength >= 0;
    const bool isInPlace = !m_copy;
    if (!isInPlace && isChanged && result == XpOK)
        result = m_copy->ReplaceOriginal(m_descriptor);
    m_copy.reset();
    // Only files opened with XpOpenChange are flushed here. Others are flushed when they replace an older
    // file, or can be made again.
    const bool isChangedInPlace = isChanged && isInPlace && (m_flags & XpOpenChange) == XpOpenChange;
    if (isChangedInPlace && !FlushToDisk(m_descriptor) && result == XpOK)
        result = ErrorResult(errno, XpErrFile);
    // After an interrupted close the descriptor is gone all the same.
    if (close(m_descriptor) != 0 && errno != EINTR && result == XpOK)
        result = ErrorResult(errno, XpErrFile);
    if (result == XpOK && isChanged && isInPlace && !XpIsPipeOrDevice(GetFullPath()))
        result = CheckWrittenFile(GetFullPath(), m_writtenLength);
    m_descriptor = -1;
    m_block.reset();
    m_unwritten = false;
    return result;
}

XpResult XpFile::Read(void* buffer, int64_t length, int64_t* count)
{
    if (!buffer || length <= 0)
        return XpErrFileInvalidArg;
    if (m_descriptor < 0)
        return XpErrFileNotOpen;
    if (count)
        *count = 0;
    if (m_stop.stop_requested())
        return XpErrCancelled;
    if (!(m_flags & XpOpenRead))
        return XpErrFileAccessDenied;
    if (!WriteBlock())
        return ErrorResult(errno, XpErrFileWrite);
    auto* target = static_cast<char*>(buffer);
    int64_t remaining = length;
    int64_t moved = 1;
    while (remaining > 0 && moved > 0) {
        const int64_t offset = m_position - m_blockStart;
        if (offset >= 0 && offset < m_blockLength) {
            moved = std::min(remaining, m_blockLength - offset);
            std::memcpy(target, &m_block[size_t(offset)], size_t(moved));
        } else if (remaining >= blockSize) {
            moved = ReadFromDisk(target, remaining, m_position);
        } else {
            moved = ReadFromDisk(m_block.get(), blockSize, m_position);
            m_blockStart = m_position;
            m_blockLength = std::max<int64_t>(moved, 0);
            continue;
        }
        if (moved > 0) {
            target += moved;
            m_position += moved;
            remaining -= moved;
        }
    }
    if (count)
        *count = length - remaining;
    if (remaining == 0)
        return XpOK;
    if (moved == 0)
        return XpErrFileEndOfFile;
    m_hasReadError = true;
    return ErrorResult(errno, XpErrFileRead);
}

XpResult XpFile::Write(const void* data, int64_t length, int64_t* count)
{
    if (!data || length <= 0)
        return XpErrFileInvalidArg;
    if (m_descriptor < 0)
        return XpErrFileNotOpen;
    if (count)
        *count = 0;
    if (!(m_flags & XpOpenWrite))
        return XpErrFileAccessDenied;
    int64_t offset = m_position - m_blockStart;
    if (!m_unwritten || offset < 0 || offset > m_blockLength || length > blockSize - offset) {
        if (!WriteBlock())
            return ErrorResult(errno, XpErrFileWrite);
        m_blockStart = m_position;
        m_blockLength = offset = 0;
    }
    int64_t moved = length;
    if (length > blockSize) {
        moved = WriteToDisk(static_cast<const char*>(data), length, m_position);
    } else {
        std::memcpy(&m_block[size_t(offset)], data, size_t(length));
        m_blockLength = std::max(m_blockLength, offset + length);
        m_unwritten = true;
    }
    m_position += moved;
    if (count)
        *count = moved;
    return moved == length ? XpOK : ErrorResult(errno, XpErrFileWrite);
}

XpResult XpFile::Flush()
{
    if (m_descriptor < 0)
        return XpErrFileNotOpen;
    return WriteBlock() ? XpOK : ErrorResult(errno, XpErrFile);
}

XpResult XpFile::Seek(int64_t offset, int32_t from)
{
    if (m_descriptor < 0)
        return XpErrFileNotOpen;
    int64_t position = 0;
    if (from == XpSeekFromHere)
        position = m_position;
    else if (from == XpSeekFromEnd)
        position = GetSize();
    else if (from != XpSeekFromStart)
        return XpErrFileInvalidArg;
    if (__builtin_add_overflow(position, offset, &position) || position < 0)
        return XpErrFileInvalidArg;
    m_position = position;
    return XpOK;
}

int64_t XpFile::Tell()
{
    return m_descriptor < 0 ? -1 : m_position;
}

XpResult XpFile::SetLength(int64_t length)
{
    // Otherwise what is still in the block would come back behind the cut.
    if (!WriteBlock())
        return ErrorResult(errno, XpErrFile);
    m_blockLength = 0;
    const bool writable = m_descriptor >= 0 && (m_flags & XpOpenWrite);
    int failed = writable ? ftruncate(m_descriptor, length) : truncate(GetFullPath(), length);
    if (failed && writable && GoOnInCopy())
        failed = ftruncate(m_descriptor, length);
    m_writtenLength = length;
    return failed ? ErrorResult(errno, XpErrFile) : XpOK;
}

XpResult XpFile::ErrorResult(int errorNumber, XpResult otherwise) const
{
    return FileErrorResult(errorNumber, MustExist(m_flags) ? XpErrFileNotFound : XpErrFileWrite, otherwise);
}

// When the last system call was refused only because it would change the file in place, opens a copy to go on
// with and returns true. A refused change must then be tried again.
bool XpFile::GoOnInCopy()
{
    if (errno != EOPNOTSUPP || m_copy)
        return false;
    // A protected file is refused here: the new one in its place would have lost the protection.
    if (m_descriptor < 0 && !XpIsFileWritable(GetFullPath())) {
        errno = EACCES;
        return false;
    }
    auto copy = std::make_unique<Copy>(GetFullPath());
    const int descriptor = OpenCopy(GetFullPath());
    if (descriptor < 0)
        return false;
    if (m_descriptor >= 0) {
        (void)close(m_descriptor);
        copy->LookAtOriginal(); // the server may only now have all that was written so far
    }
    m_descriptor = descriptor;
    m_copy = std::move(copy);
    m_diskPosition = 0;
    return true;
}

// Asks the system to move only when it must, so that pipes can be read and written in order.
bool XpFile::MoveDiskPosition(int64_t position)
{
    if (position == m_diskPosition)
        return true;
    if (lseek(m_descriptor, position, SEEK_SET) < 0)
        return false;
    m_diskPosition = position;
    return true;
}

// Returns 0 at the end of the file and -1 for an error.
int64_t XpFile::ReadFromDisk(char* buffer, int64_t length, int64_t position)
{
    if (!MoveDiskPosition(position))
        return -1;
    const int64_t moved = TEMP_FAILURE_RETRY(read(m_descriptor, buffer, size_t(length)));
    m_diskPosition += std::max<int64_t>(moved, 0);
    return moved;
}

// Returns fewer bytes than asked for after an error.
int64_t XpFile::WriteToDisk(const char* data, int64_t length, int64_t position)
{
    if (!MoveDiskPosition(position))
        return 0;
    int64_t written = 0;
    while (written < length) {
        const int64_t moved =
            TEMP_FAILURE_RETRY(write(m_descriptor, data + written, size_t(length - written)));
        if (moved < 0 && GoOnInCopy() && MoveDiskPosition(position + written))
            continue;
        if (moved < 0)
            break;
        written += moved;
        m_diskPosition += moved;
        m_writtenLength = std::max(m_writtenLength, m_diskPosition);
    }
    // Lets the disk begin with a large file while the rest is still being made, so that flushing it takes
    // less time.
    constexpr int64_t portion = 8 << 20;
    const int64_t begun = position / portion * portion;
    if (m_diskPosition - begun >= portion)
        (void)sync_file_range(m_descriptor, begun, m_diskPosition - begun, SYNC_FILE_RANGE_WRITE);
    return written;
}

// What the disk does not take stays in the block, so that Close tries it again.
bool XpFile::WriteBlock()
{
    if (!m_unwritten)
        return true;
    const int64_t written = WriteToDisk(m_block.get(), m_blockLength, m_blockStart);
    m_unwritten = written < m_blockLength;
    if (!m_unwritten)
        return true;
    const int error = errno;
    std::memmove(m_block.get(), &m_block[size_t(written)], size_t(m_blockLength - written));
    m_blockStart += written;
    m_blockLength -= written;
    errno = error;
    return false;
}
