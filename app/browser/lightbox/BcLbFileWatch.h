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

    // Begins to watch a file. Only what happens to it from now on is a change.
    void Start(const XpString& path);
    // Called before the program itself writes into the file, so that this change doesn't count as one from
    // outside. Only holds for the next 3 looks: not every file can hold what is written, and then nothing
    // changes.
    void ExpectOwnWrite() { m_ownWriteLooks = 3; }
    // To be called now and then. A change is reported when two looks in a row have found the same new state:
    // before that, somebody may still be writing the file. A file that is gone has not changed.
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
