#include "XpIniDict.h"
#include "XpMemoryFile.h"

#include <cstdlib>

// Settings travel between users: no file may do more than fail, and what was read can be written and
// read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    XpMemoryFile file;
    (void)file.Write(bytes, int64_t(size));
    XpIniDict root;
    if (root.LoadFromData(file) != XpOK)
        return 0;
    XpMemoryFile again;
    XpIniDict copy;
    if (root.SaveToData(again) != XpOK || copy.LoadFromData(again) != XpOK ||
        copy.GetKeys() != root.GetKeys())
        std::abort();
    return 0;
}
