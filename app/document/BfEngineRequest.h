#pragma once

#include "VmHandle.h"

#include <stop_token>

namespace quor_velmic {
struct VmRenderRequest;
}

// A request to the engine, which ends when this object is destroyed: from then on nothing is delivered.
// Declare it after all that takes its results, so that it is destroyed first.
class BfEngineRequest
{
public:
    BfEngineRequest() = default;
    BfEngineRequest(const BfEngineRequest&) = delete;
    BfEngineRequest& operator=(const BfEngineRequest&) = delete;
    ~BfEngineRequest();

    // To be called once. Returns false when the engine refuses the request.
    [[nodiscard]] bool Start(const quor_velmic::VmRenderRequest& request);
    // Returns when the request has ended, which is soon after a stop.
    void Wait(const std::stop_token& stop) const;
    quor_velmic::VmHandle GetHandle() const { return m_handle; }

private:
    quor_velmic::VmHandle m_handle = quor_velmic::VmHandleNone;
};

// To be declared in functions that the engine calls, before any pointer to a document. If that pointer is the
// last one, another thread deletes the document, whose destructor waits for the engine.
class BfEngineCall
{
public:
    BfEngineCall() { ++s_depth; }
    ~BfEngineCall() { --s_depth; }
    BfEngineCall(const BfEngineCall&) = delete;
    BfEngineCall& operator=(const BfEngineCall&) = delete;

    static bool IsRunning() { return s_depth > 0; }

private:
    static thread_local int s_depth;
};
