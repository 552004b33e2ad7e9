#include "XpMemoryFile.h"

#include "XpDateTime.h"

#include <algorithm>
#include <cstring>

XpMemoryFile::XpMemoryFile()
{
    Reset();
}

XpMemoryFile::XpMemoryFile(char* data, int64_t size, bool owned) : XpMemoryFile()
{
    (void)Attach(data, size, owned);
}

XpString XpMemoryFile::GetVisibleName() const
{
    XpString name;
    name.Format("Memory File(%32p)", static_cast<void*>(m_block));
    return name;
}

XpResult XpMemoryFile::GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access)
{
    if (creation)
        *creation = XpDateTime(m_created);
    if (modification)
        *modification = XpDateTime(m_modified);
    if (access)
        *access = XpDateTime(m_accessed);
    return XpOK;
}

XpResult XpMemoryFile::Open(int32_t flags, int32_t)
{
    m_created = m_modified = m_accessed = std::time(nullptr);
    if (flags & XpOpenWrite)
        (void)SetLength(0); // fails without a block, and then there is nothing to cut
    return XpOK;
}

XpResult XpMemoryFile::Close()
{
    m_accessed = std::time(nullptr);
    return XpOK;
}

XpResult XpMemoryFile::Read(void* buffer, int64_t length, int64_t* count)
{
    if (length < 0)
        return XpErrFileInvalidArg;
    const int64_t available = std::max<int64_t>(m_size - m_position, 0);
    const int64_t moved = std::min(length, available);
    if (count)
        *count = moved;
    if (available == 0)
        return XpErrFileEndOfFile;
    if (moved > 0)
        std::memcpy(buffer, m_block + m_position, size_t(moved));
    m_position += moved;
    m_accessed = std::time(nullptr);
    return XpOK;
}

XpResult XpMemoryFile::Write(const void* data, int64_t length, int64_t* count)
{
    if (length < 0)
        return XpErrFileInvalidArg;
    if (count)
        *count = 0;
    if (length > largestSize - m_position)
        return XpErrFileDiskFull;
    const int64_t end = m_position + length;
    if ((!m_block || end > m_capacity) && !Reallocate(end))
        return XpErrFileDiskFull;
    if (m_position > m_size)
        std::memset(m_block + m_size, 0, size_t(m_position - m_size));
    if (length > 0)
        std::memcpy(m_block + m_position, data, size_t(length));
    m_position = end;
    m_size = std::max(m_size, end);
    m_modified = m_accessed = std::time(nullptr);
    if (count)
        *count = length;
    return XpOK;
}

XpResult XpMemoryFile::Seek(int64_t offset, int32_t from)
{
    const int64_t base = from == XpSeekFromStart ? 0 : from == XpSeekFromEnd ? m_size : m_position;
    int64_t position = 0;
    if (__builtin_add_overflow(base, offset, &position) || position < 0)
        return XpErrFileInvalidArg;
    m_position = position;
    m_accessed = std::time(nullptr);
    return XpOK;
}

XpResult XpMemoryFile::SetLength(int64_t length)
{
    if (!m_block)
        return XpErrFileNotOpen;
    if (length < 0)
        return XpErrFileInvalidArg;
    const bool fitsCallersBlock = !m_own && length <= m_capacity;
    if (!fitsCallersBlock && (length > largestSize || !Reallocate(length)))
        return XpErrNoMemory;
    if (length > m_size)
        std::memset(m_block + m_size, 0, size_t(length - m_size));
    m_size = length;
    m_position = std::min(m_position, length);
    m_modified = m_accessed = std::time(nullptr);
    return XpOK;
}

XpResult XpMemoryFile::Attach(char* data, int64_t size, bool owned)
{
    (void)m_own.release();
    if (owned)
        m_own.reset(data);
    m_block = data;
    m_size = m_capacity = size;
    return XpOK;
}

char* XpMemoryFile::Detach()
{
    char* callersBlock = m_own ? nullptr : m_block;
    m_own.reset();
    Reset();
    return callersBlock;
}

void XpMemoryFile::Reset()
{
    (void)m_own.release();
    m_block = nullptr;
    m_size = m_capacity = m_position = 0;
    m_created = m_modified = m_accessed = std::time(nullptr);
}

// Makes room for `size` bytes. A block of the caller's stays as it is: its data are copied into a new one.
bool XpMemoryFile::Reallocate(int64_t size)
{
    const int64_t capacity = ceilMemSize(size);
    char* block = static_cast<char*>(std::realloc(m_own.get(), size_t(capacity)));
    if (!block)
        return false;
    if (!m_own && m_block)
        std::memcpy(block, m_block, size_t(std::min(m_size, size)));
    (void)m_own.release();
    m_own.reset(block);
    m_block = block;
    m_capacity = capacity;
    return true;
}
