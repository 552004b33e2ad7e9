#include "LaunchFiles.h"

#include "BfDocSummary.h"
#include "BfDocumentManager.h"
#include "BfDocumentReader.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpPipe.h"
#include "XpStandardFolders.h"
#include "XpTextFile.h"

#include <charconv>
#include <string>

namespace {

constexpr int64_t largestFile = 8192;
constexpr std::string_view mark = "QMXLB:";
constexpr std::string_view versionKey = "Version=";

struct Request
{
    XpString picture; // empty when the file names none
    xpint32 version = -1;
};

bool IsPicture(std::string_view path)
{
    return path.starts_with('/') && XpIsFile(XpString(path)) && BfGetFileKind(XpString(path));
}

// Returns 3 for "Command=2&Version=3", and -1 when no version is named.
xpint32 FindVersion(std::string_view query)
{
    while (!query.empty()) {
        const std::string_view option = query.substr(0, query.find('&'));
        xpint32 version = -1;
        const char* const end = option.data() + option.size();
        if (option.starts_with(versionKey) &&
            std::from_chars(option.data() + versionKey.size(), end, version).ptr == end)
            return version;
        query.remove_prefix(std::min(option.size() + 1, query.size()));
    }
    return -1;
}

Request ReadRequest(const XpString& launchFile)
{
    const std::string text = XpReadTextFile(launchFile, largestFile);
    std::string_view rest(text);
    rest = rest.substr(0, rest.find_last_not_of(" \t\r\n") + 1);
    if (!rest.starts_with(mark))
        return {};
    rest.remove_prefix(mark.size());
    if (IsPicture(rest)) // a name may hold a question mark
        return {XpString(rest)};
    const size_t query = rest.rfind('?');
    if (query == std::string_view::npos || !IsPicture(rest.substr(0, query)))
        return {};
    return {XpString(rest.substr(0, query)), FindVersion(rest.substr(query + 1))};
}

} // namespace

XpString LaunchFiles::Resolve(const XpString& path)
{
    if (XpGetExtension(path).CompareNoCase(".lbx") != 0)
        return path;
    const Request request = ReadRequest(path);
    if (request.picture.IsEmpty())
        return path;
    m_pictures.insert(request.picture);
    if (request.version >= 0) {
        // A tab may know the file by another name.
        const XpSharedPtr<BfDocSummary> open = BfGetDocumentManager()->FindSummary(request.picture);
        gRequestedVersionByPath[open ? open->m_filePath : request.picture] = request.version;
    }
    return request.picture;
}

void LaunchFiles::ReportSaved(const XpString& path) const
{
    const XpString folder = XpGetSpecialFolder(XpSpecialFolderTemporary, false);
    if (!m_pictures.contains(path) || folder.IsEmpty())
        return;
    // Whoever listened may have gone.
    (void)XpSendToPipe(XpJoinPath(folder, "quorRawApp_Pipe"),
                       XpString(mark) + path + "?Command=2&Version=-1");
}
