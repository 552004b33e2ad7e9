#include "BcLbFileWatch.h"

#include "XpFile.h"

#include <utility>

void BcLbFileWatch::Start(const XpString& path)
{
    m_path = path;
    m_known = m_last = ReadState();
    m_ownWriteLooks = 0;
}

BcLbFileWatch::Change BcLbFileWatch::Look()
{
    const bool isOwn = m_ownWriteLooks > 0;
    if (isOwn)
        --m_ownWriteLooks;
    const State now = ReadState();
    const State before = std::exchange(m_last, now);
    if (now.size < 0 || now == m_known || !(now == before))
        return Change::None;
    m_known = now;
    m_ownWriteLooks = 0;
    return isOwn ? Change::OwnWrite : Change::Outside;
}

BcLbFileWatch::State BcLbFileWatch::ReadState() const
{
    XpFile file(m_path);
    return {file.GetModificationTime(), file.GetSize()};
}
