#include "VmEngine.h"

#include "VmRenderRequest.h"
#include "VmTransaction.h"
#include "VmTransactionManager.h"

namespace quor_velmic {

int InitializeEngine(unsigned executorCount)
{
    return GetTransactionManager().Start(executorCount) ? VmErrorNone : VmErrorFailed;
}

int TerminateEngine()
{
    GetTransactionManager().Stop();
    return VmErrorNone;
}

error StartRendering(const VmRenderRequest* request, uint32_t* handle)
{
    if (!request || !request->parameter || !handle || !GetTransactionManager().ReserveHandle(handle))
        return VmErrorInvalid;
    try {
        auto transaction = std::make_unique<VmTransaction>(*request, *handle);
        if (const error code = transaction->Setup())
            return code;
        GetTransactionManager().Add(std::move(transaction));
        return VmErrorNone;
    } catch (...) {
        return VmErrorNoMemory;
    }
}

error StartRenderingInRect(VmRenderRequest* request, const VmRectT<int>* area, uint32_t* handle)
{
    if (!request || !area)
        return VmErrorInvalid;
    request->requestWord = (request->requestWord & ~0xFFU) | VmRenderModeArea;
    if (!GetTransactionManager().IsRunning())
        return VmErrorInvalid;
    request->area = *area;
    return StartRendering(request, handle);
}

int CancelRendering(uint32_t handle)
{
    GetTransactionManager().Cancel(handle);
    return VmErrorNone;
}

int AbortRendering(uint32_t handle)
{
    GetTransactionManager().Abort(handle);
    return VmErrorNone;
}

int WaitRendering(uint32_t handle)
{
    GetTransactionManager().Wait(handle);
    return VmErrorNone;
}

VmTransactionManager& GetTransactionManager()
{
    // Never destroyed: images may still be read, and share their rows, while the program ends.
    static auto& manager = *new VmTransactionManager;
    return manager;
}

} // namespace quor_velmic
