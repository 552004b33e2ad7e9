#include "XpFilePlace.h"

#include "Descriptor.h"
#include "FolderList.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <cwctype>
#include <fcntl.h>
#include <string>

namespace {

// Without letter case; empty for bytes that are no text.
std::wstring Fold(const XpString& path)
{
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", locale_t());
    if (!unicode)
        return {};
    const locale_t previous = uselocale(unicode);
    std::wstring text(size_t(path.GetLength()), L'\0');
    const size_t length = std::mbstowcs(text.data(), path, text.size());
    uselocale(previous);
    text.resize(length <= text.size() ? length : 0);
    std::ranges::transform(text, text.begin(), [](wchar_t letter) { return towupper_l(letter, unicode); });
    return text;
}

bool IsListed(const XpString& folder, std::string_view name)
{
    const Descriptor descriptor(open(folder, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const auto entries = descriptor.IsOpen() ? ListFolder(descriptor) : std::nullopt;
    return entries && std::ranges::any_of(
                          *entries, [&](const FolderEntry& entry) { return entry.name.GetView() == name; });
}

bool IsSameSpelling(const XpString& a, const XpString& b)
{
    if (a == b)
        return true;
    const std::wstring folded = a.GetLength() == b.GetLength() ? Fold(a) : std::wstring();
    if (folded.empty() || folded != Fold(b) || !XpGetFileNumber(a) || !XpGetFileNumber(b))
        return false;
    // Both are there. Where the volume tells them apart, their folder lists both.
    for (xpint32 start = 0; start < a.GetLength();) {
        const xpint32 slash = a.Find('/', start);
        const xpint32 end = slash < 0 ? a.GetLength() : slash;
        const std::string_view one = a.GetView().substr(size_t(start), size_t(end - start));
        const std::string_view other = b.GetView().substr(size_t(start), size_t(end - start));
        if (one != other && IsListed(a.Left(start), one) && IsListed(a.Left(start), other))
            return false;
        start = end + 1;
    }
    return true;
}

// Whether the folder still has the number that it had. Once another memory card has come, that may belong to
// another folder.
bool IsFolderThere(const XpFilePlace& place)
{
    return place.folder && place.folder == XpGetFileNumber(XpGetDirectory(place.path));
}

} // namespace

XpFilePlace::XpFilePlace(const XpString& wanted)
    : path(XpFollowLinks(wanted)), folder(XpGetFileNumber(XpGetDirectory(path)))
{
}

bool XpIsSamePlace(const XpFilePlace& a, const XpFilePlace& b)
{
    const bool isAlike = a.folder == b.folder && XpGetFileName(a.path) == XpGetFileName(b.path);
    return IsSameSpelling(a.path, b.path) || (isAlike && IsFolderThere(a) && IsFolderThere(b));
}
