#include "ConvertedFile.h"

#include "PNX10toKT2Converter.h"
#include "XpTempFile.h"

namespace quor_velmic {

WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted)
{
    XpTempFile file;
    if (file.CreateInMemory() != XpOK)
        return WriterNoMemory;
    if (const WriterResult result = PNX10toKT2Converter().Convert(source, file.GetPath()))
        return result;
    converted.reset(fopen(file.GetPath(), "rbe"));
    return converted ? WriterDone : WriterNotWritten;
}

} // namespace quor_velmic
