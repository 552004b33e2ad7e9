#pragma once

#include <condition_variable>
#include <mutex>
#include <set>

// Lives while one thread alone may do something with a thing, such as change a file. Others who claim the
// same thing wait, and nobody else does. It is known by its value, among all of its type in the program.
//
// No thread claims a thing twice. Of two, a picture comes first (XpImageIo), then its copy (XpFile).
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
