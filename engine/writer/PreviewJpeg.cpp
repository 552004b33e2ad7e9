#include "PreviewJpeg.h"

#include "FileResult.h"
#include "PXPixmapT.h"
#include "XpJpegWriter.h"
#include "XpMemoryFile.h"

namespace PNXWriter {

using namespace quor_velmic;

WriterResult EncodeJpeg(const PXPixmapT& picture, int quality, std::vector<uint8_t>& jpeg, bool hasOwnTables)
{
    XpMemoryFile file;
    XpJpegWriter writer(&file);
    XpResult result =
        writer.Start(XpJpegInput::RGBX, picture.GetWidth(), picture.GetHeight(), quality, hasOwnTables);
    for (int y = 0; y < picture.GetHeight() && result == XpOK; ++y)
        result = writer.WriteRow(picture.GetRow(y));
    if (result == XpOK)
        result = writer.Finish();
    if (result == XpOK)
        jpeg.assign(file.GetBuffer(), file.GetBuffer() + file.GetSize());
    return result == XpErrFileDiskFull ? WriterNoMemory : FileResult(result); // the file is in memory
}

WriterResult EncodeJpegFitting(const PXPixmapT& picture, size_t room, std::vector<uint8_t>& jpeg)
{
    for (int quality = 90; quality > 0; quality -= 10)
        for (const bool hasOwnTables : {false, true}) {
            const WriterResult result = EncodeJpeg(picture, quality, jpeg, hasOwnTables);
            if (result != WriterDone || jpeg.size() <= room)
                return result;
        }
    jpeg.clear();
    return WriterDone;
}

} // namespace PNXWriter
