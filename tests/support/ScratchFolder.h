#pragma once

#include "XpString.h"

#include <string>
#include <string_view>

// A new folder for the files of one test. It goes with all its content when the object goes. Every user
// may enter it, so that a child process that has given up root can.
class ScratchFolder
{
public:
    ScratchFolder();
    // On the volume of the given folder.
    explicit ScratchFolder(const char* parent);
    ~ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    const XpString& GetPath() const { return m_path; }
    // The path of an entry, which need not exist yet.
    XpString operator/(const char* name) const { return m_path + "/" + name; }

    // Writes a file, with the folders it needs, and returns its path.
    XpString Write(const char* name, std::string_view content) const;
    // Each gets the other's name, as when another memory card comes to the same place.
    void SwapFolders(const char* a, const char* b) const;
    // The names of all entries, in the folders below too, each followed by a blank.
    std::string List() const;

private:
    XpString m_path;
};

// All bytes of a file; empty when there is none.
std::string ReadWholeFile(const char* path);
