#include "DesktopVolume.h"

#include "WrittenFile.h"
#include "XpPathText.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr const char* webDav = "gvfs/dav";
constexpr const char* phone = "gvfs/mtp";
constexpr const char* camera = "gvfs/gphoto2";

bool IsOn(const char* kind, const XpString& path)
{
    return path.Find(kind) >= 0;
}

// Asks the volume itself, because the system remembers names for a second and doesn't notice what others
// rename. Returns 0 or the error number.
int AskFor(const XpString& path, struct statx* item)
{
    return statx(AT_FDCWD, path, AT_STATX_FORCE_SYNC, STATX_TYPE | STATX_SIZE, item) == 0 ? 0 : errno;
}

// Runs the desktop's own program, which can do more on these volumes than the system.
bool RunGio(std::vector<const char*> arguments)
{
    arguments.insert(arguments.begin(), "gio");
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    (void)posix_spawn_file_actions_init(&actions);
    (void)posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t process = 0;
    int status = -1;
    const int error = posix_spawnp(&process, arguments[0], &actions, nullptr,
                                   const_cast<char**>(arguments.data()), environ);
    (void)posix_spawn_file_actions_destroy(&actions);
    return error == 0 && TEMP_FAILURE_RETRY(waitpid(process, &status, 0)) == process && status == 0;
}

} // namespace

bool DeletesToReplace(const XpString& path)
{
    constexpr std::array kinds = {phone, camera, "gvfs/afp"};
    return std::ranges::any_of(kinds, [&](const char* kind) { return IsOn(kind, path); });
}

bool ShowsPermissions(const XpString& path)
{
    constexpr std::array kinds = {phone, camera, webDav, "gvfs/smb"};
    return std::ranges::none_of(kinds, [&](const char* kind) { return IsOn(kind, path); });
}

bool IsOnCamera(const XpString& path)
{
    return IsOn(camera, path);
}

bool ReplaceOnWebDav(const XpString& source, const XpString& destination)
{
    struct statx file;
    return IsOn(webDav, source) && IsOn(webDav, destination) && AskFor(source, &file) == 0 &&
           S_ISREG(file.stx_mode) && RunGio({"copy", "--", source, destination}) &&
           CheckWrittenFile(destination, int64_t(file.stx_size)) == XpOK && unlink(source) == 0;
}

std::optional<int> RenameOnDesktopVolume(const XpString& source, const XpString& destination)
{
    const bool isOnPhone = IsOn(phone, source);
    if (isOnPhone != IsOn(phone, destination))
        return EXDEV;
    if (!isOnPhone && !(IsOn(webDav, source) && IsOn(webDav, destination)))
        return std::nullopt;
    struct statx item;
    struct statx taken;
    if (const int error = AskFor(source, &item))
        return error;
    if (AskFor(destination, &taken) == 0)
        return EEXIST;
    const XpString name = XpGetFileName(destination);
    const bool isFile = S_ISREG(item.stx_mode);
    // Only this check makes the system notice that there is a new file.
    const auto hasCome = [&] {
        return !isFile || CheckWrittenFile(destination, int64_t(item.stx_size)) == XpOK;
    };
    if (XpGetDirectory(source) == XpGetDirectory(destination)) {
        if (RunGio({"rename", "--", source, name}) && hasCome())
            return 0;
        return isOnPhone ? std::optional(EIO) : std::nullopt;
    }
    // Old phones can't move files. Without -C, the desktop would make a copy, which has the name before it's
    // complete.
    if (isOnPhone)
        return name == XpGetFileName(source) && RunGio({"move", "-C", "--", source, destination}) && hasCome()
                   ? 0
                   : EXDEV;
    return ReplaceOnWebDav(source, destination) ? std::optional(0) : std::nullopt;
}
