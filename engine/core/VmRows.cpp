#include "VmRows.h"

#include <algorithm>

namespace quor_velmic {

void VmForRows(int top, int bottom, int pieceRows, const std::function<void(int from, int to)>& rows)
{
    for (int from = top; from <= bottom; from += pieceRows)
        rows(from, std::min(from + pieceRows - 1, bottom));
}

} // namespace quor_velmic
