#pragma once

#include "VmError.h"
#include "VmHandle.h"
#include "VmRectT.h"

#include <atomic>

namespace quor_velmic {

struct VmRenderRequest;
class VmTransactionManager;

// Called once each on the main thread, while nothing else uses the engine. The engine starts one executor
// for each processor unless told otherwise. Not 0 when no thread can be started.
int InitializeEngine(unsigned executorCount = 0);
int TerminateEngine();

// Any thread may call these.

// Begins to develop an image and returns. Results go to the request's callback; the handle names the
// request from then on, and is written before the first result can arrive: not at all after a failure. Make
// it atomic where other threads read it, be it to compare or to cancel.
[[nodiscard]] error StartRendering(const VmRenderRequest* request, VmHandle* handle);
[[nodiscard]] error StartRendering(const VmRenderRequest* request, std::atomic<VmHandle>* handle);
// As StartRendering for one area at full resolution, which is also written into the request.
[[nodiscard]] error StartRenderingInRect(VmRenderRequest* request, const VmRectT<int>* area,
                                         VmHandle* handle);
// Stops a request and returns when its last callback has returned. Without effect on a request that has
// ended. A callback that stops its own request, or one whose callbacks wait for it, does not wait.
int CancelRendering(VmHandle handle);
// Stops a request and returns at once: callbacks that run will still end.
int AbortRendering(VmHandle handle);
// Returns when the request has ended and its last callback has returned. Not for callbacks: one that waits
// keeps a thread of the engine from working.
int WaitRendering(VmHandle handle);

// Whether planes are kept between two developments. Without them the engine needs less memory, and each
// step of a slider takes longer. It may change at any time, also during a development.
void SetMemoryCache(bool isUsed);

// For the engine itself.
VmTransactionManager& GetTransactionManager();

} // namespace quor_velmic
