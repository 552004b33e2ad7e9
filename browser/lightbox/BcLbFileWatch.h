#pragma once

#include "XpDateTime.h"
#include "XpString.h"

#include <cstdint>

// Notices that a file has been written anew. For one thread.
class BcLbFileWatch
{
public:
    // The file as it is now is the known one.
    void Start(const XpString& path);
    // Looks at the file; to be called now and then. True once for each change that the last call has found
    // too: before, the file may still be written. One that is gone has not changed.
    bool HasChanged();

private:
    struct State
    {
        XpDateTime time;
        int64_t size = -1;

        bool operator==(const State&) const = default;
    };
    State Look() const;

    XpString m_path;
    State m_known;
    State m_last;
};
