#include "DevelopedPicture.h"

#include "VmEngine.h"
#include "VmPlanarSet.h"
#include "XpColorSpace.h"

#include <algorithm>
#include <array>

using namespace quor_velmic;

namespace {

VmRectT<int> AreaOf(const IVmImage& image, VmRenderMode mode)
{
    if (mode == VmRenderModeFull)
        return image.GetCropRect();
    const VmSizeT<int> size = mode == VmRenderModeHalf ? image.GetHalfSize() : image.GetEighthSize();
    return {0, 0, size.width - 1, size.height - 1};
}

} // namespace

error DevelopedPicture::Develop(IVmImage& image, VmUserParameter& settings, VmImageType type,
                                VmRenderMode mode)
{
    m_area = AreaOf(image, mode);
    m_rgb.assign(static_cast<size_t>(GetWidth()) * GetHeight() * 3, 0);
    m_start = std::chrono::steady_clock::now();
    m_firstTile = 0;
    m_error = VmErrorNone;

    VmRenderRequest request;
    request.image = &image;
    request.parameter = &settings;
    request.callback = this;
    request.requestWord = type | mode;
    VmHandle handle = 0;
    if (const error code = StartRendering(&request, &handle))
        return code;
    WaitRendering(handle);
    return m_error;
}

void DevelopedPicture::OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet* planes,
                                           const VmRectT<int>* rectInSet, const VmRectT<int>* rectInImage)
{
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - m_start;
    double none = 0;
    m_firstTile.compare_exchange_strong(none, time.count());

    const int left = std::max(rectInImage->left, m_area.left);
    const int count = std::min(rectInImage->right, m_area.right) - left + 1;
    const int top = std::max(rectInImage->top, m_area.top);
    const int bottom = std::min(rectInImage->bottom, m_area.bottom);
    for (int y = top; y <= bottom && count > 0; ++y) {
        std::array<const int16_t*, 3> rows;
        for (int i = 0; i < 3; ++i) {
            const uint16_t* row = planes->GetPlanar(i)->GetRow(y - rectInImage->top + rectInSet->top);
            rows[i] = reinterpret_cast<const int16_t*>(row) + (left - rectInImage->left + rectInSet->left);
        }
        uint8_t* out = &m_rgb[3 * (static_cast<size_t>(y - m_area.top) * GetWidth() + (left - m_area.left))];
        for (int x = 0; x < count; ++x) {
            const auto sample = [&](int i) { return static_cast<unsigned>(std::max<int>(rows[i][x], 0)); };
            std::array<int16_t, 3> rgb;
            ConvertRGB16ForColorSpace(XpColorSpaceSrgb, sample(0), sample(1), sample(2), &rgb[0], &rgb[1],
                                      &rgb[2]);
            out = std::ranges::transform(rgb, out, [](int16_t v) { return static_cast<uint8_t>(v); }).out;
        }
    }
}
