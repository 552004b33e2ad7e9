#include "BfEngineRequest.h"

#include "VmEngine.h"

thread_local int BfEngineCall::s_depth = 0;

BfEngineRequest::~BfEngineRequest()
{
    // Also when it has ended: its last call may still be running.
    if (m_handle != noHandle)
        quor_velmic::CancelRendering(m_handle);
}

bool BfEngineRequest::Start(const quor_velmic::VmRenderRequest& request)
{
    if (quor_velmic::StartRendering(&request, &m_handle) == quor_velmic::VmErrorNone)
        return true;
    m_handle = noHandle;
    return false;
}
