#pragma once

#include "XpString.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// While it lives, no byte of a file can be read from a position on, as on a bad card. It takes the place of
// two functions of the system's library: one source file of a test program may include this.
class FailingDisk
{
public:
    FailingDisk(const XpString& path, int64_t from) : m_from(from)
    {
        struct stat status;
        if (stat(path, &status) == 0)
            m_number = status.st_ino;
        s_disk = this;
    }
    ~FailingDisk() { s_disk = nullptr; }
    FailingDisk(const FailingDisk&) = delete;
    FailingDisk& operator=(const FailingDisk&) = delete;

    // As the system does it.
    static ssize_t Read(int file, void* buffer, size_t count)
    {
        struct stat status;
        const FailingDisk* const disk = s_disk;
        if (disk && fstat(file, &status) == 0 && status.st_ino == disk->m_number) {
            count = size_t(std::clamp<int64_t>(disk->m_from - lseek(file, 0, SEEK_CUR), 0, int64_t(count)));
            errno = EIO;
            if (count == 0)
                return -1;
        }
        return syscall(SYS_read, file, buffer, count);
    }
    // As a stream of the library takes it.
    static ssize_t ReadStream(void* file, char* buffer, size_t count)
    {
        return Read(ToNumber(file), buffer, count);
    }
    static int SeekStream(void* file, off64_t* offset, int from)
    {
        *offset = lseek(ToNumber(file), *offset, from);
        return *offset < 0 ? -1 : 0;
    }
    static int CloseStream(void* file) { return close(ToNumber(file)); }

    static bool Has(const char* path)
    {
        struct stat status;
        const FailingDisk* const disk = s_disk;
        return disk && stat(path, &status) == 0 && status.st_ino == disk->m_number;
    }

private:
    static int ToNumber(void* file) { return int(reinterpret_cast<intptr_t>(file)); }

    static inline std::atomic<const FailingDisk*> s_disk = nullptr;

    const int64_t m_from;
    ino_t m_number = 0;
};

extern "C" ssize_t read(int file, void* buffer, size_t count)
{
    return FailingDisk::Read(file, buffer, count);
}

// The library's streams read past the function above.
extern "C" FILE* fopen(const char* path, const char* mode)
{
    static const auto next = reinterpret_cast<FILE* (*)(const char*, const char*)>(dlsym(RTLD_NEXT, "fopen"));
    if (!FailingDisk::Has(path))
        return next(path, mode);
    return fopencookie(reinterpret_cast<void*>(intptr_t{open(path, O_RDONLY)}), "r",
                       {FailingDisk::ReadStream, nullptr, FailingDisk::SeekStream, FailingDisk::CloseStream});
}
