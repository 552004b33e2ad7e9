#include "ListFolderFiles.h"

#include "XpDir.h"
#include "XpFileQueries.h"
#include "XpFileType.h"

bool IsBrowsedFile(const XpString& path)
{
    if (XpIsHiddenName(path))
        return false;
    // First-generation raw files (".KTF") are opened, but not browsed.
    switch (XpGetFileTypeCode(path)) {
    case XpFileTypePNX:
    case XpFileTypeKT2:
    case XpFileTypeJpeg:
    case XpFileTypeTiff:
        return true;
    default:
        return false;
    }
}

std::optional<std::vector<XpString>> ListFolderFiles(const XpString& folder)
{
    XpDir entries(folder);
    if (entries.BeginEnum(XpDirEnumFiles, "") != XpOK)
        return {};
    std::vector<XpString> paths;
    while (const XpSharedPtr<XpAbstractFSObj> entry = entries.GetNextEntry()) {
        const XpString path = entry->GetFullPath();
        if (IsBrowsedFile(path))
            paths.push_back(path);
    }
    return paths;
}
