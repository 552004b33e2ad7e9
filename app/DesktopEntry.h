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
    // What is installed and opens JPEG or TIFF files, in the order of the names. Not this program.
    static std::vector<DesktopEntry> FindPictureApplications();

    bool TakesSeveralFiles() const;
    // The command with the files in their place. There is at least one.
    std::vector<XpString> MakeCommand(const std::vector<XpString>& files) const;
};

// What starts a registered application with some files: one command for all, or one for each if it takes no
// more. `program` is the path of a desktop entry or of an executable. Nothing goes through a shell. Empty
// when it can't be started.
std::vector<std::vector<XpString>> MakeStartCommands(const XpString& program,
                                                     const std::vector<XpString>& files);

// Once in the life of an installation: registers up to three picture editors that are found on it. True when
// it has: whoever keeps the configuration saves it then, since there is no second search.
bool RegisterInstalledEditors(BfConfiguration& configuration);
