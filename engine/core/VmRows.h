#pragma once

#include <functional>

namespace quor_velmic {

// Calls `rows(from, to)` for pieces that together cover the rows top..bottom (bottom included), at the
// same time on this thread and on all executors that are idle, and returns when all are done. Pieces
// have at least `pieceRows` rows, save for the last one. It never waits for an executor to become idle, so
// stages, preparations and readers of files may all use it, also while the engine is not started.
// An exception thrown in a piece is thrown again here.
void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows);

} // namespace quor_velmic
