#pragma once

#include <functional>

namespace quor_velmic {

class VmRowsJob;

// Calls `rows(from, to)` for pieces that together cover the rows top..bottom (bottom included), at the
// same time on this thread and on all threads of the engine that are idle, and returns when all are done.
// Pieces have at least `pieceRows` rows, save for the last one. It never waits for a thread to become idle,
// so the engine's own stages and readers of files may all use it, also while the engine is not started. An
// exception thrown in a piece is thrown again here.
void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows);

// For the engine, which has the threads: a function that does the job with them, and returns when it is done.
using VmRowsSharing = void (*)(VmRowsJob& job);
void VmShareRowsBy(VmRowsSharing share);

} // namespace quor_velmic
