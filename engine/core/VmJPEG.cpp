#include "VmJPEG.h"

#include "VmSourceFile.h"
#include "XpImageIoJpeg.h"
#include "XpJpegReader.h"
#include "XpOrientation.h"

#include <new>
#include <vector>

namespace quor_velmic {

error VmJPEG::Load(FILE* file, const std::stop_token& stop)
{
    if (!file)
        return VmErrorFailed;
    try {
        VmSourceFile source(file, stop);
        if (const error code = ErrorOf(source.Seek(0)))
            return code;
        XpJpegReader reader(&source);
        if (const error code = ErrorOf(reader.ReadHeader()))
            return code;
        if (const error code = ErrorOf(reader.Start(XpJpegPixels::RGB)))
            return code;
        if (const error code = Create(reader.GetWidth(), reader.GetHeight()))
            return code;
        std::vector<uint8_t> row(size_t(3) * m_width);
        for (int y = 0; y < m_height; ++y) {
            // Some files are read whole before their first row: only this check can still stop them.
            const XpResult result = stop.stop_requested() ? XpErrCancelled : reader.ReadRow(row.data());
            if (result != XpOK) {
                m_source.Free();
                return ErrorOf(result);
            }
            uint16_t* const samples = m_source.GetRow(y);
            for (size_t i = 0; i < row.size(); ++i)
                samples[i] = static_cast<uint16_t>(row[i] * 257);
        }
        const auto tags = XpImageIoJpeg().GetTiffTagManager(&source, 0);
        const int orientation = tags && tags->GetIFD(0) ? ReadOrientation(*tags->GetIFD(0)) : 0;
        m_rotation = XpGetQuarterTurns(orientation);
        if (XpIsMirrored(orientation))
            Mirror();
        if (source.HasReadError()) {
            m_source.Free();
            return VmErrorUnreadable;
        }
        return reader.IsIncomplete() ? VmErrorIncomplete : VmErrorNone;
    } catch (const std::bad_alloc&) {
        m_source.Free();
        return VmErrorNoMemory;
    }
}

} // namespace quor_velmic
