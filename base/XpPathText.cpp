#include "XpPathText.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>

namespace {

constexpr auto none = std::string_view::npos;

struct PathParts
{
    std::string_view directory;
    std::string_view title;
    std::string_view extension;
};

// A dot counts only behind the last separator.
PathParts Split(std::string_view path)
{
    const size_t slash = path.rfind('/');
    const size_t nameStart = slash == none ? 0 : slash + 1;
    const std::string_view name = path.substr(nameStart);
    const size_t dot = std::min(name.rfind('.'), name.size());
    return {path.substr(0, nameStart), name.substr(0, dot), name.substr(dot)};
}

PathParts SplitEntry(const XpString& path)
{
    std::string_view text = path.GetView();
    if (text.size() >= 2 && text.ends_with('/'))
        text.remove_suffix(1);
    return Split(text);
}

} // namespace

XpString XpGetExtension(const XpString& path)
{
    return XpString(Split(path.GetView()).extension);
}

void XpSplitPath(const XpString& path, XpString* directory, XpString* title, XpString* extension)
{
    const PathParts parts = SplitEntry(path);
    // An output may be the path itself, so all texts are taken first.
    const XpString texts[] = {XpString(parts.directory), XpString(parts.title), XpString(parts.extension)};
    XpString* const outputs[] = {directory, title, extension};
    for (size_t i = 0; i < std::size(texts); ++i)
        if (outputs[i])
            *outputs[i] = texts[i];
}

XpString XpGetFileTitle(const XpString& path)
{
    return XpString(SplitEntry(path).title);
}

XpString XpGetDirectory(const XpString& path)
{
    return XpString(SplitEntry(path).directory);
}

XpString XpGetFileName(const XpString& path)
{
    std::string_view text = path.GetView();
    while (text.ends_with('/'))
        text.remove_suffix(1);
    return XpString(text.substr(text.rfind('/') + 1)); // npos + 1 is 0
}

XpString XpJoinPath(const XpString& directory, const XpString& name)
{
    std::string path(directory.GetView());
    if (!path.empty() && !path.ends_with('/'))
        path += '/';
    std::string_view last = name.GetView();
    if (last.starts_with('/'))
        last.remove_prefix(1);
    path += last;
    return XpString(path);
}

void XpRemoveTrailingSlash(XpString& path)
{
    if (path.GetView().ends_with('/'))
        path = path.Left(path.GetLength() - 1);
}

XpString XpGetPathSeparator()
{
    return "/";
}

XpString XpGetHFSSeparator()
{
    return ":";
}

XpString XpGetInvalidFileNameChars()
{
    return XpGetPathSeparator();
}

bool XpIsValidFileName(const XpString& name)
{
    return name.Find('/') < 0;
}

XpString XpSwapPathSeparators(const XpString& path)
{
    std::string swapped(path.GetView());
    for (char& character : swapped) {
        if (character == '/')
            character = ':';
        else if (character == ':')
            character = '/';
    }
    return XpString(swapped);
}

XpString XpEscapePath(const XpString& path)
{
    constexpr std::string_view plainMarks = "/-_.~";
    XpString escaped;
    for (const char character : path.GetView()) {
        const auto byte = uint8_t(character);
        const bool isPlain =
            (byte < 128 && std::isalnum(byte)) || plainMarks.find(character) != plainMarks.npos;
        escaped.AppendFormat(isPlain ? "%c" : "%%%02X", byte);
    }
    return escaped;
}
