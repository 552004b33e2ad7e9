#include "XpAbstractFile.h"

XpResult XpAbstractFile::WriteFlush(const void* data, int64_t length, int64_t* count)
{
    const XpResult result = Write(data, length, count);
    return result != XpOK ? result : Flush();
}

XpResult XpAbstractFile::ReadExact(void* buffer, int64_t length)
{
    int64_t count = 0;
    const XpResult result = Read(buffer, length, &count);
    return result == XpOK && count != length ? XpErrFileEndOfFile : result;
}

XpResult XpAbstractFile::SetByteOrder(int32_t byteOrder)
{
    if (byteOrder == XpByteOrderKeep)
        return XpOK;
    if (byteOrder != XpByteOrderBigEndian && byteOrder != XpByteOrderLittleEndian)
        return XpErrGeneric;
    m_byteOrder = byteOrder;
    return XpOK;
}
