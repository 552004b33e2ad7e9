#include "XpStandardFolders.h"

#include "XpFileQueries.h"
#include "XpLocale.h"
#include "XpPathText.h"
#include "XpTextFile.h"

#include <array>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <pwd.h>
#include <sstream>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

struct UserFolder
{
    int32_t number;
    const char* key; // in the desktop's list of folders
    const char* name;
};

constexpr UserFolder userFolders[] = {
    {XpSpecialFolderPictures, "XDG_PICTURES_DIR", "Pictures"},
    {XpSpecialFolderMovies, "XDG_VIDEOS_DIR", "Movies"},
    {XpSpecialFolderMusic, "XDG_MUSIC_DIR", "Music"},
    {XpSpecialFolderDesktop, "XDG_DESKTOP_DIR", "Desktop"},
};

XpString GetHome()
{
    const char* home = std::getenv("HOME");
    if (home && *home == '/')
        return home;
    std::vector<char> texts(16384);
    passwd entry;
    passwd* found = nullptr;
    if (getpwuid_r(geteuid(), &entry, texts.data(), texts.size(), &found) == 0 && found)
        return found->pw_dir;
    return "/";
}

// The variables of the desktop count only when they hold an absolute path.
XpString GetBaseFolder(const char* variable, const char* nameInHome)
{
    const char* folder = std::getenv(variable);
    return folder && *folder == '/' ? XpString(folder) : XpJoinPath(GetHome(), nameInHome);
}

XpString GetConfigFolder()
{
    return GetBaseFolder("XDG_CONFIG_HOME", ".config");
}

// The desktop's list holds lines such as XDG_PICTURES_DIR="$HOME/Bilder", where a backslash guards the
// next character.
XpString FindUserFolder(const UserFolder& folder)
{
    const std::string start = std::string(folder.key) + "=\"";
    constexpr int64_t largestList = 65536;
    std::istringstream list(XpReadTextFile(XpJoinPath(GetConfigFolder(), "user-dirs.dirs"), largestList));
    std::string path;
    for (std::string line; std::getline(list, line);) {
        if (!line.starts_with(start))
            continue;
        path.clear();
        for (size_t i = start.size(); i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size())
                ++i;
            path += line[i];
        }
    }
    constexpr std::string_view homeMark = "$HOME";
    if (path.starts_with(homeMark))
        path.replace(0, homeMark.size(), GetHome().GetView());
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path.starts_with('/') ? XpString(path) : XpJoinPath(GetHome(), folder.name);
}

// No other user may look into this folder or put anything there: it holds previews and copies of pictures.
XpString MakeTemporaryFolder()
{
    const XpString parent = XpJoinPath(GetBaseFolder("XDG_CACHE_HOME", ".cache"), "luvara");
    XpString folder = XpJoinPath(parent, "tmp");
    (void)XpMakeDirectories(parent);
    (void)mkdir(folder, 0700);
    struct stat status;
    if (lstat(folder, &status) != 0 || !S_ISDIR(status.st_mode) || status.st_uid != geteuid())
        return "";
    if ((status.st_mode & 0777) != 0700 && chmod(folder, 0700) != 0)
        return "";
    return folder;
}

XpString GetProgramPrefix()
{
    std::array<char, PATH_MAX> path;
    const ssize_t length = readlink("/proc/self/exe", path.data(), path.size());
    const std::string_view program(path.data(), size_t(length > 0 ? length : 0));
    return XpGetDirectory(XpGetDirectory(XpString(program)));
}

XpString GetResourceFolder()
{
    const char* folder = std::getenv("LUVARA_RESOURCES");
    return folder && *folder ? XpString(folder) : XpJoinPath(GetProgramPrefix(), "share/luvara");
}

XpString GetFolder(int32_t number)
{
    for (const UserFolder& folder : userFolders)
        if (folder.number == number)
            return FindUserFolder(folder);
    return number == XpSpecialFolderPreferences ? GetConfigFolder() : GetHome();
}

} // namespace

XpString XpGetSpecialFolder(int32_t number, bool create)
{
    if (number == XpSpecialFolderTemporary)
        return MakeTemporaryFolder();
    if (number == XpSpecialFolderResources)
        return GetResourceFolder();
    if (number == XpSpecialFolderBundle)
        return GetProgramPrefix();
    XpString folder = GetFolder(number);
    if (!create || XpIsDirectory(folder))
        return folder;
    (void)XpMakeDirectories(folder); // another program may have been faster: only the folder counts
    return XpIsDirectory(folder) ? folder : XpString();
}

XpString XpGetResourcePath(const XpString& name)
{
    const XpString folder = GetResourceFolder();
    for (const XpString& language : {XpGetLocale().language, XpString(), XpString("en")}) {
        XpString path = XpJoinPath(XpJoinPath(folder, language), XpGetFileName(name));
        if (XpIsFile(path))
            return path;
    }
    return "";
}

std::vector<XpString> XpGetDataFolders()
{
    std::vector<XpString> folders{GetBaseFolder("XDG_DATA_HOME", ".local/share")};
    const char* system = std::getenv("XDG_DATA_DIRS");
    std::istringstream list(system && *system ? system : "/usr/local/share:/usr/share");
    for (std::string folder; std::getline(list, folder, ':');) {
        if (folder.starts_with('/'))
            folders.push_back(folder.c_str());
    }
    return folders;
}

XpString XpGetSettingsFolder()
{
    XpString folder = XpGetSpecialFolder(XpSpecialFolderHome, false) + "/Luvara/Settings";
    (void)XpMakeDirectories(folder);
    return folder;
}

XpString XpGetPreferencePath(bool create)
{
    XpString folder = XpJoinPath(XpGetSpecialFolder(XpSpecialFolderPreferences, false), "Luvara");
    if (create)
        (void)XpMakeDirectories(folder);
    return folder;
}

XpString XpToHFSPath(const XpString& path)
{
    return XpIsFile(path) || XpIsDirectory(path) ? path : XpString();
}

XpString XpToPOSIXPath(const XpString& text)
{
    const bool isInHome = text == "~" || text.GetView().starts_with("~/");
    return isInHome ? XpGetSpecialFolder(XpSpecialFolderHome, false) + text.Right(text.GetLength() - 1)
                    : text;
}

XpString XpToFullPath(const XpString& text, const XpString& folder)
{
    if (text.IsEmpty())
        return text;
    const std::filesystem::path path = std::filesystem::path(folder.c_str()) / XpToPOSIXPath(text).c_str();
    XpString full = path.lexically_normal().c_str();
    if (full.GetLength() > 1)
        XpRemoveTrailingSlash(full);
    return full;
}

XpString XpGetHFSFileName(const XpString& path)
{
    return XpGetFileName(XpToHFSPath(path));
}

XpString XpNormalizeSpecialFolderPrefix(const XpString& path)
{
    return path;
}
