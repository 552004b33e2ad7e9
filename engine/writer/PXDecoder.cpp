#include "PXDecoder.h"

#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmEngine.h"
#include "VmPlanarSet.h"
#include "VmPreviewKernel.h"
#include "VmRenderRequest.h"
#include "XpColorSpace.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <new>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

// Collects the tiles of one development. They don't overlap, so no lock is needed.
class PXDecoder : public IVmRendererCallback
{
public:
    PXDecoder(const IVmImage& image, const DevelopingProgress& progress)
        : m_area(image.GetCropRect()), m_steps(XpGetColorSteps(image.GetColorSpace())), m_progress(progress),
          m_picture(m_area.GetWidth(), m_area.GetHeight())
    {
    }

    void OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        const int left = std::max(rectInImage->left, m_area.left);
        const int count = std::min(rectInImage->right, m_area.right) - left + 1;
        const int top = std::max(rectInImage->top, m_area.top);
        const int bottom = std::min(rectInImage->bottom, m_area.bottom);
        const auto convert = VM_KERNEL(VmConvertToBytes);
        for (int y = top; y <= bottom && count > 0; ++y) {
            std::array<const int16_t*, 3> rows;
            for (int i = 0; i < 3; ++i)
                rows[i] = reinterpret_cast<const int16_t*>(
                              planes->GetPlanar(i)->GetRow(y - rectInImage->top + rectInSet->top)) +
                          (left - rectInImage->left + rectInSet->left);
            auto* out = reinterpret_cast<uint32_t*>(m_picture.GetRow(y - m_area.top)) + left - m_area.left;
            convert(rows.data(), count, m_steps.decode, m_steps.matrix, m_steps.encode, out);
        }
    }

    void OnProgressRendering(VmHandle handle, uint32_t, double fraction) override
    {
        if (m_progress(fraction))
            return;
        m_isCancelled = true;
        AbortRendering(handle);
    }

    void OnErrorRendering(uint32_t, uint32_t, error) override {}

    bool IsCancelled() const { return m_isCancelled; }
    PXPixmapT& GetPicture() { return m_picture; }

private:
    const VmRectT<int> m_area;
    const XpColorSteps m_steps;
    const DevelopingProgress& m_progress;
    PXPixmapT m_picture;
    std::atomic<bool> m_isCancelled = false;
};

} // namespace

std::optional<PXPixmapT> DevelopPreview(IVmImage& image, VmUserParameter& settings,
                                        const DevelopingProgress& progress)
try {
    PXDecoder decoder(image, progress);
    VmRenderRequest request;
    request.image = &image;
    request.parameter = &settings;
    request.callback = &decoder;
    request.requestWord = VmImageTypePNX | VmRenderModeFull;
    request.tileSizeHint = 1;
    VmHandle handle = 0;
    if (StartRendering(&request, &handle) != VmErrorNone)
        return std::nullopt;
    WaitRendering(handle);
    if (decoder.IsCancelled())
        return std::nullopt;
    return std::move(decoder.GetPicture());
} catch (const std::bad_alloc&) {
    return std::nullopt;
}

} // namespace PNXWriter
