#pragma once

#include "XpAbstractFSObj.h"

#include <algorithm>
#include <array>
#include <bit>

enum XpByteOrder : int32_t
{
    XpByteOrderBigEndian = 1,    // "MM"
    XpByteOrderLittleEndian = 2, // "II"
    XpByteOrderKeep = 3,         // leave the file's order as it is
};

enum XpOpenFlags : int32_t
{
    XpOpenRead = 1,      // an existing file
    XpOpenWrite = 2,     // created or emptied first
    XpOpenUpdate = 3,    // read and write; created when missing
    XpOpenChange = 0x43, // read and write an existing file
    XpOpenText = 0x10,   // changes nothing on this system
    XpOpenNew = 0x20,    // with XpOpenWrite or XpOpenUpdate: fails if anything has the name, even a link
    XpOpenOwn = 0xA0,    // the same, for this user alone
};

enum XpLockMode : int32_t
{
    XpLockFile = 0, // take the file's lock, and wait while somebody else has it
    XpNoLock = 2,
};

enum XpSeekFrom : int32_t
{
    XpSeekFromStart = 0,
    XpSeekFromHere = 1,
    XpSeekFromEnd = 2,
};

// A stream of bytes, on disk (XpFile) or in memory (XpMemoryFile), with numbers read and written in the
// byte order of the file. One file is used by one thread at a time.
//
// Writers test the result of Close or Flush too: that is where a full disk may first show.
class XpAbstractFile : public XpAbstractFSObj
{
public:
    virtual XpResult Open(int32_t flags, int32_t lockMode = XpNoLock) = 0;
    virtual XpResult Close() = 0;
    // Both move the position by the bytes transferred and store their number in *count, if given.
    // A read may succeed with fewer bytes than asked for: see ReadExact.
    virtual XpResult Read(void* buffer, int64_t length, int64_t* count = nullptr) = 0;
    virtual XpResult Write(const void* data, int64_t length, int64_t* count = nullptr) = 0;
    XpResult WriteFlush(const void* data, int64_t length, int64_t* count = nullptr);
    virtual XpResult Flush() = 0;
    virtual XpResult Seek(int64_t offset, int32_t from = XpSeekFromStart) = 0;
    virtual int64_t Tell() = 0;
    // Cuts the file, or extends it with zeros.
    virtual XpResult SetLength(int64_t length) = 0;

    bool IsFile() const override { return true; }
    bool IsDir() const override { return false; }

    // Fails unless all of the length bytes could be read: XpErrFileEndOfFile when the file ends before.
    XpResult ReadExact(void* buffer, int64_t length);
    // Whether any part of the file couldn't be read since it was opened; reading behind its end doesn't
    // count. If so, what wasn't found in the file may be there all the same.
    virtual bool HasReadError() const { return false; }

    // The byte order given to one of these stays the file's order for all that follow. Without any, numbers
    // are big-endian. A read that fails leaves the value as it was.
    XpResult ReadInt8(int8_t* value) { return ReadExact(value, 1); }
    XpResult ReadUInt8(uint8_t* value) { return ReadExact(value, 1); }
    XpResult ReadInt16(int16_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult ReadUInt16(uint16_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult ReadInt32(int32_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult ReadUInt32(uint32_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult ReadInt64(int64_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult ReadUInt64(uint64_t* value, int32_t byteOrder) { return ReadNumber(value, byteOrder); }
    XpResult WriteInt8(int8_t value) { return Write(&value, 1); }
    XpResult WriteUInt8(uint8_t value) { return Write(&value, 1); }
    XpResult WriteInt16(int16_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }
    XpResult WriteUInt16(uint16_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }
    XpResult WriteInt32(int32_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }
    XpResult WriteUInt32(uint32_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }
    XpResult WriteInt64(int64_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }
    XpResult WriteUInt64(uint64_t value, int32_t byteOrder) { return WriteNumber(value, byteOrder); }

    // XpErrGeneric for anything that is no XpByteOrder; the order then stays.
    XpResult SetByteOrder(int32_t byteOrder);

private:
    template <class T>
    T InFileOrder(T value) const;
    template <class T>
    XpResult ReadNumber(T* value, int32_t byteOrder);
    template <class T>
    XpResult WriteNumber(T value, int32_t byteOrder);

    static constexpr int32_t machineOrder =
        std::endian::native == std::endian::little ? XpByteOrderLittleEndian : XpByteOrderBigEndian;
    int32_t m_byteOrder = XpByteOrderBigEndian;
};

template <class T>
T XpAbstractFile::InFileOrder(T value) const
{
    if (m_byteOrder == machineOrder)
        return value;
    auto bytes = std::bit_cast<std::array<uint8_t, sizeof(T)>>(value);
    std::ranges::reverse(bytes);
    return std::bit_cast<T>(bytes);
}

template <class T>
XpResult XpAbstractFile::ReadNumber(T* value, int32_t byteOrder)
{
    (void)SetByteOrder(byteOrder);
    T stored;
    const XpResult result = ReadExact(&stored, sizeof(T));
    if (result == XpOK)
        *value = InFileOrder(stored);
    return result;
}

template <class T>
XpResult XpAbstractFile::WriteNumber(T value, int32_t byteOrder)
{
    (void)SetByteOrder(byteOrder);
    value = InFileOrder(value);
    return Write(&value, sizeof(T));
}
