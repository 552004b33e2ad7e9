#pragma once

#include "BcSwapFolder.h"
#include "BfSingleInstance.h"
#include "XpSharedPtr.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <stop_token>
#include <thread>

// A picture as the grid shows it, upright and in sRGB. It never changes: a sharper one is another object.
struct BcPreview
{
    XpSharedPtr<const XpPixmapNSImageRGBA8> pixmap;
    bool isSharp = false;
    uint32_t id = 0; // unique, for views that keep what they have made of the picture
};

// The pictures of the grid: those used last in memory, more of them on the disk. What somebody holds stays in
// memory. So only the image loader holds them for long, while they are on the screen.
//
// Any thread may call the methods. The cache lives longer than the browser.
class BcPreviewCache : public BfSingleInstance<BcPreviewCache>
{
public:
    explicit BcPreviewCache(int64_t memoryLimit = int64_t{256} << 20, int64_t swapLimit = int64_t{1} << 30);
    ~BcPreviewCache();

    // Returns at first what is quickly there, such as the small picture inside the file, and a sharp picture
    // when called again while that one is in memory. Empty when the file itself is no readable picture:
    // `isDamaged` tells that, but means nothing after a stop. When the disk fails, or `stop` comes first,
    // returns the picture from before, if there was one. Not for the main thread.
    XpSharedPtr<const BcPreview> GetPreview(const XpString& path, const std::stop_token& stop = {},
                                            bool* isDamaged = nullptr);
    // For the picture that the user waits for. Returns what is in memory, sharp or not, unless the file has
    // changed. Otherwise reads it from the disk at once, even while another thread reads the file for the
    // grid: that one gives way to others, and takes longer.
    XpSharedPtr<const XpPixmapNSImageRGBA8> GetQuickPicture(const XpString& path,
                                                            const std::stop_token& stop);
    // Called when the file has changed. The old picture is shown until there is a new one. Doesn't wait for
    // the disk.
    void Outdate(const XpString& path);

private:
    struct FileState
    {
        int64_t size = -1; // of a file that can't be examined
        XpString folderMark;
        int64_t changed = 0;
        int64_t written = 0;

        bool operator==(const FileState&) const = default;
    };
    struct Entry
    {
        XpString path;
        FileState file; // when it was read
        bool isOutdated = false;
        // Whether a thread reads the file, or writes the picture to the disk. Others wait, and the entry
        // isn't removed.
        bool isBusy = false;
        XpSharedPtr<const BcPreview> preview; // empty unless in memory
        uint64_t lastUse = 0;
        uint32_t swapFile = 0; // 0 when there is none
        int64_t swapBytes = 0;
    };
    using Picture = std::unique_ptr<XpPixmapNSImageRGBA8>;

    static FileState Examine(const XpString& path);
    static Picture ReadPicture(const XpString& path, const std::stop_token& stop, bool* isSharp,
                               bool* isDamaged);
    Entry& FindEntry(const XpString& path);
    void Touch(Entry& entry);
    XpSharedPtr<const BcPreview> KeepInMemory(Entry& entry, Picture picture, bool isSharp);
    void DropFromMemory(Entry& entry);
    uint32_t DropFromSwap(Entry& entry);
    void RemoveIfEmpty(Entry& entry);

    void SwapPictures();
    Entry* FindLongestUnused();
    void MoveOut(Entry& entry, std::unique_lock<std::mutex>& lock);
    void WriteToSwap(Entry& entry, std::unique_lock<std::mutex>& lock);
    void TrimSwap(std::unique_lock<std::mutex>& lock);

    const int64_t m_memoryLimit;
    const int64_t m_swapLimit;
    BcSwapFolder m_swapFolder;

    std::mutex m_mutex; // guards what follows; never held while a file is touched
    std::map<XpString, Entry> m_entries;
    std::map<uint64_t, Entry*> m_inMemory; // by last use
    std::map<uint32_t, Entry*> m_inSwap;   // by file: the oldest is the first
    int64_t m_memoryBytes = 0;
    int64_t m_swapBytes = 0;
    uint64_t m_useCount = 0;
    uint32_t m_lastId = 0;
    bool m_isSwapOn = false;
    bool m_isMemoryFull = false;
    bool m_isEnding = false;
    std::condition_variable m_freed; // an entry is no longer busy
    std::condition_variable m_swapNeeded;

    std::thread m_thread;
};

inline BcPreviewCache* BfGetPreviewCache() // null when there is none
{
    return BcPreviewCache::GetInstance();
}
