#pragma once

#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmRenderRequest.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <vector>

// Develops a loaded image with the started engine and holds the result: 8-bit sRGB, not turned upright.
class DevelopedPicture : private quor_velmic::IVmRendererCallback
{
public:
    // Returns when the picture is complete. Not 0 when the engine refused it or a stage failed.
    [[nodiscard]] quor_velmic::error Develop(quor_velmic::IVmImage& image,
                                             quor_velmic::VmUserParameter& settings,
                                             quor_velmic::VmImageType type, quor_velmic::VmRenderMode mode);

    int GetWidth() const { return m_area.GetWidth(); }
    int GetHeight() const { return m_area.GetHeight(); }
    // Rows of red, green and blue.
    const std::vector<uint8_t>& GetRgb() const { return m_rgb; }
    double GetMillisecondsToFirstTile() const { return m_firstTile; }

private:
    void OnCompleteRendering(quor_velmic::VmHandle handle, uint32_t mode,
                             const quor_velmic::VmPlanarSet* planes,
                             const quor_velmic::VmRectT<int>* rectInSet,
                             const quor_velmic::VmRectT<int>* rectInImage) override;
    void OnProgressRendering(uint32_t, uint32_t, double) override {}
    void OnErrorRendering(uint32_t, uint32_t, quor_velmic::error code) override { m_error = code; }

    // The part of the developed image that belongs to the picture.
    quor_velmic::VmRectT<int> m_area;
    // Tiles don't overlap, so no lock is needed.
    std::vector<uint8_t> m_rgb;
    std::chrono::steady_clock::time_point m_start;
    std::atomic<double> m_firstTile = 0;
    std::atomic<quor_velmic::error> m_error = 0;
};
