#pragma once

#include "FolderList.h"
#include "XpAbstractDir.h"

// A folder on disk. An enumeration gives its entries sorted by name, hidden ones too, as they were when it
// began, so that they can be deleted or renamed meanwhile. Pipes, devices and links to folders are left out.
class XpDir : public XpAbstractDir
{
public:
    explicit XpDir(const XpString& path);

    XpString GetVisibleName() const override;
    XpResult GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access) override;
    bool IsReadOnly() const override;
    bool IsHidden() const override;

    // XpErrNoMemory when the folder is missing or cannot be read.
    XpResult BeginEnum(int32_t flags, const XpString& pattern) override;
    XpSharedPtr<XpAbstractFSObj> GetNextEntry() override;
    XpResult EndEnum() override;

private:
    std::optional<std::vector<FolderEntry>> m_entries; // while an enumeration is open
    size_t m_next = 0;
};
