#include "ConvertedFile.h"

#include "PNX10toKT2Converter.h"
#include "XpTempFile.h"

namespace quor_velmic {

WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted, bool* isCutOff)
{
    XpTempFile file;
    if (file.CreateInMemory() != XpOK)
        return WriterNoMemory;
    PNX10toKT2Converter converter;
    if (const WriterResult result = converter.Convert(source, file.GetPath()))
        return result;
    if (isCutOff)
        *isCutOff = converter.IsCutOff();
    converted.reset(fopen(file.GetPath(), "rbe"));
    return converted ? WriterDone : WriterNotWritten;
}

} // namespace quor_velmic
