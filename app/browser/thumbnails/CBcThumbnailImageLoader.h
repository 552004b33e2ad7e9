#pragma once

#include "BcLatestJob.h"
#include "BcThumbnailItem.h"
#include "BfSingleInstance.h"

#include <list>
#include <thread>

// Loads the thumbnails of the pictures that are on the screen, and no others, on all processors but one:
// first one for each, then sharp ones. It keeps them in memory while they are on the screen. Pictures on a
// disk that hangs don't hold up the next folder. Those on a disk that fails are tried again for a minute.
//
// The browser owns it. Any thread may call the methods, which return at once.
class CBcThumbnailImageLoader : public BfSingleInstance<CBcThumbnailImageLoader>
{
public:
    CBcThumbnailImageLoader();
    ~CBcThumbnailImageLoader(); // the pictures that are being read stay unfinished

    // The displayed list.
    void SetItems(XpSharedPtr<const BcThumbnailItems> items);
    // The part of the displayed list that is on the screen; the last one belongs to it. Nothing is loaded
    // while it reaches beyond the end of the list. Never waits: scrolling calls it for each frame.
    void SetVisibleRange(xpint32 first, xpint32 last);
    // Nothing is loaded while the loader is disabled, as it is at first and between two folders.
    void SetEnabled(bool isEnabled);
    // Looks once more for thumbnails to load, for instance because a file has changed.
    void Restart();

private:
    struct alignas(8) Range // so that std::atomic needs no lock for it
    {
        xpint32 first = 0;
        xpint32 last = -1;

        bool operator==(const Range&) const = default;
    };
    struct Cell
    {
        XpSharedPtr<BcThumbnailItem> item;
        XpSharedPtr<const BcPreview> preview; // held, so that it stays in memory
        std::array<bool, 2> isTried{};        // [0] for any thumbnail, [1] for a sharp one
    };
    struct Reading
    {
        const BcThumbnailItem* item;
        bool isReplaced = false; // whether a new thread was started in the place of the one that reads it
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
    std::atomic<unsigned> m_changeCount = 0; // raised by all that may bring work; idle threads wait for that

    std::stop_source m_stop; // requested by the destructor

    std::mutex m_mutex; // guards the next six; never held while files are read
    XpSharedPtr<const BcThumbnailItems> m_items;
    bool m_isEnabled = false;
    Range m_cellRange;
    std::vector<Cell> m_cells; // on the screen
    std::vector<Reading> m_readings;
    std::list<Thread> m_threads;
    BcLatestJob m_laterTries;
};
