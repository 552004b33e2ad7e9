#include "CBcThumbnailPropertyLoader.h"

#include "BcLabelInfo.h"
#include "BfLastSaves.h"
#include "BfLensTable.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRevision.h"
#include "XpForAll.h"
#include "XpImageIo.h"
#include "XpPathText.h"
#include "XpThread.h"
#include "XpTiffTagStringsFacade.h"
#include "XpTiffTagTexts.h"

#include <algorithm>
#include <string>

namespace {

// How many items ReadNext puts before the wanted one: half of the first screen.
constexpr ptrdiff_t countBeforeAwaited = 50;

// In bytes: file names on memory cards may have 765. A damaged name of a camera may have 64 KB, and a folder
// thousands of them.
constexpr xpint32 longestText = 1000;

void LookAtFile(BcThumbnailItem& item)
{
    const std::optional<XpFileFacts> file = XpGetFileFacts(item.GetPath());
    item.m_fileSize = file ? file->size : -1;
    item.m_fileNumber = file ? file->number : 0;
    if (file)
        item.SetShownFile(*file);
}

XpString GetChangeTime(const std::optional<XpFileFacts>& file)
{
    return file ? XpString(std::to_string(file->changed)) : XpString();
}

// Whether the file may have changed since it was read at `knownAt`. Its change time must be the same as then,
// because a server's clock may be late, and give a new change an old time. It must also lie before `knownAt`,
// because two changes within a second may get the same time.
bool HasChanged(const BcThumbnailItem& item, const XpDateTime& knownAt)
{
    const std::optional<XpFileFacts> file = XpGetFileFacts(item.GetPath());
    return !file || !(GetChangeTime(file) == item.GetProperty("Change time")) ||
           !(XpDateTime(time_t(file->changed / 1'000'000'000)) < knownAt) ||
           XpIsWrittenSince(item.GetPath(), knownAt.ToTime_t());
}

// Returns false when what was remembered of the picture still holds, so that its file needn't be read.
bool FillItem(BcThumbnailItem& item, const XpDateTime& knownAt)
{
    // GetMarks comes first. Stars that were given just now are either not in the file yet, and GetMarks notes
    // them, or they are, and HasChanged notices that.
    (void)item.GetMarks();
    const bool isKnown = !item.GetProperties()->empty() && !HasChanged(item, knownAt);
    if (isKnown)
        LookAtFile(item);
    else
        CBcThumbnailPropertyLoader::LoadItem(item);
    return !isKnown;
}

// False when the file couldn't be read, which leaves no width in "Image size": the next time, it may be fine.
bool IsToRemember(const BcThumbnailItem& item)
{
    return !item.m_bBroken && !item.GetProperty("Image size").GetView().starts_with(' ');
}

} // namespace

void CBcThumbnailPropertyLoader::LoadItemProperties(BcThumbnailItem& item)
{
    static const XpStringsManager noTable;
    const XpString& path = item.GetPath();
    // Taken before the file is read, so that a change made meanwhile is noticed the next time.
    const XpString changeTime = GetChangeTime(XpGetFileFacts(path));
    XpStringsManagerList strings;
    if (BfGetStringsManager())
        strings.Add(BfGetStringsManager());
    const XpStringsManager* lensTable = BfGetLensTable();
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    const XpSharedPtr<XpTiffTagManager> tags = codec ? codec->GetTiffTagManager(path) : nullptr;
    bool hasFailed = false;
    const std::optional<xpint8u> stars = BcLabelInfo::GetInstance().ReadStars(path, &hasFailed);
    if ((hasFailed || (codec && codec->HasReadError())) && !item.m_bBroken)
        return item.SetProperties(std::make_shared<BcProperties>()); // left empty, to be read again later
    std::map<XpString, XpString> texts{{"Change time", changeTime}};
    XpTiffTagStringsFacade(path, tags, strings, lensTable ? *lensTable : noTable).GetFileProperties(&texts);

    XpString& taken = texts["Date taken"];
    XpString& modified = texts["Date modified"];
    XpDateTime changed; // the modification time, which a copy may keep
    if (!XpIsExifDate(modified) && XpFile(path).GetFileTime(nullptr, &changed, nullptr) == XpOK)
        modified = changed.Format();
    if (!XpIsExifDate(taken))
        taken = modified;
    if (stars)
        texts["Rating"].Format("%d", *stars);
    auto properties = std::make_shared<BcProperties>();
    properties->Reserve(std::size(BcProperties::names));
    for (const char* name : BcProperties::names)
        properties->Add(name, texts[name].Left(longestText));
    item.SetProperties(std::move(properties));
}

void CBcThumbnailPropertyLoader::LoadItem(BcThumbnailItem& item)
{
    LookAtFile(item);
    item.m_bBroken = !XpIsReadablePath(item.GetPath());
    LoadItemProperties(item);
}

void CBcThumbnailPropertyLoader::Request(XpSharedPtr<const BcFolderContent> content, BcThumbnailItems items,
                                         const XpSharedPtr<BcThumbnailItem>& next)
{
    const int run = ++m_lastRun;
    const auto queue = std::make_shared<Queue>(Queue{std::move(items)});
    {
        const std::lock_guard lock(m_queueMutex);
        m_queue = queue;
    }
    ReadNext(next);
    TellGrid(BF_NOTIFY_BROWSER_PROPERTIES_LOAD_STARTED);
    m_runs.Start([this, run, content = std::move(content), queue](const std::stop_token& stop) {
        Run(*content, *queue, stop);
        if (run != m_lastRun)
            return;
        TellGrid(BF_NOTIFY_BROWSER_PROPERTIES_LOAD_FINISHED);
        BfPostNotification(std::make_shared<BfNotificationInternal>(
            nullptr, BF_NOTIFY_BROWSER_MODEL_LENS_UPDATED, nullptr, true, true));
    });
}

void CBcThumbnailPropertyLoader::ReadNext(const XpSharedPtr<BcThumbnailItem>& item)
{
    const std::lock_guard lock(m_queueMutex);
    const XpSharedPtr<Queue> queue = m_queue.lock();
    if (!queue)
        return;
    const auto end = queue->items.end();
    const auto next = queue->items.begin() + ptrdiff_t(queue->begunCount);
    if (const auto found = std::find(next, end, item); found != end)
        std::rotate(next, found - std::min(found - next, countBeforeAwaited), end);
}

void CBcThumbnailPropertyLoader::TellGrid(bfNotificationCode code) const
{
    m_plug.PostNotification(std::make_shared<BfThumbnailNotification>(nullptr, code, nullptr, true, false));
}

size_t CBcThumbnailPropertyLoader::LoadInOrder(size_t count, const std::stop_token& stop,
                                               const std::function<void(size_t)>& load,
                                               const std::function<void(size_t)>& handOn)
{
    std::vector<std::atomic_flag> isLoaded(count);
    const std::jthread reader([&] {
        XpThread::GiveWay(3); // also to the thumbnails on the screen
        XpForAll(count, [&](size_t i) {
            BfGetLastSaves().LetPass();
            if (!stop.stop_requested())
                load(i);
            isLoaded[i].test_and_set();
            isLoaded[i].notify_one();
        });
    });
    for (size_t i = 0; i < count; ++i) {
        isLoaded[i].wait(false);
        if (stop.stop_requested())
            return i; // this one may not have been loaded
        handOn(i);
    }
    return count;
}

void CBcThumbnailPropertyLoader::Run(const BcFolderContent& content, Queue& queue,
                                     const std::stop_token& stop)
{
    const BcThumbnailItems& items = queue.items;
    const XpDateTime start = XpDateTime::GetCurrentTime();
    BcLabelInfo::GetInstance().Open(content.folder);
    std::jthread marks([&] {
        std::set<XpString> names;
        for (const BcFolderContent::Picture& picture : content.pictures)
            names.insert(XpGetFileName(picture.path));
        BcLabelInfo::GetInstance().Follow(content.folder, names, stop);
    });
    std::atomic<size_t> readCount = 0;
    const auto begin = [&](size_t i) -> BcThumbnailItem& {
        const std::lock_guard lock(m_queueMutex);
        queue.begunCount = std::max(queue.begunCount, i + 1);
        return *items[i];
    };
    const size_t count = LoadInOrder(
        items.size(), stop, [&](size_t i) { readCount += FillItem(begin(i), content.knownAt); },
        [&](size_t i) {
            BfPostNotification(std::make_shared<BfThumbnailNotification>(
                nullptr, BF_NOTIFY_BROWSER_ITEM_PROPERTIES_LOADED, BfMakeData(items[i]), true, false));
        });
    marks.join();
    {
        const std::lock_guard lock(m_queueMutex);
        queue.begunCount = items.size(); // also after a stop: from now on, none changes its place
    }

    if (readCount > 0 || items.empty())
        Remember(content, items, count, start);
}

void CBcThumbnailPropertyLoader::Remember(const BcFolderContent& content, const BcThumbnailItems& items,
                                          size_t count, const XpDateTime& start)
{
    const auto known = std::ranges::count_if(content.pictures, [](const BcFolderContent::Picture& picture) {
        return picture.properties != nullptr;
    });
    if (count < size_t(known))
        return; // it was stopped, and more is remembered already
    auto result = std::make_shared<BcFolderContent>();
    result->folder = content.folder;
    result->folderMark = content.folderMark;
    result->isReadable = content.isReadable;
    result->knownAt = start;
    result->pictures.resize(items.size());
    for (size_t i = 0; i < items.size(); ++i) {
        const BcThumbnailItem& item = *items[i];
        result->pictures[size_t(item.GetFolderIndex())] = {
            item.GetPath(), i < count && IsToRemember(item) ? item.GetProperties() : nullptr};
    }
    m_dbManager.Save(std::move(result));
}
