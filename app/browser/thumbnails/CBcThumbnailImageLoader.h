#pragma once

#include "BcLatestJob.h"
#include "BcThumbnailItem.h"
#include "BfSingleInstance.h"

#include <list>
#include <thread>

// Loads the thumbnails of the pictures that are on the screen, and no others, on all processors but one:
// first one for each, then sharp ones. It keeps them in memory while they are on the screen. Pictures on a
// disk that hangs hold up no others. Those on a disk that fails are tried again for a minute.
//
// The browser owns it. Any thread may call the methods, which return at once.
class CBcThumbnailImageLoader : public BfSingleInstance<CBcThumbnailImageLoader>
{
public:
    CBcThumbnailImageLoader();
    ~CBcThumbnailImageLoader(); // the pictures that are being read stay unfinished

    // The displayed list.
    void SetItems(XpSharedPtr<const BcThumbnailItems> items);
    // The part of it that is on the screen; the last one belongs to it. Nothing is loaded while it reaches
    // behind the list. Never waits: scrolling calls it for each frame.
    void SetVisibleRange(xpint32 first, xpint32 last);
    // It loads nothing before it is enabled, or while the grid moves.
    void SetEnabled(bool isEnabled);
    // Looks at all of them again, because one has lost its thumbnail.
    void Restart();

private:
    struct alignas(8) Range // so that every compiler reads and writes it at once
    {
        xpint32 first = 0;
        xpint32 last = -1;

        bool operator==(const Range&) const = default;
    };
    struct Cell
    {
        XpSharedPtr<BcThumbnailItem> item;
        XpSharedPtr<const BcPreview> preview; // held, so that it stays in memory
        std::array<bool, 2> isTried{};        // for any picture, for a sharp one
    };
    struct Reading
    {
        const BcThumbnailItem* item;
        bool isReplaced = false; // its thread, by another one
    };
    struct Thread
    {
        std::atomic<bool> isDone = false;
        std::jthread thread;
    };

    void StartThread();
    void ReplaceThreads();
    void WakeThread();
    void UpdateCells();
    void LoadThumbnails();
    void TryAgainLater();
    XpSharedPtr<BcThumbnailItem> FindNextItem();

    std::atomic<Range> m_range{Range()};
    std::atomic<unsigned> m_changeCount = 0; // of all that may bring work; the threads wait for it

    std::stop_source m_stop; // when it ends

    std::mutex m_mutex; // guards what follows; never held while files are read
    XpSharedPtr<const BcThumbnailItems> m_items;
    bool m_isEnabled = false;
    Range m_cellRange;
    std::vector<Cell> m_cells; // on the screen
    std::vector<Reading> m_readings;
    std::list<Thread> m_threads;
    BcLatestJob m_laterTries;
};
