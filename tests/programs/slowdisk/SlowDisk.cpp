// Makes a folder as slow as one on a network disk or in an old card reader, for any program:
//
//     SLOW_DISK=FOLDER LD_PRELOAD=build/release/tests/libslowdisk.so PROGRAM
//
// Each call that names a file in it takes SLOW_DISK_CALL milliseconds (30), and its bytes come and go with
// SLOW_DISK_SPEED megabytes a second (20). Mapped memory is as fast as ever.
//
// When the main thread hasn't looked for events for more than SLOW_DISK_PATIENCE milliseconds (300), the log
// tells for how long, and which of these calls it made meanwhile.

#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <dlfcn.h>
#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

namespace {

// All that these functions take and return fits into registers, so one type stands for all of them.
using Function = long(long, long, long, long, long, long);

struct Settings
{
    std::string folder;
    double call; // in seconds, as the next one
    double patience;
    double speed; // in bytes a second
};

double ReadNumber(const char* name, double otherwise)
{
    const char* const text = std::getenv(name);
    return text ? std::strtod(text, nullptr) : otherwise;
}

const Settings& GetSettings()
{
    static const Settings settings = [] {
        const char* const folder = std::getenv("SLOW_DISK");
        return Settings{folder ? folder : "", ReadNumber("SLOW_DISK_CALL", 30) / 1e3,
                        ReadNumber("SLOW_DISK_PATIENCE", 300) / 1e3, ReadNumber("SLOW_DISK_SPEED", 20) * 1e6};
    }();
    return settings;
}

double GetTime()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

void Sleep(double seconds)
{
    const auto whole = time_t(seconds);
    const timespec time{whole, long((seconds - double(whole)) * 1e9)};
    nanosleep(&time, nullptr);
}

// What the main thread has done since it looked for events last.
struct
{
    double since = 0;
    std::string calls;
} work;

bool IsMainThread()
{
    return syscall(SYS_gettid) == getpid();
}

bool IsSlow(std::string_view path)
{
    const std::string& folder = GetSettings().folder;
    return !folder.empty() && path.starts_with(folder) &&
           (path.size() == folder.size() || path[folder.size()] == '/');
}

// Returns the path of an open file, or an empty text when the descriptor isn't open.
std::string FindPath(int descriptor)
{
    std::string link = "/proc/self/fd/" + std::to_string(descriptor);
    char path[4096];
    const long length = syscall(SYS_readlinkat, AT_FDCWD, link.c_str(), path, sizeof path);
    return {path, size_t(length > 0 ? length : 0)};
}

// Waits if the file is in the slow folder. Returns whether it is.
bool DelayCall(const char* function, int folder, const char* path)
{
    if (!path || GetSettings().folder.empty())
        return false;
    const std::string whole = *path == '/' || folder == AT_FDCWD ? path : FindPath(folder) + "/" + path;
    if (!IsSlow(whole))
        return false;
    if (IsMainThread())
        work.calls += std::string("\n    ") + function + " " + whole;
    Sleep(GetSettings().call);
    return true;
}

// Whether a file is in the slow folder, by its descriptor.
std::array<std::atomic<bool>, 4096> slowFiles;

void Remember(long descriptor, bool isSlow)
{
    if (descriptor >= 0 && size_t(descriptor) < slowFiles.size())
        slowFiles[size_t(descriptor)] = isSlow;
}

void DelayBytes(int descriptor, long count)
{
    thread_local double owed = 0; // the system can't sleep for as short as a few bytes take
    if (count <= 0 || descriptor < 0 || size_t(descriptor) >= slowFiles.size() ||
        !slowFiles[size_t(descriptor)])
        return;
    owed += double(count) / GetSettings().speed;
    if (owed > 0.001)
        Sleep(std::exchange(owed, 0));
}

void LookForEvents(bool isBefore)
{
    if (!IsMainThread())
        return;
    const double time = GetTime() - work.since;
    if (isBefore && work.since > 0 && time > GetSettings().patience)
        std::fprintf(stderr, "No answer for %.2f s%s\n", time, work.calls.c_str());
    work.calls.clear();
    work.since = GetTime();
}

} // namespace

// Takes the place of a function of the system's library. `next` is the original.
#define REPLACE(name)                                                                                        \
    extern "C" Function Slow_##name __asm__(#name);                                                          \
    extern "C" long Slow_##name([[maybe_unused]] long a, [[maybe_unused]] long b, [[maybe_unused]] long c,   \
                                [[maybe_unused]] long d, [[maybe_unused]] long e, [[maybe_unused]] long f)
#define NEXT(name)                                                                                           \
    static const auto next = reinterpret_cast<Function*>(dlsym(RTLD_NEXT, #name));                           \
    return next(a, b, c, d, e, f)

#define NAMES_FILE(name, folder, path)                                                                       \
    REPLACE(name)                                                                                            \
    {                                                                                                        \
        DelayCall(#name, int(folder), reinterpret_cast<const char*>(path));                                  \
        NEXT(name);                                                                                          \
    }
NAMES_FILE(opendir, AT_FDCWD, a)
NAMES_FILE(stat, AT_FDCWD, a)
NAMES_FILE(stat64, AT_FDCWD, a)
NAMES_FILE(lstat, AT_FDCWD, a)
NAMES_FILE(lstat64, AT_FDCWD, a)
NAMES_FILE(fstatat, a, b)
NAMES_FILE(fstatat64, a, b)
NAMES_FILE(statx, a, b)
NAMES_FILE(statfs, AT_FDCWD, a)
NAMES_FILE(statfs64, AT_FDCWD, a)
NAMES_FILE(statvfs, AT_FDCWD, a)
NAMES_FILE(statvfs64, AT_FDCWD, a)
NAMES_FILE(access, AT_FDCWD, a)
NAMES_FILE(faccessat, a, b)
NAMES_FILE(readlink, AT_FDCWD, a)
NAMES_FILE(realpath, AT_FDCWD, a)
NAMES_FILE(getxattr, AT_FDCWD, a)
NAMES_FILE(listxattr, AT_FDCWD, a)
NAMES_FILE(rename, AT_FDCWD, a)
NAMES_FILE(renameat2, a, b)
NAMES_FILE(link, AT_FDCWD, b)
NAMES_FILE(linkat, c, d)
NAMES_FILE(symlink, AT_FDCWD, b)
NAMES_FILE(unlink, AT_FDCWD, a)
NAMES_FILE(mkdir, AT_FDCWD, a)
NAMES_FILE(rmdir, AT_FDCWD, a)
NAMES_FILE(inotify_add_watch, AT_FDCWD, b)

#define OPENS_FILE(name, folder, path, descriptor)                                                           \
    REPLACE(name)                                                                                            \
    {                                                                                                        \
        static const auto next = reinterpret_cast<Function*>(dlsym(RTLD_NEXT, #name));                       \
        const bool isSlow = DelayCall(#name, int(folder), reinterpret_cast<const char*>(path));              \
        const long file = next(a, b, c, d, e, f);                                                            \
        Remember(descriptor, isSlow);                                                                        \
        return file;                                                                                         \
    }
OPENS_FILE(open, AT_FDCWD, a, int(file))
OPENS_FILE(open64, AT_FDCWD, a, int(file))
OPENS_FILE(openat, a, b, int(file))
OPENS_FILE(openat64, a, b, int(file))
OPENS_FILE(fopen, AT_FDCWD, a, file ? fileno(reinterpret_cast<FILE*>(file)) : -1)
OPENS_FILE(fopen64, AT_FDCWD, a, file ? fileno(reinterpret_cast<FILE*>(file)) : -1)

#define MOVES_BYTES(name, descriptor, count)                                                                 \
    REPLACE(name)                                                                                            \
    {                                                                                                        \
        DelayBytes(int(descriptor), long(count));                                                            \
        NEXT(name);                                                                                          \
    }
MOVES_BYTES(read, a, c)
MOVES_BYTES(pread, a, c)
MOVES_BYTES(pread64, a, c)
MOVES_BYTES(write, a, c)
MOVES_BYTES(pwrite, a, c)
MOVES_BYTES(pwrite64, a, c)
MOVES_BYTES(fread, fileno(reinterpret_cast<FILE*>(d)), b* c)
MOVES_BYTES(fwrite, fileno(reinterpret_cast<FILE*>(d)), b* c)

// Who polls a single descriptor awaits an answer of the display server, and not events.
#define WAITS_FOR_EVENTS(name)                                                                               \
    REPLACE(name)                                                                                            \
    {                                                                                                        \
        static const auto next = reinterpret_cast<Function*>(dlsym(RTLD_NEXT, #name));                       \
        if (b < 2)                                                                                           \
            return next(a, b, c, d, e, f);                                                                   \
        LookForEvents(true);                                                                                 \
        const long count = next(a, b, c, d, e, f);                                                           \
        LookForEvents(false);                                                                                \
        return count;                                                                                        \
    }
WAITS_FOR_EVENTS(poll)
WAITS_FOR_EVENTS(ppoll)
