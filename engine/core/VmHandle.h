#pragma once

#include <cstdint>

namespace quor_velmic {

// Identifies a request from its start until it has ended. Any number but VmHandleNone is valid, even 0.
using VmHandle = uint32_t;
inline constexpr VmHandle VmHandleNone = 999999;

} // namespace quor_velmic
