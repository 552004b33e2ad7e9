#pragma once

#include <cstdint>

namespace quor_velmic {

// Names a request from its start until it has ended. Any number is valid, 0 included, but for this one.
using VmHandle = uint32_t;
inline constexpr VmHandle VmHandleNone = 999999;

} // namespace quor_velmic
