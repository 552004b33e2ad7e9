#pragma once

#include <condition_variable>
#include <mutex>
#include <set>

// While it lives, other threads that claim the same thing, such as a file to change, have to wait. Things are
// the same when they have the same type and value.
//
// A thread must not claim a thing twice: it would wait for itself. Whoever claims both the number of a file
// (XpImageIo) and its path (XpFile) claims the number first: otherwise two threads could wait for each other.
template <class Thing>
class [[nodiscard]] XpClaim
{
public:
    explicit XpClaim(const Thing& thing) : m_thing(thing)
    {
        std::unique_lock lock(s_mutex);
        s_isFree.wait(lock, [&] { return s_claimed.insert(m_thing).second; });
    }
    ~XpClaim()
    {
        {
            const std::lock_guard lock(s_mutex);
            s_claimed.erase(m_thing);
        }
        s_isFree.notify_all();
    }
    XpClaim(const XpClaim&) = delete;
    XpClaim& operator=(const XpClaim&) = delete;

private:
    static inline std::mutex s_mutex;
    static inline std::condition_variable s_isFree;
    static inline std::set<Thing> s_claimed; // guarded by the mutex

    const Thing m_thing;
};
