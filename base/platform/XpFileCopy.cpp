#include "XpFileCopy.h"

#include "WrittenFile.h"
#include "XpFileTransfer.h"

XpFileCopy::XpFileCopy(const XpString& source, const XpString& destination, const std::shared_ptr<Turn>& turn,
                       const std::stop_token& cancel)
    : m_turn(turn), m_cancel(cancel), m_thread([=, this] { Run(source, destination); })
{
    std::unique_lock lock(m_turn->mutex);
    m_turn->changed.wait(lock, m_cancel, [this] { return m_isWritten; });
}

std::optional<XpResult> XpFileCopy::GetResult() const
{
    const std::lock_guard lock(m_turn->mutex);
    return m_result;
}

XpResult XpFileCopy::Wait()
{
    std::unique_lock lock(m_turn->mutex);
    if (m_turn->changed.wait(lock, m_cancel, [this] { return m_result.has_value(); }))
        return *m_result;
    m_isLeft = true;
    return m_isOnDisk ? XpOK : XpErrFileCopyMove;
}

void XpFileCopy::Run(const XpString& source, const XpString& destination)
{
    TakeTurn();
    const XpResult result = XpCopyPath(source, destination, [this](int file) { return Flush(file); });
    {
        const std::lock_guard lock(m_turn->mutex);
        m_result = result;
    }
    EndTurn();
}

// First the content, then the name.
bool XpFileCopy::Flush(int file)
{
    EndTurn();
    const bool isFlushed = FlushToDisk(file);
    TakeTurn();
    const std::lock_guard lock(m_turn->mutex);
    if (m_isLeft)
        return m_isOnDisk;
    m_isOnDisk = isFlushed;
    return isFlushed;
}

void XpFileCopy::TakeTurn()
{
    std::unique_lock lock(m_turn->mutex);
    m_turn->changed.wait(lock, [this] { return !m_turn->isTaken; });
    m_turn->isTaken = true;
}

void XpFileCopy::EndTurn()
{
    const std::lock_guard lock(m_turn->mutex);
    m_turn->isTaken = false;
    m_isWritten = true;
    m_turn->changed.notify_all();
}
