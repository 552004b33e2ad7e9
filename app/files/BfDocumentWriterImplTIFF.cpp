#include "BfDocumentWriterImplTIFF.h"

XpResult BfDocumentWriterImplTIFF::Write()
{
    const bfPixmapType type = m_bitsPerSample == 8 ? BF_PIXMAP_RGB8 : BF_PIXMAP_RGB16;
    return WritePicture(type, [this](const BfPictureFile& picture) {
        return BfWriteTiffFile(GetPath(), picture, m_bitsPerSample, this);
    });
}
