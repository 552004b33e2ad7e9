#include "BfViewBatchFileStrategyJpegTiff.h"

#include "BcLabelInfo.h"
#include "BfDocument.h"
#include "BfPictureFile.h"
#include "IVmImage.h"
#include "MyClallbak.h"
#include "VmPlanar.h"
#include "XpFileQueries.h"
#include "XpImageIoKTF_RAW.h"
#include "bfBatchParameters.h"

bcProblem BfViewBatchFileStrategyJpegTiff::Write(const XpSharedPtr<BfDocument>& document,
                                                 quor_velmic::IVmImage& image, bool,
                                                 const std::stop_token& cancel) const
{
    const BfExportParameters& output = m_job.exportParams;
    const bool isJpeg = output.GetType() == BF_FILE_KIND_JPEG;
    const int bits = output.GetBitCount() == 16 ? 16 : 8;
    const bfPixmapType type = isJpeg ? BF_PIXMAP_YCBCR8 : bits == 16 ? BF_PIXMAP_RGB16 : BF_PIXMAP_RGB8;
    BfPictureFile picture;
    XpImageIoKTF_RAW codec;
    picture.sourceTags = codec.GetTiffTagManager(m_source);
    if (codec.HasReadError())
        return BC_PROBLEM_NOT_READABLE;
    // Also stars that can't be written into the source, because it is protected.
    picture.stars = BcLabelInfo::GetInstance().ReadStars(m_source);
    const auto crop = image.GetCropRect();
    const XpRect frame = ComputeAspectRect(ComputeAspectClass(picture.sourceTags),
                                           {crop.left, crop.top, crop.right + 1, crop.bottom + 1});
    const bool isAsShot = !m_job.useDevelopParams && m_version < 0;
    const XpSharedPtr<XpPixmapBase> pixmap = BfDocument::DevelopImageForOutput(
        document, &image, type, output.GetColorSpace(),
        image.GetVersion(isAsShot ? 0 : image.GetCurrentVersion()), frame, cancel);
    if (!pixmap)
        return BC_PROBLEM_NO_MEMORY;
    image.GetSourcePlanar()->Free(); // the next picture gets this memory

    if (XpIsFile(m_target) && !m_target.IsThere())
        return BC_PROBLEM_NAME_TAKEN; // another memory card has come meanwhile
    picture.pixmap = pixmap.get();
    picture.colorSpace = output.GetColorSpace();
    picture.orientation = image.GetRotation();
    picture.trim = true;
    // Stays at 100 percent, because the development has already told of its progress.
    MyClallbak callback(cancel, std::make_shared<BfNotificationProgress>(document, BF_COMMAND_SAVE, nullptr),
                        100, 0);
    return GetProblem(
        isJpeg ? BfWriteJpegFile(m_target, picture, BfGetJpegQuality(output.GetQuality()), &callback)
               : BfWriteTiffFile(m_target, picture, bits, &callback));
}
