#include "VmIlluminationKernel.h"

#include "VmLanes.h"

namespace VM_KERNEL_SET {
namespace {

constexpr int laneCells = VM_LANE_BYTES / 4;
typedef int16_t Cells __attribute__((vector_size(VM_LANE_BYTES / 2), aligned(2), may_alias));

} // namespace

void VmSumRows(const uint16_t* samples, ptrdiff_t stride, int rowCount, int count, uint32_t* sums)
{
    // The usual number of rows is added in one go.
    if (rowCount == 4) {
        const uint16_t* second = samples + stride;
        const uint16_t* third = second + stride;
        const uint16_t* fourth = third + stride;
        for (int x = 0; x < count; ++x)
            sums[x] = samples[x] + second[x] + third[x] + fourth[x];
        return;
    }
    for (int x = 0; x < count; ++x)
        sums[x] = 0;
    for (int y = 0; y < rowCount; ++y, samples += stride)
        for (int x = 0; x < count; ++x)
            sums[x] += samples[x];
}

void VmSumNearCells(const VmWindowJob& job)
{
    for (int x = 0; x < job.count; x += laneCells) {
        const Wide reference = LoadWide(job.reference + x);
        // Near levels lie between these two.
        const Wide lower = reference - job.range;
        const Wide upper = reference + job.range;
        Wide levels{};
        Wide nearby{};
        for (int j = 0; j < job.height; ++j) {
            const int16_t* row = job.cells + j * job.stride + x;
            for (int i = 0; i < job.width; ++i) {
                const Wide level = __builtin_convertvector(*reinterpret_cast<const Cells*>(row + i), Wide);
                const Wide fine = level << 8;
                const Wide isNear = (fine > lower) & (fine < upper);
                levels += level & isNear;
                nearby -= isNear;
            }
        }
        StoreWide(job.levels + x, levels);
        StoreWide(job.nearby + x, nearby);
    }
}

} // namespace VM_KERNEL_SET
