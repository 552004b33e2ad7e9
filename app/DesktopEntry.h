#pragma once

#include "XpString.h"

#include <optional>
#include <vector>

class BfConfiguration;

// An application as the desktop knows it: the content of its ".desktop" file, in the user's language.
struct DesktopEntry
{
    XpString path;
    XpString name;
    XpString icon; // a name in the desktop's icon theme, or a path; may be empty
    bool isHidden; // from menus
    std::vector<XpString> categories;
    std::vector<XpString> types; // of the files that it opens: "image/tiff"
    // The executable and its arguments, with the places for files still in them: "%f".
    std::vector<XpString> command;

    // Nothing when the path names no application that can be started.
    static std::optional<DesktopEntry> Read(const XpString& path);
    // The installed applications that open JPEG or TIFF files, sorted by name. This program isn't among them.
    static std::vector<DesktopEntry> FindPictureApplications();

    bool TakesSeveralFiles() const;
    // The command with the files in their place; only the first, unless TakesSeveralFiles. `files` must not
    // be empty.
    std::vector<XpString> MakeCommand(const std::vector<XpString>& files) const;
};

// The commands that start a registered application with some files: one for all, or one for each if it takes
// only one. `program` is the path of a desktop entry or of an executable. Nothing goes through a shell. Empty
// when it can't be started.
std::vector<std::vector<XpString>> MakeStartCommands(const XpString& program,
                                                     const std::vector<XpString>& files);

// Registers up to three installed picture editors, but only once for each user. Returns whether it has
// registered any: the configuration must be saved then, since there is no second search.
bool RegisterInstalledEditors(BfConfiguration& configuration);
