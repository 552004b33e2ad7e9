#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstdint>

class XpDateTime;

// A file or folder, with its name, size, times and attributes. A file in memory has an empty path. One object
// is used by one thread at a time.
class XpAbstractFSObj
{
public:
    virtual ~XpAbstractFSObj() = default;

    virtual XpResult SetFullPath(const XpString& path);
    virtual XpString GetFullPath() const { return m_path; }
    // The name to show to the user.
    virtual XpString GetVisibleName() const = 0;
    // In bytes; -1 when it cannot be found out.
    virtual int64_t GetSize() = 0;
    // Fills the times whose pointer is not null.
    virtual XpResult GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access) = 0;
    // Each of these is an invalid date when the object has no such time.
    virtual XpDateTime GetCreationTime();
    virtual XpDateTime GetModificationTime();
    virtual XpDateTime GetAccessTime();
    // No kind of file can do this: the answer is XpErrFileNotSupported.
    virtual XpResult SetFileTime(const XpDateTime* creation, const XpDateTime* modification,
                                 const XpDateTime* access);
    virtual bool IsReadOnly() const = 0;
    virtual bool IsHidden() const = 0;
    virtual bool IsFile() const = 0;
    virtual bool IsDir() const = 0;

protected:
    XpAbstractFSObj() = default;
    XpAbstractFSObj(const XpAbstractFSObj&) = default;
    XpAbstractFSObj& operator=(const XpAbstractFSObj&) = default;

private:
    XpString m_path;
};
