#pragma once

#include "XpDateTime.h"
#include "XpString.h"

#include <cstdint>

// Notices that a file has been written anew. For one thread.
class BcLbFileWatch
{
public:
    enum class Change
    {
        None,
        OwnWrite,
        Outside,
    };

    // The file as it is now is the known one.
    void Start(const XpString& path);
    // The program itself is about to write into the file. That may leave no trace, as not every file can hold
    // what is written: after some looks the next change is one from outside again.
    void ExpectOwnWrite() { m_ownWriteLooks = 3; }
    // To be called now and then. A change counts when the last look has found the same one: before, the file
    // may still be written. A file that is gone has not changed.
    Change Look();

private:
    struct State
    {
        XpDateTime time;
        int64_t size = -1;

        bool operator==(const State&) const = default;
    };
    State ReadState() const;

    XpString m_path;
    State m_known;
    State m_last;
    int m_ownWriteLooks = 0;
};
