#include "FileContent.h"

#include "Descriptor.h"
#include "NamelessFile.h"
#include "XpStandardFolders.h"
#include "XpTempFile.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// Opens a file without a name: on the disk if that can reserve the room for it, and in memory otherwise.
int OpenFileWithRoom(off_t length)
{
    Descriptor file(OpenNamelessFile(XpGetSpecialFolder(XpSpecialFolderTemporary, true)));
    return fallocate(file, FALLOC_FL_KEEP_SIZE, 0, length) == 0 ? file.Release()
                                                                : memfd_create("picture", MFD_CLOEXEC);
}

bool WriteAll(int file, const char* data, ssize_t length)
{
    ssize_t moved = 0;
    for (; length > 0 && moved >= 0; data += moved, length -= moved)
        moved = TEMP_FAILURE_RETRY(write(file, data, size_t(length)));
    return moved >= 0;
}

} // namespace

bool CopyContent(int from, int to)
{
    // Where the disk can, the copy shares its blocks with the original.
    constexpr size_t most = size_t(1) << 30;
    while (TEMP_FAILURE_RETRY(copy_file_range(from, nullptr, to, nullptr, most, 0)) > 0) {
    }
    std::vector<char> part(1 << 20); // whatever stopped the first way, this one goes on from there
    ssize_t length = 0;
    do
        length = TEMP_FAILURE_RETRY(read(from, part.data(), part.size()));
    while (length > 0 && WriteAll(to, part.data(), length));
    return length == 0;
}

XpResult WriteContent(int file, const XpString& target)
{
    const auto length = size_t(lseek(file, 0, SEEK_END));
    void* const content = length > 0 ? mmap(nullptr, length, PROT_READ, MAP_PRIVATE, file, 0) : nullptr;
    if (content == MAP_FAILED)
        return XpErrNoMemory;
    const XpResult result = XpWriteWholeFile(target, {static_cast<const char*>(content), length});
    (void)munmap(content, length);
    return result;
}

int OpenCopy(const XpString& path)
{
    const Descriptor original(open(path, O_RDONLY | O_CLOEXEC));
    struct stat expected;
    struct stat found;
    if (!original.IsOpen() || fstat(original, &expected) != 0)
        return -1;
    Descriptor copy(OpenFileWithRoom(expected.st_size));
    if (!copy.IsOpen() || !CopyContent(original, copy) || fstat(copy, &found) != 0)
        return -1;
    errno = EIO; // when a part is missing
    return found.st_size == expected.st_size && lseek(copy, 0, SEEK_SET) == 0 ? copy.Release() : -1;
}

bool IsSentInOrder(int file)
{
    struct stat status;
    return lseek(file, 0, SEEK_CUR) < 0 && errno == ESPIPE && fstat(file, &status) == 0 &&
           S_ISREG(status.st_mode);
}
