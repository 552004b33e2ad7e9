#pragma once

#include "XpAbstractFSObj.h"
#include "XpSharedPtr.h"

enum XpDirEnumFlags : int32_t
{
    XpDirEnumDirectories = 1,
    XpDirEnumFiles = 2,
    // How names are compared with the pattern: at most one of these. Letter case counts.
    XpDirEnumEqual = 0x100,
    XpDirEnumBegin = 0x200,
    XpDirEnumEnd = 0x400,
};

// A folder. An enumeration gives its entries one by one, without those of the folders below. There is only
// one at a time: GetSize and GetEntryCount end it.
class XpAbstractDir : public XpAbstractFSObj
{
public:
    virtual XpResult BeginEnum(int32_t flags, const XpString& pattern);
    // Empty at the end.
    virtual XpSharedPtr<XpAbstractFSObj> GetNextEntry() = 0;
    virtual XpResult EndEnum() = 0;

    // Of all files, also in the folders below.
    int64_t GetSize() override;
    // 0 for a folder that cannot be read.
    virtual int64_t GetEntryCount(bool recursive);
    virtual bool MatchEntry(bool isDir, const char* name) const;

    bool IsFile() const override { return false; }
    bool IsDir() const override { return true; }

private:
    int32_t m_flags = XpDirEnumDirectories | XpDirEnumFiles;
    XpString m_pattern;
};
