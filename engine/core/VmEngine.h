#pragma once

#include "VmError.h"
#include "VmRectT.h"

#include <cstdint>

namespace quor_velmic {

struct VmRenderRequest;
class VmTransactionManager;

// Called once each on the main thread, while nothing else uses the engine. The engine starts one executor
// for each processor unless told otherwise. Not 0 when no thread can be started.
int InitializeEngine(unsigned executorCount = 0);
int TerminateEngine();

// Any thread may call these.

// Begins to develop an image and returns. Results go to the request's callback; the handle names the
// request from then on, and is written before the first result can arrive.
[[nodiscard]] error StartRendering(const VmRenderRequest* request, uint32_t* handle);
// As StartRendering for one area at full resolution, which is also written into the request.
[[nodiscard]] error StartRenderingInRect(VmRenderRequest* request, const VmRectT<int>* area,
                                         uint32_t* handle);
// Stops a request and returns when its last callback has returned. Without effect on a request that has
// ended. Not to be called from a callback of the same request.
int CancelRendering(uint32_t handle);
// Stops a request and returns at once: callbacks that run will still end.
int AbortRendering(uint32_t handle);
// Returns when the request has ended and its last callback has returned.
int WaitRendering(uint32_t handle);

// For the engine itself.
VmTransactionManager& GetTransactionManager();

} // namespace quor_velmic
