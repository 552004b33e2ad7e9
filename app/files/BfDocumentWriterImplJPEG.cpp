#include "BfDocumentWriterImplJPEG.h"

XpResult BfDocumentWriterImplJPEG::Write()
{
    return WritePicture(BF_PIXMAP_YCBCR8, [this](const BfPictureFile& picture) {
        return BfWriteJpegFile(GetPath(), picture, GetPicture().jpegQuality, this);
    });
}
