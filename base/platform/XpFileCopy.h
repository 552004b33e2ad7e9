#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>

// One of several files that are copied to a disk without a pause: one at a time is read and written, but
// while the disk still has to take it, the next has its turn. A disk that hangs holds up only the destructor.
class XpFileCopy
{
public:
    // Shared by the files.
    struct Turn
    {
        std::mutex mutex; // guards the next one, and what changes in the files
        bool isTaken = false;
        std::condition_variable_any changed;
    };

    // As XpCopyPath. Returns when the next file may be copied, or all is cancelled.
    XpFileCopy(const XpString& source, const XpString& destination, const std::shared_ptr<Turn>& turn,
               const std::stop_token& cancel);
    XpFileCopy(const XpFileCopy&) = delete;
    XpFileCopy& operator=(const XpFileCopy&) = delete;

    // Nothing while it isn't copied, or the disk still has to take it.
    std::optional<XpResult> GetResult() const;
    // Waits for that. Cancelled, it returns at once: a file that the disk has by then stays, all else goes.
    XpResult Wait();

private:
    void Run(const XpString& source, const XpString& destination);
    bool Flush(int file);
    void TakeTurn();
    void EndTurn();

    const std::shared_ptr<Turn> m_turn;
    const std::stop_token m_cancel;
    bool m_isWritten = false;
    bool m_isOnDisk = false; // and gets its name
    bool m_isLeft = false;
    std::optional<XpResult> m_result;
    std::jthread m_thread; // ends before anything that it uses goes
};
