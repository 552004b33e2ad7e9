#include "BcPreviewCache.h"

#include "BfLastSaves.h"
#include "XpFileQueries.h"
#include "XpImageIo.h"
#include "XpPathText.h"
#include "XpThread.h"

#include <algorithm>
#include <chrono>

namespace {

// Twice the largest place in the grid and in the strip, for dense screens.
constexpr XpSize sharpSize{408, 324};
// When the cache hasn't run full for so long, the user has probably stopped scrolling, and free memory is
// returned to the system.
constexpr std::chrono::seconds quietTime(1);

// Whether the error may pass, because the cause isn't the file itself.
bool MayPass(XpResult error)
{
    constexpr XpResult errors[] = {XpErrFileRead, XpErrFileNotFound, XpErrFileOpenFailed,
                                   XpErrFileTooManyOpen};
    return std::ranges::find(errors, error) != std::end(errors);
}

} // namespace

BcPreviewCache::BcPreviewCache(int64_t memoryLimit, int64_t swapLimit)
    : m_memoryLimit(memoryLimit), m_swapLimit(swapLimit), m_thread([this] { SwapPictures(); })
{
}

BcPreviewCache::~BcPreviewCache()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_swapNeeded.notify_one();
    m_thread.join();
}

BcPreviewCache::FileState BcPreviewCache::Examine(const XpString& path)
{
    FileState state;
    if (const std::optional<XpFileFacts> file = XpGetFileFacts(path))
        state = {file->size, "", file->changed, file->written};
    state.folderMark = XpGetFolderMark(XpGetDirectory(path)); // another card may have an equal file
    return state;
}

// Returns the small picture inside the file, or a sharp one if `isSharp` asks for it or there is no small
// one. Afterwards, `isSharp` tells which it is.
BcPreviewCache::Picture BcPreviewCache::ReadPicture(const XpString& path, const std::stop_token& stop,
                                                    bool* isSharp, bool* isDamaged)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    *isDamaged = !codec;
    if (!codec)
        return nullptr;
    codec->SetStop(stop);
    if (!*isSharp)
        if (Picture picture = codec->LoadThumbnail(path))
            return picture;
    *isSharp = true;
    Picture picture = codec->LoadScaled(path, sharpSize, nullptr, true, true);
    *isDamaged = !picture && !MayPass(codec->GetLastError());
    return picture;
}

XpSharedPtr<const BcPreview> BcPreviewCache::GetPreview(const XpString& path, const std::stop_token& stop,
                                                        bool* isDamaged)
{
    bool isFilesFault = false;
    BfGetLastSaves().LetPass();
    const FileState file = Examine(path);
    const bool isThere = file.size >= 0; // without its memory card, a picture is shown as it was
    std::unique_lock lock(m_mutex);
    Entry* entry = &FindEntry(path);
    const XpSharedPtr<const BcPreview> before = entry->preview;
    while (entry->isBusy) {
        m_freed.wait(lock);
        entry = &FindEntry(path);
    }
    const bool isStale = entry->isOutdated || (isThere && !(file == entry->file));
    XpSharedPtr<const BcPreview> known = isStale ? nullptr : entry->preview;
    if (known && (known->isSharp || known != before)) {
        Touch(*entry);
        return known;
    }
    const uint32_t swapFile = isStale ? 0 : entry->swapFile;
    entry->isBusy = true;
    entry->isOutdated = false;

    lock.unlock();
    Picture picture = swapFile ? m_swapFolder.Read(swapFile) : nullptr;
    const bool isFromSwap = picture != nullptr;
    bool isSharp = isFromSwap || known;
    if (!picture) {
        BfGetLastSaves().LetPass();
        picture = ReadPicture(path, stop, &isSharp, &isFilesFault);
        if (stop.stop_requested())
            picture = nullptr; // its colour profile may be missing
    }
    if (isDamaged)
        *isDamaged = isFilesFault;
    lock.lock();

    entry->isBusy = false;
    m_freed.notify_all();
    if (!picture && (!isThere || !isFilesFault || stop.stop_requested())) {
        entry->isOutdated |= isStale;
        known = entry->preview;
        RemoveIfEmpty(*entry);
        return known;
    }
    const uint32_t uselessFile = isFromSwap ? 0 : DropFromSwap(*entry);
    XpSharedPtr<const BcPreview> preview;
    if (picture) {
        if (isThere)
            entry->file = file;
        preview = KeepInMemory(*entry, std::move(picture), isSharp);
    } else {
        DropFromMemory(*entry);
        RemoveIfEmpty(*entry);
    }
    lock.unlock();
    if (uselessFile)
        m_swapFolder.Remove(uselessFile);
    return preview;
}

XpSharedPtr<const XpPixmapNSImageRGBA8> BcPreviewCache::GetQuickPicture(const XpString& path,
                                                                        const std::stop_token& stop)
{
    const FileState file = Examine(path);
    bool isBusy = false;
    {
        const std::lock_guard lock(m_mutex);
        if (const auto found = m_entries.find(path); found != m_entries.end()) {
            const Entry& entry = found->second;
            if (entry.preview && !entry.isOutdated && entry.file == file)
                return entry.preview->pixmap;
            isBusy = entry.isBusy;
        }
    }
    if (isBusy) {
        bool isSharp = false;
        bool isDamaged = false;
        return ReadPicture(path, stop, &isSharp, &isDamaged);
    }
    const XpSharedPtr<const BcPreview> preview = GetPreview(path, stop);
    return preview ? preview->pixmap : nullptr;
}

void BcPreviewCache::Outdate(const XpString& path)
{
    const std::lock_guard lock(m_mutex);
    if (const auto found = m_entries.find(path); found != m_entries.end())
        found->second.isOutdated = true;
}

BcPreviewCache::Entry& BcPreviewCache::FindEntry(const XpString& path)
{
    Entry& entry = m_entries[path];
    entry.path = path;
    return entry;
}

void BcPreviewCache::Touch(Entry& entry)
{
    m_inMemory.erase(entry.lastUse);
    entry.lastUse = ++m_useCount;
    m_inMemory[entry.lastUse] = &entry;
}

XpSharedPtr<const BcPreview> BcPreviewCache::KeepInMemory(Entry& entry, Picture picture, bool isSharp)
{
    const auto preview = std::make_shared<BcPreview>();
    preview->pixmap = std::move(picture);
    preview->isSharp = isSharp;
    preview->id = ++m_lastId;
    DropFromMemory(entry);
    entry.preview = preview;
    m_memoryBytes += preview->pixmap->bytes;
    Touch(entry);
    if (m_memoryBytes > m_memoryLimit) {
        m_isMemoryFull = true;
        m_swapNeeded.notify_one();
    }
    return preview;
}

void BcPreviewCache::DropFromMemory(Entry& entry)
{
    if (!entry.preview)
        return;
    m_memoryBytes -= entry.preview->pixmap->bytes;
    m_inMemory.erase(entry.lastUse);
    entry.preview = nullptr;
}

// Returns the file to remove, or 0.
uint32_t BcPreviewCache::DropFromSwap(Entry& entry)
{
    m_inSwap.erase(entry.swapFile);
    m_swapBytes -= std::exchange(entry.swapBytes, 0);
    return std::exchange(entry.swapFile, 0);
}

void BcPreviewCache::RemoveIfEmpty(Entry& entry)
{
    if (!entry.isBusy && !entry.preview && !entry.swapFile)
        m_entries.erase(m_entries.find(entry.path));
}

void BcPreviewCache::SwapPictures()
{
    XpThread::GiveWay(2);
    const bool isOpen = m_swapFolder.Open();
    std::unique_lock lock(m_mutex);
    m_isSwapOn = isOpen;
    for (;;) {
        const auto isNeeded = [this] { return m_isEnding || m_isMemoryFull; };
        if (!m_swapNeeded.wait_for(lock, quietTime, isNeeded)) {
            lock.unlock();
            XpReturnFreeMemory();
            lock.lock();
            m_swapNeeded.wait(lock, isNeeded);
        }
        m_isMemoryFull = false;
        // An eighth more than needed, so that it doesn't begin anew with the next picture.
        while (!m_isEnding && m_memoryBytes > m_memoryLimit / 8 * 7) {
            Entry* entry = FindLongestUnused();
            if (!entry)
                break;
            MoveOut(*entry, lock);
            TrimSwap(lock);
        }
        if (m_isEnding)
            return;
    }
}

// Null when all are in use.
BcPreviewCache::Entry* BcPreviewCache::FindLongestUnused()
{
    for (size_t i = m_inMemory.size(); i > 0; --i) {
        Entry& entry = *m_inMemory.begin()->second;
        if (!entry.isBusy && entry.preview.use_count() == 1)
            return &entry;
        Touch(entry);
    }
    return nullptr;
}

void BcPreviewCache::MoveOut(Entry& entry, std::unique_lock<std::mutex>& lock)
{
    // When pictures arrive faster than the disk takes them, some are only dropped: so memory stays near its
    // limit.
    const bool isDiskLate = m_memoryBytes > m_memoryLimit / 8 * 9;
    if (entry.preview->isSharp && !entry.swapFile && m_isSwapOn && !isDiskLate)
        WriteToSwap(entry, lock);
    if (entry.preview.use_count() > 1) // somebody has taken it meanwhile
        return;
    DropFromMemory(entry);
    RemoveIfEmpty(entry);
}

void BcPreviewCache::WriteToSwap(Entry& entry, std::unique_lock<std::mutex>& lock)
{
    const BcPreview& preview = *entry.preview;
    entry.isBusy = true;
    lock.unlock();
    const int64_t bytes = m_swapFolder.Write(preview.id, *preview.pixmap);
    lock.lock();
    entry.isBusy = false;
    m_freed.notify_all();
    if (bytes == 0) {
        m_isSwapOn = false; // the disk may be full: nothing that the user must know
        return;
    }
    entry.swapFile = preview.id;
    entry.swapBytes = bytes;
    m_inSwap[entry.swapFile] = &entry;
    m_swapBytes += bytes;
}

void BcPreviewCache::TrimSwap(std::unique_lock<std::mutex>& lock)
{
    while (m_swapBytes > m_swapLimit) {
        Entry& oldest = *m_inSwap.begin()->second;
        const uint32_t file = DropFromSwap(oldest);
        RemoveIfEmpty(oldest);
        lock.unlock();
        m_swapFolder.Remove(file);
        lock.lock();
    }
}
