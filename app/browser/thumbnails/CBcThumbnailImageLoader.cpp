#include "CBcThumbnailImageLoader.h"

#include "BcPreviewCache.h"
#include "XpProcessorCount.h"
#include "XpThread.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>

CBcThumbnailImageLoader::CBcThumbnailImageLoader()
{
    // One processor stays free for the window.
    const unsigned count = std::max(XpGetProcessorCount(), 2u) - 1;
    const std::lock_guard lock(m_mutex);
    for (unsigned i = 0; i < count; ++i)
        StartThread();
}

CBcThumbnailImageLoader::~CBcThumbnailImageLoader()
{
    m_stop.request_stop();
    ++m_changeCount;
    m_changeCount.notify_all();
    m_threads.clear();
}

// With the lock held.
void CBcThumbnailImageLoader::StartThread()
{
    std::erase_if(m_threads, [](const Thread& thread) { return thread.isDone.load(); });
    Thread& thread = m_threads.emplace_back();
    thread.thread = std::jthread([this, &thread] {
        LoadThumbnails();
        thread.isDone = true;
    });
}

// With the lock held. Replaces each thread that still reads a picture of another folder: its disk may hang.
void CBcThumbnailImageLoader::ReplaceThreads()
{
    for (Reading& reading : m_readings)
        if (!reading.item->m_bListed && !std::exchange(reading.isReplaced, true))
            StartThread();
}

// Wakes only one thread, so that the caller loses no time. That one wakes the next when it finds work.
void CBcThumbnailImageLoader::WakeThread()
{
    ++m_changeCount;
    m_changeCount.notify_one();
}

void CBcThumbnailImageLoader::SetItems(XpSharedPtr<const BcThumbnailItems> items)
{
    {
        const std::lock_guard lock(m_mutex);
        m_items.swap(items); // the old list is destroyed without the lock
        UpdateCells();
        ReplaceThreads();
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
    for (;;) {
        const unsigned changeCount = m_changeCount;
        if (m_stop.stop_requested())
            return;
        const XpSharedPtr<BcThumbnailItem> item = FindNextItem();
        if (!item) {
            lock.unlock();
            m_changeCount.wait(changeCount);
            lock.lock();
            continue;
        }
        m_readings.push_back({item.get()});
        lock.unlock();
        m_changeCount.notify_one();
        const bool wasBroken = item->m_bBroken;
        const XpSharedPtr<const BcPreview> preview = item->LoadThumbnail(m_stop.get_token());
        if (item->m_bBroken && !wasBroken && item->LacksThumbnail(false))
            TryAgainLater();
        lock.lock();
        if (const auto cell = std::ranges::find(m_cells, item, &Cell::item); cell != m_cells.end())
            cell->preview = preview;
        const auto reading = std::ranges::find(m_readings, item.get(), &Reading::item);
        const bool isReplaced = reading->isReplaced;
        m_readings.erase(reading);
        if (isReplaced)
            return;
    }
}

// Tries again after longer and longer pauses: a network or a card reader may have failed for a moment only.
void CBcThumbnailImageLoader::TryAgainLater()
{
    m_laterTries.Start([this](const std::stop_token& stop) {
        std::mutex mutex;
        std::condition_variable_any stopped;
        std::unique_lock lock(mutex);
        for (std::chrono::seconds pause(1); pause <= std::chrono::seconds(32); pause *= 2) {
            (void)stopped.wait_for(lock, stop, pause, [] { return false; });
            if (stop.stop_requested())
                return;
            Restart();
        }
    });
}

// With the lock held. Returns null when there is nothing to load. Nothing is tried again before the next
// UpdateCells, or a missing file would be tried for ever.
XpSharedPtr<BcThumbnailItem> CBcThumbnailImageLoader::FindNextItem()
{
    if (!m_isEnabled)
        return nullptr;
    if (!(m_cellRange == m_range.load()))
        UpdateCells();
    for (const bool isSharp : {false, true}) {
        for (Cell& cell : m_cells) {
            if (cell.isTried[isSharp] || !cell.item->LacksThumbnail(isSharp) ||
                std::ranges::find(m_readings, cell.item.get(), &Reading::item) != m_readings.end())
                continue;
            cell.isTried[isSharp] = true;
            return cell.item;
        }
    }
    return nullptr;
}
