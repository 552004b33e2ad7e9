#include "BfDocumentWriterImplTIFF.h"

XpResult BfDocumentWriterImplTIFF::Write()
{
    const int bitsPerSample = GetPicture().bitsPerSample;
    const bfPixmapType type = bitsPerSample == 8 ? BF_PIXMAP_RGB8 : BF_PIXMAP_RGB16;
    return WritePicture(type, [this, bitsPerSample](const BfPictureFile& picture) {
        return BfWriteTiffFile(GetPath(), picture, bitsPerSample, this);
    });
}
