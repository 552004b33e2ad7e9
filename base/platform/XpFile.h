#pragma once

#include "XpAbstractFile.h"

#include <memory>
#include <stop_token>

// A file on disk, of any size. Small reads and writes go through a block of 64 KiB, so that those of the tag
// readers don't cost a system call each. When Close succeeds, the disk has all changes to an existing file
// (XpOpenChange).
//
// Some servers don't let a file be changed in place. Then a copy on this computer is changed, and Close
// replaces the file by it: only the result of Close tells whether that has worked. Files that a server or
// camera can only send from start to end are read from a copy, too.
class XpFile : public XpAbstractFile
{
public:
    XpFile();
    explicit XpFile(const XpString& path);
    XpFile(const XpString& path, int32_t byteOrder);
    XpFile(const XpFile&) = delete;
    XpFile& operator=(const XpFile&) = delete;
    // Closes the file and ignores errors. After writing, call Close instead.
    ~XpFile() override;

    // Both close the file first. Flags are of XpOpenFlags, lock modes of XpLockMode.
    XpResult Open(const XpString& path, int32_t flags, int32_t lockMode = XpNoLock);
    XpResult SetPath(const XpString& path);
    XpString GetPath() const { return GetFullPath(); }
    // Read returns XpErrCancelled once this token asks for a stop.
    void SetStop(const std::stop_token& stop) { m_stop = stop; }

    XpString GetVisibleName() const override;
    int64_t GetSize() override;
    // The creation time is that of the last change to the file or its attributes.
    XpResult GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access) override;
    bool IsReadOnly() const override;
    bool IsHidden() const override;

    XpResult Open(int32_t flags, int32_t lockMode = XpNoLock) override;
    XpResult Close() override;
    XpResult Read(void* buffer, int64_t length, int64_t* count = nullptr) override;
    bool HasReadError() const override { return m_hasReadError; }
    XpResult Write(const void* data, int64_t length, int64_t* count = nullptr) override;
    XpResult Flush() override;
    XpResult Seek(int64_t offset, int32_t from = XpSeekFromStart) override;
    // -1 while the file is closed.
    int64_t Tell() override;
    // Also for a file that is not open.
    XpResult SetLength(int64_t length) override;

private:
    class Copy;

    XpResult ErrorResult(int errorNumber, XpResult otherwise) const;
    bool GoOnInCopy();
    bool MoveDiskPosition(int64_t position);
    int64_t ReadFromDisk(char* buffer, int64_t length, int64_t position);
    int64_t WriteToDisk(const char* data, int64_t length, int64_t position);
    bool WriteBlock();

    std::stop_token m_stop;
    int m_descriptor = -1;
    int32_t m_flags = 0;
    int64_t m_position = 0;
    int64_t m_diskPosition = 0; // the descriptor's own position, where the system reads or writes next
    bool m_hasReadError = false;
    std::unique_ptr<Copy> m_copy;
    int64_t m_writtenLength = -1; // how long the file must at least be when it's closed; -1 before a change

    // A part of the file: read from the disk or, while m_unwritten is true, still to be written to it.
    std::unique_ptr<char[]> m_block;
    int64_t m_blockStart = 0;
    int64_t m_blockLength = 0;
    bool m_unwritten = false;
};
