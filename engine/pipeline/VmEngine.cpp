#include "VmEngine.h"

#include "VmRenderRequest.h"
#include "VmRows.h"
#include "VmTransaction.h"
#include "VmTransactionManager.h"

namespace quor_velmic {

namespace {

template <class Handle>
error Start(const VmRenderRequest* request, Handle* handle)
{
    VmHandle reserved = VmHandleNone;
    if (!request || !request->parameter || !handle || !GetTransactionManager().ReserveHandle(&reserved))
        return VmErrorInvalid;
    try {
        // Makes the tables in the caller's settings, so that later requests and copies have them, too.
        for (auto& curve : request->parameter->toneCurves) {
            if (!curve.IsIdentity())
                curve.GetLut(65536);
        }
        auto transaction = std::make_unique<VmTransaction>(*request, reserved);
        if (const error code = transaction->Setup())
            return code;
        GetTransactionManager().Add(std::move(transaction), [&] { *handle = reserved; });
        return VmErrorNone;
    } catch (...) {
        return VmErrorNoMemory;
    }
}

} // namespace

int InitializeEngine(unsigned executorCount)
{
    VmShareRowsBy([](VmRowsJob& job) { GetTransactionManager().Share(job); });
    return GetTransactionManager().Start(executorCount) ? VmErrorNone : VmErrorFailed;
}

int TerminateEngine()
{
    GetTransactionManager().Stop();
    return VmErrorNone;
}

error StartRendering(const VmRenderRequest* request, VmHandle* handle)
{
    return Start(request, handle);
}

error StartRendering(const VmRenderRequest* request, std::atomic<VmHandle>* handle)
{
    return Start(request, handle);
}

error StartRenderingInRect(VmRenderRequest* request, const VmRectT<int>* area, VmHandle* handle)
{
    if (!request || !area)
        return VmErrorInvalid;
    request->requestWord = (request->requestWord & ~0xFFU) | VmRenderModeArea;
    if (!GetTransactionManager().IsRunning())
        return VmErrorInvalid;
    request->area = *area;
    return StartRendering(request, handle);
}

int CancelRendering(VmHandle handle)
{
    GetTransactionManager().Cancel(handle);
    return VmErrorNone;
}

int AbortRendering(VmHandle handle)
{
    GetTransactionManager().Abort(handle);
    return VmErrorNone;
}

int WaitRendering(VmHandle handle)
{
    GetTransactionManager().Wait(handle);
    return VmErrorNone;
}

void SetMemoryCache(bool isUsed)
{
    GetTransactionManager().SetMemoryCache(isUsed);
}

VmTransactionManager& GetTransactionManager()
{
    // Never destroyed: images may still be read, and share their rows, while the program ends.
    static auto& manager = *new VmTransactionManager;
    return manager;
}

} // namespace quor_velmic
