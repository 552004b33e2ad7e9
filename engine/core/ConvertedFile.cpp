#include "ConvertedFile.h"

#include "PNX10toKT2Converter.h"
#include "XpTempFile.h"

#include <unistd.h>

namespace quor_velmic {

WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted)
{
    XpString path;
    if (XpMakeTempFile({}, &path) != XpOK)
        return WriterNotWritten;
    WriterResult result = PNX10toKT2Converter().Convert(source, path);
    if (result == WriterDone) {
        converted.reset(fopen(path, "rb"));
        if (!converted)
            result = WriterNotWritten;
    }
    unlink(path);
    return result;
}

} // namespace quor_velmic
