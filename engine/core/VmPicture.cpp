#include "VmPicture.h"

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

error VmPicture::Create(int width, int height)
{
    m_width = width;
    m_height = height;
    m_cropRect = {0, 0, width - 1, height - 1};
    return width <= std::numeric_limits<int>::max() / 3 ? m_source.Allocate(3 * width, height)
                                                        : VmErrorNoMemory;
}

} // namespace quor_velmic
