#include "BcSwapFolder.h"

#include "XpDir.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpImageIoJpeg.h"
#include "XpJpegWriter.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"
#include "XpTempFile.h"

namespace {

constexpr int quality = 90;
constexpr const char* extension = ".jpg";

XpResult WriteJpeg(XpAbstractFile* file, const XpPixmapNSImageRGBA8& pixmap)
{
    XpJpegWriter writer(file);
    XpResult result = writer.Start(XpJpegInput::RGBX, pixmap.width, pixmap.height, quality);
    for (xpint32 y = 0; y < pixmap.height && result == XpOK; ++y)
        result = writer.WriteRow(pixmap.Row(y));
    return result == XpOK ? writer.Finish() : result;
}

} // namespace

BcSwapFolder::~BcSwapFolder()
{
    if (m_path.IsEmpty())
        return;
    Empty();
    (void)XpRemoveEmptyDirectory(m_path);
}

bool BcSwapFolder::Open()
{
    const XpString temporary = XpGetSpecialFolder(XpSpecialFolderTemporary, true);
    if (temporary.IsEmpty())
        return false;
    const XpString place = XpJoinPath(temporary, "Cache");
    XpDir others(place);
    (void)others.BeginEnum(XpDirEnumDirectories, "");
    while (const XpSharedPtr<XpAbstractFSObj> other = others.GetNextEntry()) {
        BcSwapFolder left; // removes the folder at the end of the scope, if its program is dead
        if (left.Lock(temporary, other->GetFullPath()) == XpOK)
            left.m_path = other->GetFullPath();
    }
    const XpString path = MakeTempPath(place);
    (void)Lock(temporary, path); // if it fails, others may empty the folder, and pictures are made anew
    if (XpMakeDirectories(path) != XpOK)
        return false;
    m_path = path;
    return true;
}

// The lock's file lies beside the folders, so that several computers that share a home all see it.
XpResult BcSwapFolder::Lock(const XpString& temporary, const XpString& path)
{
    m_lock = std::make_unique<XpProcessLock>("Cache-" + XpGetFileName(path), temporary);
    return m_lock->Lock(false);
}

// Removes the pictures. Whatever else somebody may have put there stays.
void BcSwapFolder::Empty()
{
    XpDir files(m_path);
    if (files.BeginEnum(XpDirEnumFiles | XpDirEnumEnd, extension) != XpOK)
        return;
    while (const XpSharedPtr<XpAbstractFSObj> file = files.GetNextEntry())
        (void)XpUnlink(file->GetFullPath());
}

int64_t BcSwapFolder::Write(uint32_t number, const XpPixmapNSImageRGBA8& pixmap)
{
    XpFile file(GetPath(number));
    XpResult result = file.Open(XpOpenWrite);
    if (result == XpOK)
        result = WriteJpeg(&file, pixmap);
    const XpResult closed = file.Close();
    if (result == XpOK && closed == XpOK)
        return file.GetSize();
    Remove(number);
    return 0;
}

std::unique_ptr<XpPixmapNSImageRGBA8> BcSwapFolder::Read(uint32_t number) const
{
    return XpImageIoJpeg().Load(GetPath(number), 1, nullptr, true, true);
}

void BcSwapFolder::Remove(uint32_t number)
{
    (void)XpUnlink(GetPath(number));
}

XpString BcSwapFolder::GetPath(uint32_t number) const
{
    XpString name;
    name.Format("%u%s", number, extension);
    return XpJoinPath(m_path, name);
}
