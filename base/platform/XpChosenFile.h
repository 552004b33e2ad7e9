#pragma once

#include "XpString.h"

// The path of a file that the user has chosen, for whatever comes to the file later. All memory cards have
// the same names, and come to the same place: by then, it may be the path of another card's file.
class XpChosenFile
{
public:
    XpChosenFile() = default;
    // `folderMark` is what XpGetFolderMark said of its folder when the file was chosen. Without it, every
    // file at the path is the chosen one.
    XpChosenFile(XpString path, XpString folderMark = {})
        : m_path(std::move(path)), m_folderMark(std::move(folderMark))
    {
    }
    XpChosenFile(const char* path) : m_path(path) {}

    const XpString& GetPath() const { return m_path; }
    operator const XpString&() const { return m_path; }
    // Also when another program has changed it, or has put a new file into its place. Asks the disk.
    bool IsThere() const;

private:
    XpString m_path;
    XpString m_folderMark;
};
