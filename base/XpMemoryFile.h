#pragma once

#include "XpAbstractFile.h"

#include <cstdlib>
#include <ctime>
#include <limits>
#include <memory>

// A file in memory: a block of bytes that grows as it is written. It can also read and write a block of
// the caller's in place; when that becomes too small, the file goes on with a copy of its own.
//
// A read that reaches past the end succeeds with fewer bytes; one that starts at the end or behind it fails.
class XpMemoryFile : public XpAbstractFile
{
public:
    XpMemoryFile();
    // As Attach.
    XpMemoryFile(char* data, int64_t size, bool owned);
    XpMemoryFile(const XpMemoryFile&) = delete;
    XpMemoryFile& operator=(const XpMemoryFile&) = delete;

    XpString GetVisibleName() const override;
    int64_t GetSize() override { return m_size; }
    XpResult GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access) override;
    bool IsReadOnly() const override { return false; }
    bool IsHidden() const override { return false; }

    // A file in memory is always open. This empties it if the flags ask for writing in any way (XpOpenChange,
    // too); otherwise, the data and the position stay.
    XpResult Open(int32_t flags, int32_t lockMode = XpNoLock) override;
    XpResult Close() override;
    XpResult Read(void* buffer, int64_t length, int64_t* count = nullptr) override;
    XpResult Write(const void* data, int64_t length, int64_t* count = nullptr) override;
    XpResult Flush() override { return XpOK; }
    // The position may lie past the end; writing there fills the gap with zeros.
    XpResult Seek(int64_t offset, int32_t from = XpSeekFromStart) override;
    int64_t Tell() override { return m_position; }
    XpResult SetLength(int64_t length) override;

    char* GetBuffer() { return m_block; }
    // Makes a block the content of the file. With `owned`, the block must come from malloc, and the file
    // frees it. The position stays, and an earlier block is now the caller's to free.
    XpResult Attach(char* data, int64_t size, bool owned);
    // Leaves the file empty and returns the caller's block, or null when the block was the file's own.
    char* Detach();
    // Forgets the block without freeing it.
    void Reset();
    // The size of the block that holds the given number of bytes.
    static constexpr int64_t ceilMemSize(int64_t size) { return size - size % blockStep + blockStep; }

private:
    static constexpr int64_t blockStep = 65536;

    static constexpr int64_t largestSize = std::numeric_limits<int64_t>::max() - blockStep;
    struct Free
    {
        void operator()(char* block) const { std::free(block); }
    };

    bool Reallocate(int64_t size);

    char* m_block = nullptr;
    std::unique_ptr<char, Free> m_own; // the block, unless it is the caller's
    int64_t m_size = 0;
    int64_t m_capacity = 0;
    int64_t m_position = 0;
    time_t m_created;
    time_t m_modified;
    time_t m_accessed;
};
