#include "XpTextFile.h"

#include "XpFile.h"
#include "XpFileQueries.h"

std::string XpReadTextFile(const XpString& path, int64_t mostBytes)
{
    XpFile file;
    if (XpIsPipeOrDevice(path) || file.Open(path, XpOpenRead) != XpOK)
        return {};
    std::string text(size_t(std::min(file.GetSize(), mostBytes)), '\0');
    return file.ReadExact(text.data(), int64_t(text.size())) == XpOK ? text : std::string();
}
