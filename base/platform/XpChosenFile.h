#pragma once

#include "XpString.h"

// A file that the user has chosen, for work that may begin later. Memory cards often use the same names and
// are mounted at the same path: by then, the path may lead to a file on another card, and IsThere tells so.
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
    // Whether the chosen file is still at its path. Also true when another program has changed or replaced
    // it. Asks the disk.
    bool IsThere() const;

private:
    XpString m_path;
    XpString m_folderMark;
};
