#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <fcntl.h>

// Keeps the volume of a folder mounted while something is written there. Otherwise, the new files could land
// in the empty folder at which the volume was mounted.
class XpFolderHold
{
public:
    explicit XpFolderHold(const XpString& folder) : m_folder(open(folder, O_PATH | O_DIRECTORY | O_CLOEXEC))
    {
    }

private:
    const Descriptor m_folder;
};
