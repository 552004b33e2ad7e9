#include "CBcThumbnailImageLoader.h"

#include "BcPreviewCache.h"
#include "XpProcessorCount.h"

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
    m_changed.notify_all();
    m_threads.clear();
}

void CBcThumbnailImageLoader::SetItems(XpSharedPtr<const BcThumbnailItems> items)
{
    const std::lock_guard lock(m_mutex);
    m_items = std::move(items);
    UpdateCells();
}

void CBcThumbnailImageLoader::SetVisibleRange(xpint32 first, xpint32 last)
{
    const std::lock_guard lock(m_mutex);
    m_first = first;
    m_last = last;
    UpdateCells();
}

void CBcThumbnailImageLoader::SetEnabled(bool isEnabled)
{
    const std::lock_guard lock(m_mutex);
    m_isEnabled = isEnabled;
    UpdateCells();
}

void CBcThumbnailImageLoader::Restart()
{
    const std::lock_guard lock(m_mutex);
    UpdateCells();
}

// With the lock held.
void CBcThumbnailImageLoader::UpdateCells()
{
    if (!m_isEnabled)
        return;
    m_cells.clear();
    if (m_items && m_first >= 0 && m_last < xpint32(m_items->size()))
        for (xpint32 i = m_first; i <= m_last; ++i)
            m_cells.push_back({(*m_items)[size_t(i)], (*m_items)[size_t(i)]->GetPreview()});
    m_changed.notify_all();
}

void CBcThumbnailImageLoader::LoadThumbnails()
{
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        const XpSharedPtr<BcThumbnailItem> item = FindNextItem();
        if (!item) {
            m_changed.wait(lock);
            continue;
        }
        m_busy.push_back(item.get());
        lock.unlock();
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
