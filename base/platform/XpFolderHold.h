#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <fcntl.h>

// Keeps the volume of a folder mounted while something is written there that must not land in the empty
// folder below it.
class XpFolderHold
{
public:
    explicit XpFolderHold(const XpString& folder) : m_folder(open(folder, O_PATH | O_DIRECTORY | O_CLOEXEC))
    {
    }

private:
    const Descriptor m_folder;
};
