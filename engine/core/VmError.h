#pragma once

namespace quor_velmic {

// The engine's result codes. They are plain integers, because callers store and compare them as such.
using error = int;

enum : error
{
    VmErrorNone = 0,
    VmErrorFailed = 1,
    VmErrorBadMode = 2,
    VmErrorNoMemory = 3,
    VmErrorUnsupported = 4,
    VmErrorInvalid = 6,
    VmErrorCancelled = 11,
    VmErrorNoPlanes = 13,
    VmErrorIncomplete = 14, // the picture is loaded, but a part of it is missing or damaged
    VmErrorUnreadable = 15, // the system failed to read; the file itself may be undamaged
};

} // namespace quor_velmic
