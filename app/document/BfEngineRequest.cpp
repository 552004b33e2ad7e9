#include "BfEngineRequest.h"

#include "VmEngine.h"

using namespace quor_velmic;

thread_local int BfEngineCall::s_depth = 0;

BfEngineRequest::~BfEngineRequest()
{
    // Even when all results have arrived, the engine's last callback may still be running: this waits for it.
    if (m_handle != VmHandleNone)
        CancelRendering(m_handle);
}

bool BfEngineRequest::Start(const VmRenderRequest& request)
{
    if (StartRendering(&request, &m_handle) == VmErrorNone)
        return true;
    m_handle = VmHandleNone;
    return false;
}

void BfEngineRequest::Wait(const std::stop_token& stop) const
{
    const std::stop_callback abort(stop, [this] { AbortRendering(m_handle); });
    WaitRendering(m_handle);
}
