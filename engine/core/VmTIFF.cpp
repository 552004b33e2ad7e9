#include "VmTIFF.h"

#include "VmSourceFile.h"
#include "XpImageIoTiff.h"
#include "XpOrientation.h"

#include <new>

namespace quor_velmic {

error VmTIFF::Open(FILE* file)
{
    VmSourceFile source(file);
    XpImageIoTiff codec;
    XpSize size;
    if (codec.CheckLayout(&source, 0, nullptr, nullptr) != XpOK ||
        codec.GetDimension(&source, 0, &size) != XpOK)
        return source.HasReadError() ? VmErrorUnreadable : VmErrorUnsupported;
    m_width = size.w;
    m_height = size.h;
    m_rotation = XpGetQuarterTurns(codec.GetOrientation());
    m_isMirrored = XpIsMirrored(codec.GetOrientation());
    return VmErrorNone;
}

error VmTIFF::Load(FILE* file, const std::stop_token& stop)
{
    if (!file)
        return VmErrorFailed;
    if (const error code = Create(m_width, m_height))
        return code;
    VmSourceFile source(file, stop);
    int rows = 0; // some files hold fewer than they say
    try {
        const error code =
            ErrorOf(XpImageIoTiff().ReadRGB16(&source, 0, {m_width, m_height}, [&](xpint32 row) {
                ++rows;
                return m_source.GetRow(row);
            }));
        if (source.HasReadError())
            return VmErrorUnreadable;
        if (code != VmErrorNone)
            return code;
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }
    if (m_isMirrored)
        Mirror();
    return rows < m_height ? VmErrorIncomplete : VmErrorNone;
}

} // namespace quor_velmic
