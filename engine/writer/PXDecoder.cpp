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
#include <vector>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

// How often both sides of a picture are halved tile by tile, while its pixels are in the processor's cache.
struct Halvings
{
    // As often as PXPixmapT::Resize would, so that the same pixels come out. Tiles begin at multiples of
    // large powers of two. Where the area begins elsewhere, some pairs of pixels lie in two tiles: then
    // nothing is halved here, but the whole picture afterwards.
    Halvings(const VmRectT<int>& area, VmSizeT<int> size)
    {
        while (area.GetHeight() >> (rows + 1) >= size.height)
            ++rows;
        while (area.GetWidth() >> (columns + 1) >= size.width)
            ++columns;
        if (area.top % (1 << rows) != 0 || area.left % (1 << columns) != 0)
            rows = columns = 0;
    }

    int rows = 0;
    int columns = 0;
};

// Collects the tiles of one development. They don't overlap, so no lock is needed.
class PXDecoder : public IVmRendererCallback
{
public:
    PXDecoder(const IVmImage& image, VmSizeT<int> size, const DevelopingProgress& progress)
        : m_area(image.GetCropRect()), m_halvings(m_area, size),
          m_steps(XpGetColorSteps(image.GetColorSpace())), m_progress(progress),
          m_picture(m_area.GetWidth() >> m_halvings.columns, m_area.GetHeight() >> m_halvings.rows)
    {
    }

    void OnCompleteRendering(uint32_t, uint32_t, const VmPlanarSet* planes, const VmRectT<int>* rectInSet,
                             const VmRectT<int>* rectInImage) override
    {
        const int left = std::max(rectInImage->left, m_area.left);
        const int count = std::min(rectInImage->right, m_area.right) - left + 1;
        const int top = std::max(rectInImage->top, m_area.top);
        const int bottom = std::min(rectInImage->bottom, m_area.bottom);
        if (count <= 0)
            return;
        const auto convert = [&](int y, uint32_t* pixels) {
            std::array<const int16_t*, 3> rows;
            for (int i = 0; i < 3; ++i)
                rows[i] = reinterpret_cast<const int16_t*>(
                              planes->GetPlanar(i)->GetRow(y - rectInImage->top + rectInSet->top)) +
                          (left - rectInImage->left + rectInSet->left);
            VM_KERNEL(VmConvertToBytes)
            (rows.data(), count, m_steps.decode, m_steps.matrix, m_steps.encode, pixels);
        };
        const int rowsForOne = 1 << m_halvings.rows;
        std::vector<uint32_t> block(size_t(rowsForOne) * count);
        const auto row = [&](int i) { return &block[size_t(i) * count]; };
        for (int y = top; y + rowsForOne <= bottom + 1; y += rowsForOne) {
            for (int i = 0; i < rowsForOne; ++i)
                convert(y + i, row(i));
            for (int step = 1; step < rowsForOne; step *= 2)
                for (int i = 0; i < rowsForOne; i += 2 * step)
                    HalveRows(row(i), row(i + step), count);
            for (int i = 1; i <= m_halvings.columns; ++i)
                HalveColumns(row(0), count >> i);
            auto* out = reinterpret_cast<uint32_t*>(m_picture.GetRow((y - m_area.top) >> m_halvings.rows));
            std::copy_n(row(0), count >> m_halvings.columns,
                        out + ((left - m_area.left) >> m_halvings.columns));
        }
    }

    void OnProgressRendering(VmHandle handle, uint32_t, double fraction) override
    {
        if (m_progress(fraction))
            return;
        m_isCancelled = true;
        AbortRendering(handle);
    }

    void OnErrorRendering(uint32_t, uint32_t, error code) override
    {
        if (code == VmErrorNoMemory || code == VmErrorNoPlanes)
            m_isShortOfMemory = true;
    }

    bool IsDone() const { return !m_isCancelled && !m_isShortOfMemory; }
    PXPixmapT& GetPicture() { return m_picture; }

private:
    const VmRectT<int> m_area;
    const Halvings m_halvings;
    const XpColorSteps m_steps;
    const DevelopingProgress& m_progress;
    PXPixmapT m_picture;
    std::atomic<bool> m_isCancelled = false;
    std::atomic<bool> m_isShortOfMemory = false;
};

} // namespace

std::optional<PXPixmapT> DevelopPreview(IVmImage& image, VmUserParameter& settings, VmSizeT<int> size,
                                        const DevelopingProgress& progress)
try {
    PXDecoder decoder(image, size, progress);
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
    if (!decoder.IsDone())
        return std::nullopt;
    decoder.GetPicture().Resize(size.width, size.height);
    return std::move(decoder.GetPicture());
} catch (const std::bad_alloc&) {
    return std::nullopt;
}

} // namespace PNXWriter
