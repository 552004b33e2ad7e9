#include "VmRows.h"

#include "VmRowsJob.h"

#include <atomic>

namespace quor_velmic {

namespace {

std::atomic<VmRowsSharing> shareRows{[](VmRowsJob& job) { job.Work(); }};

} // namespace

void VmShareRowsBy(VmRowsSharing share)
{
    shareRows = share;
}

void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows)
{
    VmRowsJob job(top, bottom, pieceRows, rows);
    if (int64_t{bottom} - top >= pieceRows)
        shareRows.load()(job);
    else
        job.Work();
    job.Rethrow();
}

} // namespace quor_velmic
