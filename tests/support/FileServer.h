#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <optional>
#include <string>
#include <string_view>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

// While it lives, a folder behaves as on an SMB server: a file that anybody has open is not replaced, but
// deleted. Its name is taken until it is closed, and it has no links. This replaces three functions of the C
// library, so only one source file of a test program may include it.
class FileServer
{
public:
    explicit FileServer(const XpString& folder) : m_folder(folder.c_str()) { s_server = this; }
    ~FileServer() { s_server = nullptr; }
    FileServer(const FileServer&) = delete;
    FileServer& operator=(const FileServer&) = delete;

    bool isKnown = true;          // the system says that this is an SMB server
    bool forbidsRenaming = false; // an open file can't be renamed or replaced
    int refusal = EACCES;         // the error number when such a file is to be replaced
    bool listsDeleted = true;     // deleted files stay listed until they are closed
    bool losesAnswers = false;
    bool vanishes = false; // deletes the file to replace, and goes: the folder is called "... away" then
    bool isPhone = false;  // can't rename files, but deletes the one that has the new name

    static const FileServer* FindFor(const char* path)
    {
        return s_server && std::string_view(path).starts_with(s_server->m_folder) ? s_server : nullptr;
    }
    static int Rename(const char* from, const char* to)
    {
        static const auto next =
            reinterpret_cast<int (*)(const char*, const char*)>(dlsym(RTLD_NEXT, "rename"));
        if (!FindFor(to))
            return next(from, to);
        if (s_server->vanishes) {
            (void)unlink(to);
            (void)next(s_server->m_folder.c_str(), (s_server->m_folder + " away").c_str());
            errno = EHOSTDOWN;
            return -1;
        }
        if (s_server->isPhone) {
            (void)unlink(to);
            errno = EIO;
            return -1;
        }
        const int error = IsLocked(from) ? EBUSY : s_server->FindRefusal(to);
        const int result = error == 0 ? next(from, to) : -1;
        errno = error != 0 ? error : EIO;
        return s_server->losesAnswers ? -1 : result;
    }

    // Whether the file can't be renamed because a program has it open.
    static bool IsLocked(const char* path)
    {
        const FileServer* const server = FindFor(path);
        return server && server->forbidsRenaming && IsOpen(Descriptor(open(path, O_RDONLY | O_CLOEXEC)));
    }

    // Whether the name still belongs to a deleted file that isn't listed.
    static bool IsTaken(const char* path)
    {
        const FileServer* const server = FindFor(path);
        return server && !server->listsDeleted && server->m_deleted && path == server->m_deletedPath &&
               IsOpen(*server->m_deleted);
    }

private:
    static bool IsOpen(int file)
    {
        std::signal(SIGIO, SIG_IGN);
        const bool isOpen = fcntl(file, F_SETLEASE, F_WRLCK) != 0;
        (void)fcntl(file, F_SETLEASE, F_UNLCK);
        return isOpen;
    }
    int FindRefusal(const char* to)
    {
        if (IsLocked(to))
            return refusal;
        if (m_deleted && to == m_deletedPath && IsOpen(*m_deleted))
            return EACCES;
        if (m_deleted && to == m_deletedPath) {
            (void)unlink(to);
            m_deleted.reset();
        }
        const int file = open(to, O_RDONLY | O_CLOEXEC);
        if (file < 0 || !IsOpen(file)) {
            (void)close(file);
            return 0;
        }
        m_deleted.emplace(file);
        m_deletedPath = to;
        (void)unlink(to);
        if (listsDeleted)
            (void)symlink(("/proc/self/fd/" + std::to_string(file)).c_str(), to);
        return EACCES;
    }

    static inline FileServer* s_server = nullptr;

    const std::string m_folder;
    std::optional<Descriptor> m_deleted;
    std::string m_deletedPath;
};

extern "C" int rename(const char* from, const char* to) noexcept
{
    return FileServer::Rename(from, to);
}

extern "C" int renameat2(int from, const char* name, int to, const char* newName, unsigned flags) noexcept
{
    const FileServer* const server = FileServer::FindFor(name);
    errno = EBUSY;
    return (server && server->isPhone) || FileServer::IsLocked(name) || FileServer::IsTaken(newName)
               ? -1
               : int(syscall(SYS_renameat2, from, name, to, newName, flags));
}

extern "C" int statfs(const char* path, struct statfs* volume) noexcept
{
    static const auto next =
        reinterpret_cast<int (*)(const char*, struct statfs*)>(dlsym(RTLD_NEXT, "statfs"));
    const int result = next(path, volume);
    if (const FileServer* const server = FileServer::FindFor(path); server && server->isKnown)
        volume->f_type = SMB2_SUPER_MAGIC;
    return result;
}
