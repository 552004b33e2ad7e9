#include "XpFileType.h"

#include "XpPathText.h"

namespace {

struct Extension
{
    const char* text;
    XpFileType type;
};

constexpr Extension extensions[] = {
    {".jpg", XpFileTypeJpeg},   {".jpeg", XpFileTypeJpeg},  {".jpe", XpFileTypeJpeg},
    {".jfif", XpFileTypeJpeg},  {".thm", XpFileTypeThm},    {".kt2", XpFileTypeKT2},
    {".ktf", XpFileTypeKTF},    {".pnx", XpFileTypePNX},    {".qlb", XpFileTypeQLB},
    {".tiff", XpFileTypeTiff},  {".tif", XpFileTypeTiff},   {".gif", XpFileTypeGif},
    {".mpg", XpFileTypeMpeg},   {".mpeg", XpFileTypeMpeg},  {".m2p", XpFileTypeMpegTS},
    {".m2t", XpFileTypeMpegTS}, {".mts", XpFileTypeMpegTS}, {".m2ts", XpFileTypeMpegTS},
    {".mmv", XpFileTypeMmv},    {".mp4", XpFileTypeMp4},    {".avi", XpFileTypeAvi},
    {".wmv", XpFileTypeWmv},
};

} // namespace

XpFileType XpGetFileTypeCode(const XpString& path)
{
    const XpString extension = XpGetExtension(path);
    for (const Extension& known : extensions)
        if (extension.CompareNoCase(known.text) == 0)
            return known.type;
    return XpFileTypeOther;
}

std::vector<XpString> XpGetExtensions(XpFileType type)
{
    std::vector<XpString> found;
    for (const Extension& known : extensions)
        if (known.type == type)
            found.emplace_back(known.text);
    return found;
}

bool XpIsJpegPath(const XpString& path)
{
    const XpFileType type = XpGetFileTypeCode(path);
    return type == XpFileTypeJpeg || type == XpFileTypeThm;
}

bool XpIsTiffPath(const XpString& path)
{
    return XpGetFileTypeCode(path) == XpFileTypeTiff;
}

XpPictureKind XpGetPictureKind(const XpString& path)
{
    switch (XpGetFileTypeCode(path)) {
    case XpFileTypeJpeg:
    case XpFileTypeThm:
        return XpPictureKind::Jpeg;
    case XpFileTypeTiff:
        return XpPictureKind::Tiff;
    case XpFileTypeKTF:
    case XpFileTypeKT2:
    case XpFileTypeQLB:
    case XpFileTypePNX:
        return XpPictureKind::Raw;
    default:
        return XpPictureKind::None;
    }
}
