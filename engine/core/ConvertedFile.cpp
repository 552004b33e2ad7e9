#include "ConvertedFile.h"

#include "PNX10toKT2Converter.h"
#include "XpTempFile.h"

#include <unistd.h>

namespace quor_velmic {

bool IsFirstGeneration(std::string_view software)
{
    return software.starts_with("KPRX-B200 v");
}

FileHandle OpenConverted(FILE* source)
{
    XpString path;
    if (XpMakeTempFile({}, &path) != XpOK)
        return nullptr;
    FileHandle converted;
    if (PNX10toKT2Converter().Convert(source, path) == 0)
        converted.reset(fopen(path, "rb"));
    unlink(path);
    return converted;
}

} // namespace quor_velmic
