#pragma once

#include "VmError.h"
#include "VmRectT.h"
#include "VmResourceManager.h"

#include <cstdint>

namespace quor_velmic {

// One plane of 16-bit samples. Its stride is a multiple of 16 bytes, on which receivers of planes rely.
class VmPlanar
{
public:
    VmPlanar() = default;
    ~VmPlanar() { Free(); }
    VmPlanar(const VmPlanar&) = delete;
    VmPlanar& operator=(const VmPlanar&) = delete;

    // A plane above 2^31 - 1 bytes is refused like one for which there is no memory.
    [[nodiscard]] error Allocate(int newWidth, int newHeight, VmContent content = VmContent::Zeros);
    void Free();
    bool IsValid() const { return buffer && width && height && stride && byteLength; }

    uint16_t* GetRow(int y) { return buffer + RowOffset(y); }
    const uint16_t* GetRow(int y) const { return buffer + RowOffset(y); }

    // Returns a hash that tells one photograph from another. It is valid only in this run of the program.
    uint64_t GetFingerprint() const;

    // Each target sample inside `rect` becomes the median of the source samples around it. The caller
    // keeps every window inside the source.
    static void Median3x3(const VmPlanar* source, VmPlanar* target, const VmRectT<int>* rect);
    static void Median5x5(const VmPlanar* source, VmPlanar* target, const VmRectT<int>* rect);

    int width = 0;
    int height = 0;
    int stride = 0; // bytes from one row to the next
    uint16_t* buffer = nullptr;
    int byteLength = 0;

private:
    ptrdiff_t RowOffset(int y) const { return static_cast<ptrdiff_t>(y) * (stride / 2); }
};

} // namespace quor_velmic
