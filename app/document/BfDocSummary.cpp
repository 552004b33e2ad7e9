#include "BfDocSummary.h"

#include "XpFileRevision.h"
#include "XpFileType.h"
#include "XpPathText.h"

bfFileKind BfGetFileKind(const XpString& path)
{
    switch (XpGetFileTypeCode(path)) {
    case XpFileTypeKT2:
    case XpFileTypePNX:
        return BF_FILE_KIND_RAW;
    case XpFileTypeJpeg:
        return BF_FILE_KIND_JPEG;
    case XpFileTypeTiff:
        return BF_FILE_KIND_TIFF;
    default:
        return BF_FILE_KIND_NONE;
    }
}

BfDocSummary::BfDocSummary(const XpString& path)
    : m_fileKind(BfGetFileKind(path)), m_filePath(path), m_sourcePath(path), m_place(path),
      m_name(XpGetFileName(path)), m_origin(path)
{
    m_versionStack.SetOwner(this);
}

void BfDocSummary::ForgetEdits()
{
    m_bClosedBefore = false;
    m_commandHistory.Clear();
    m_bModified = false;
}

bool BfDocSummary::IsOutdated(const XpString& revision) const
{
    return !m_revision.IsEmpty() && !revision.IsEmpty() && !XpIsOwnChange(m_revision, revision);
}
