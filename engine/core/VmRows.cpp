#include "VmRows.h"

#include "VmEngine.h"
#include "VmRowsJob.h"
#include "VmTransactionManager.h"

namespace quor_velmic {

void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows)
{
    VmRowsJob job(top, bottom, pieceRows, rows);
    if (int64_t{bottom} - top >= pieceRows)
        GetTransactionManager().Share(job);
    else
        job.Work();
    job.Rethrow();
}

} // namespace quor_velmic
