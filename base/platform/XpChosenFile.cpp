#include "XpChosenFile.h"

#include "XpFileQueries.h"
#include "XpPathText.h"

bool XpChosenFile::IsThere() const
{
    return XpIsFile(m_path) &&
           (m_folderMark.IsEmpty() || m_folderMark == XpGetFolderMark(XpGetDirectory(m_path)));
}
