#include "CBcThumbnailImageLoader.h"

#include "BcPreviewCache.h"
#include "XpProcessorCount.h"
#include "XpThread.h"

#include <algorithm>

CBcThumbnailImageLoader::CBcThumbnailImageLoader()
{
    // One processor stays free for the window.
    const unsigned count = std::max(XpGetProcessorCount(), 2u) - 1;
    for (unsigned i = 0; i < count; ++i)
        m_threads.emplace_back([this] { LoadThumbnails(); });
}

CBcThumbnailImageLoader::~CBcThumbnailImageLoader()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    ++m_changeCount;
    m_changeCount.notify_all();
    m_threads.clear();
}

// Only one, to lose no time. It wakes the next when it finds work.
void CBcThumbnailImageLoader::WakeThread()
{
    ++m_changeCount;
    m_changeCount.notify_one();
}

void CBcThumbnailImageLoader::SetItems(XpSharedPtr<const BcThumbnailItems> items)
{
    {
        const std::lock_guard lock(m_mutex);
        m_items.swap(items); // the old ones go without the lock
        UpdateCells();
    }
    WakeThread();
}

void CBcThumbnailImageLoader::SetVisibleRange(xpint32 first, xpint32 last)
{
    const Range range{first, last};
    if (!(m_range.exchange(range) == range))
        WakeThread();
}

void CBcThumbnailImageLoader::SetEnabled(bool isEnabled)
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnabled = isEnabled;
        UpdateCells();
    }
    WakeThread();
}

void CBcThumbnailImageLoader::Restart()
{
    {
        const std::lock_guard lock(m_mutex);
        UpdateCells();
    }
    WakeThread();
}

// With the lock held.
void CBcThumbnailImageLoader::UpdateCells()
{
    if (!m_isEnabled)
        return;
    m_cellRange = m_range;
    m_cells.clear();
    if (m_items && m_cellRange.first >= 0 && m_cellRange.last < xpint32(m_items->size()))
        for (xpint32 i = m_cellRange.first; i <= m_cellRange.last; ++i)
            m_cells.push_back({(*m_items)[size_t(i)], (*m_items)[size_t(i)]->GetPreview()});
}

void CBcThumbnailImageLoader::LoadThumbnails()
{
    XpThread::GiveWay(2); // to the window, and to the picture that is developed in it
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        const unsigned changeCount = m_changeCount;
        const XpSharedPtr<BcThumbnailItem> item = FindNextItem();
        if (!item) {
            lock.unlock();
            m_changeCount.wait(changeCount);
            lock.lock();
            continue;
        }
        m_busy.push_back(item.get());
        lock.unlock();
        m_changeCount.notify_one();
        const XpSharedPtr<const BcPreview> preview = item->LoadThumbnail();
        lock.lock();
        std::erase(m_busy, item.get());
        if (const auto cell = std::ranges::find(m_cells, item, &Cell::item); cell != m_cells.end())
            cell->preview = preview;
    }
}

// With the lock held. Each is tried once: its file may be missing for a while.
XpSharedPtr<BcThumbnailItem> CBcThumbnailImageLoader::FindNextItem()
{
    if (!m_isEnabled)
        return nullptr;
    if (!(m_cellRange == m_range.load()))
        UpdateCells();
    for (const bool isSharp : {false, true}) {
        for (Cell& cell : m_cells) {
            if (cell.isTried[isSharp] || !cell.item->LacksThumbnail(isSharp) ||
                std::ranges::find(m_busy, cell.item.get()) != m_busy.end())
                continue;
            cell.isTried[isSharp] = true;
            return cell.item;
        }
    }
    return nullptr;
}
