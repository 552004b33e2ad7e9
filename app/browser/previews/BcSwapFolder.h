#pragma once

#include "XpPixmap.h"
#include "XpProcessLock.h"
#include "XpString.h"

#include <memory>

// Keeps pictures of the grid on the disk, by number, in a folder that only this object uses. The folder
// exists from Open until the object is destroyed. One thread opens it and writes; any thread may read and
// remove what was written.
class BcSwapFolder
{
public:
    BcSwapFolder() = default;
    ~BcSwapFolder();
    BcSwapFolder(const BcSwapFolder&) = delete;
    BcSwapFolder& operator=(const BcSwapFolder&) = delete;

    // Creates the folder, and removes those of programs that crashed. False when there is no place for it.
    bool Open();
    // The number of bytes on the disk; 0, and no file, when it can't be written.
    int64_t Write(uint32_t number, const XpPixmapNSImageRGBA8& pixmap);
    std::unique_ptr<XpPixmapNSImageRGBA8> Read(uint32_t number) const; // null when it can't be read
    void Remove(uint32_t number);

private:
    XpResult Lock(const XpString& temporary, const XpString& path);
    XpString GetPath(uint32_t number) const;
    void Empty();

    std::unique_ptr<XpProcessLock> m_lock; // keeps other programs away
    XpString m_path;
};
