#include "VmSourceFile.h"

namespace quor_velmic {

XpResult VmSourceFile::Read(void* buffer, int64_t length, int64_t* count)
{
    if (m_stop.stop_requested())
        return XpErrCancelled;
    const size_t read = fread(buffer, 1, size_t(length), m_file);
    if (count)
        *count = int64_t(read);
    return read == size_t(length) ? XpOK : ferror(m_file) ? XpErrFileRead : XpErrFileEndOfFile;
}

XpResult VmSourceFile::Seek(int64_t offset, int32_t from)
{
    return fseeko(m_file, offset, from) == 0 ? XpOK : XpErrFileInvalidArg;
}

int64_t VmSourceFile::GetSize()
{
    const off_t position = ftello(m_file);
    if (fseeko(m_file, 0, SEEK_END) != 0)
        return -1;
    const off_t size = ftello(m_file);
    return fseeko(m_file, position, SEEK_SET) == 0 ? size : -1;
}

} // namespace quor_velmic
