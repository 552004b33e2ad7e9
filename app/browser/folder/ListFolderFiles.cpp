#include "ListFolderFiles.h"

#include "XpDir.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <algorithm>

namespace {

// First-generation raw files (".KTF") are opened, but not browsed.
constexpr const char* extensions[] = {".PNX", ".KT2", ".JPG", ".JPEG", ".JPE", ".JFIF", ".TIFF", ".TIF"};

} // namespace

bool IsBrowsedFile(const XpString& path)
{
    const XpString extension = XpGetExtension(path);
    return !XpIsHiddenName(path) && std::ranges::any_of(extensions, [&](const char* shown) {
        return extension.CompareNoCase(shown) == 0;
    });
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
