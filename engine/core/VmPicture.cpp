#include "VmPicture.h"

#include <algorithm>
#include <limits>
#include <new>

namespace quor_velmic {

error VmPicture::AddVersion(const VmUserParameter& version)
{
    try {
        m_parameter = version;
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }
    return VmErrorNone;
}

error VmPicture::ErrorOf(XpResult result)
{
    switch (result) {
    case XpOK:
        return VmErrorNone;
    case XpErrNoMemory:
        return VmErrorNoMemory;
    case XpErrCancelled:
        return VmErrorCancelled;
    case XpErrFileRead:
        return VmErrorUnreadable;
    default:
        return VmErrorUnsupported;
    }
}

error VmPicture::Create(int width, int height)
{
    m_width = width;
    m_height = height;
    m_cropRect = {0, 0, width - 1, height - 1};
    return width <= std::numeric_limits<int>::max() / 3 ? m_source.Allocate(3 * width, height)
                                                        : VmErrorNoMemory;
}

void VmPicture::Mirror()
{
    for (int y = 0; y < m_height; ++y) {
        uint16_t* const row = m_source.GetRow(y);
        for (int left = 0, right = m_width - 1; left < right; ++left, --right)
            std::swap_ranges(&row[3 * left], &row[3 * left + 3], &row[3 * right]);
    }
}

} // namespace quor_velmic
