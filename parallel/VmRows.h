#pragma once

#include <functional>

namespace quor_velmic {

class VmRowsJob;

// Calls `rows(from, to)` for pieces that together cover the rows top..bottom (`to` and `bottom` included),
// and returns when all are done. Idle threads of the engine help, so several pieces are worked on at the same
// time. Pieces have `pieceRows` rows, the last one perhaps fewer. It never waits for a thread to become idle,
// so the engine's own stages and readers of files may all use it, also while the engine is not started. An
// exception thrown in a piece ends the work, and is thrown again here.
void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows);

// Set by the engine, which has the threads: does a job with them, and returns when it is done.
using VmRowsSharing = void (*)(VmRowsJob& job);
void VmShareRowsBy(VmRowsSharing share);

} // namespace quor_velmic
