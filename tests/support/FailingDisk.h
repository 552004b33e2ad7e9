#pragma once

#include "XpString.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// This replaces functions of the C library (open, read and fopen), so only one source file of a test program
// may include it.

// While it lives, a file can only be read up to the position `from`, as on a bad card.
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

    // Works like the system's read, but fails from that position on.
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
    // The functions that a stream of the C library calls to read, seek and close.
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

// While it lives, opening a file works `after` times and then fails once, as when a server hiccups.
class FailingOpening
{
public:
    FailingOpening(const XpString& path, int after) : m_path(path), m_left(after) { s_opening = this; }
    ~FailingOpening() { s_opening = nullptr; }
    FailingOpening(const FailingOpening&) = delete;
    FailingOpening& operator=(const FailingOpening&) = delete;

    bool HasFailed() const { return m_left < 0; }
    static bool Fails(const char* path)
    {
        FailingOpening* const opening = s_opening;
        const bool fails = opening && opening->m_path == path && opening->m_left-- == 0;
        if (fails)
            errno = EIO;
        return fails;
    }

private:
    static inline std::atomic<FailingOpening*> s_opening = nullptr;

    const XpString m_path;
    std::atomic<int> m_left;
};

extern "C" int open(const char* path, int flags, ...)
{
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    return FailingOpening::Fails(path) ? -1 : openat(AT_FDCWD, path, flags, mode);
}

extern "C" ssize_t read(int file, void* buffer, size_t count)
{
    return FailingDisk::Read(file, buffer, count);
}

// The C library's own streams don't call the read function above.
extern "C" FILE* fopen(const char* path, const char* mode)
{
    static const auto next = reinterpret_cast<FILE* (*)(const char*, const char*)>(dlsym(RTLD_NEXT, "fopen"));
    if (FailingOpening::Fails(path))
        return nullptr;
    if (!FailingDisk::Has(path))
        return next(path, mode);
    return fopencookie(reinterpret_cast<void*>(intptr_t{open(path, O_RDONLY)}), "r",
                       {FailingDisk::ReadStream, nullptr, FailingDisk::SeekStream, FailingDisk::CloseStream});
}
