#pragma once

#include "VmHandle.h"

#include <stop_token>

namespace quor_velmic {
struct VmRenderRequest;
}

// A request to the engine that ends with this object: from then on nothing is delivered. As the last member
// of its receiver it goes first, while the receiver is still whole.
class BfEngineRequest
{
public:
    BfEngineRequest() = default;
    BfEngineRequest(const BfEngineRequest&) = delete;
    BfEngineRequest& operator=(const BfEngineRequest&) = delete;
    ~BfEngineRequest();

    // Once. False when the engine refuses it.
    [[nodiscard]] bool Start(const quor_velmic::VmRenderRequest& request);
    // Returns when it has ended, which is soon after a stop.
    void Wait(const std::stop_token& stop) const;
    quor_velmic::VmHandle GetHandle() const { return m_handle; }

private:
    quor_velmic::VmHandle m_handle = quor_velmic::VmHandleNone;
};

// Stands in every function that the engine calls, before any pointer to a document: the last one of these
// must not delete the document there, because a document waits for the engine.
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
