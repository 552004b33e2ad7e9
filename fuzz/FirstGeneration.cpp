// Reads the input as a first-generation raw file, and converts it to nowhere.

#include "MemoryFile.h"
#include "PNX10toKT2Converter.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size)
{
    if (size == 0)
        return 0;
    const MemoryFile file({input, input + size});
    (void)quor_velmic::PNX10toKT2Converter().Convert(file.Get(), "/dev/null");
    return 0;
}
