#pragma once

#include "VmError.h"
#include "VmHandle.h"
#include "VmRectT.h"

#include <atomic>

namespace quor_velmic {

struct VmRenderRequest;
class VmTransactionManager;

// Each is called once, on the main thread, while nothing else uses the engine. Unless told otherwise, the
// engine starts one executor for each processor. InitializeEngine fails when no thread can be started.
int InitializeEngine(unsigned executorCount = 0);
int TerminateEngine();

// Any thread may call these.

// Begins to develop an image and returns at once; results go to the request's callback. The handle is written
// before the first of them, and not at all after a failure. Make it atomic if other threads read it.
[[nodiscard]] error StartRendering(const VmRenderRequest* request, VmHandle* handle);
[[nodiscard]] error StartRendering(const VmRenderRequest* request, std::atomic<VmHandle>* handle);
// As StartRendering for one area at full resolution, which is also written into the request.
[[nodiscard]] error StartRenderingInRect(VmRenderRequest* request, const VmRectT<int>* area,
                                         VmHandle* handle);
// Stops a request and returns when its last callback has returned. Without effect on a request that has
// ended. In a callback, it doesn't wait for the callback's own request, or for one that is waiting for that.
int CancelRendering(VmHandle handle);
// Stops a request and returns at once, while some of its callbacks may still be running.
int AbortRendering(VmHandle handle);
// Returns when the request has ended and its last callback has returned. Callbacks shouldn't call this: one
// that waits keeps a thread of the engine from working.
int WaitRendering(VmHandle handle);

// Whether planes are kept between two developments. Without them the engine needs less memory, and each
// step of a slider takes longer. It may change at any time, also during a development.
void SetMemoryCache(bool isUsed);

// For the engine itself.
VmTransactionManager& GetTransactionManager();

} // namespace quor_velmic
