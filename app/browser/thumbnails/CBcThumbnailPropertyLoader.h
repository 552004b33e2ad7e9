#pragma once

#include "BcThumbnailItem.h"
#include "BfUIPlug.h"

// Fills the items of a folder from what is remembered of them, from the label file and from their own files,
// on all processors. The browser owns it. Any thread may call the methods, which return at once, except those
// that load on the calling thread.
//
// A run begins with BF_NOTIFY_BROWSER_PROPERTIES_LOAD_STARTED to the grid.
// BF_NOTIFY_BROWSER_ITEM_PROPERTIES_LOADED brings each item, in the order of the folder, unless ReadNext
// changes it. At the end come BF_NOTIFY_BROWSER_PROPERTIES_LOAD_FINISHED to the grid and
// BF_NOTIFY_BROWSER_MODEL_LENS_UPDATED, also when the run was stopped, unless another one has begun.
class CBcThumbnailPropertyLoader
{
public:
    // The plug leads to the grid.
    CBcThumbnailPropertyLoader(const BfUIPlug& plug, CBcDBManager& dbManager)
        : m_plug(plug), m_dbManager(dbManager)
    {
    }

    // Starts a run, and stops the one before. The items are those of the content's pictures. It begins as
    // ReadNext says.
    void Request(XpSharedPtr<const BcFolderContent> content, BcThumbnailItems items,
                 const XpSharedPtr<BcThumbnailItem>& next);
    void Stop() { m_runs.Stop(); }
    // Has the run go on with this item, some before it and all behind it. Those that were passed over come
    // last. Does nothing when the item is null or read already.
    void ReadNext(const XpSharedPtr<BcThumbnailItem>& item);

    // Reads all of an item, or only the properties, from its file on the calling thread.
    static void LoadItem(BcThumbnailItem& item);
    static void LoadItemProperties(BcThumbnailItem& item);
    // Calls `load` for each number below `count`, several at a time. Meanwhile, it calls `handOn` for one
    // loaded number after the other, in their order and on this thread. Returns how many were handed on
    // before a stop.
    static size_t LoadInOrder(size_t count, const std::stop_token& stop,
                              const std::function<void(size_t)>& load,
                              const std::function<void(size_t)>& handOn);

private:
    // The items of a run, in the order in which they are read.
    struct Queue
    {
        BcThumbnailItems items;
        size_t begunCount = 0; // so many have been begun, and keep their places
    };

    void Run(const BcFolderContent& content, Queue& queue, const std::stop_token& stop);
    void Remember(const BcFolderContent& content, const BcThumbnailItems& items, size_t count,
                  const XpDateTime& start);
    void TellGrid(bfNotificationCode code) const;

    const BfUIPlug& m_plug;
    CBcDBManager& m_dbManager;

    std::mutex m_queueMutex;  // guards all queues
    XpWeakPtr<Queue> m_queue; // of the last run
    std::atomic<int> m_lastRun = 0;
    BcLatestJob m_runs; // the last member: its jobs end before the others are destroyed
};
