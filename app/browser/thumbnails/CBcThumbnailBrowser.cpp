#include "CBcThumbnailBrowser.h"

#include "BcLabelInfo.h"
#include "BcLbViewController.h"
#include "BfDocument.h"
#include "BfShell.h"
#include "ListFolderFiles.h"
#include "XpFileQueries.h"
#include "XpFolderWatch.h"
#include "XpForAll.h"
#include "XpPathText.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <iterator>

namespace {

// As many pictures as the first screen shows. They don't wait for the rest of the folder.
constexpr size_t firstScreen = 100;

} // namespace

bool CBcThumbnailBrowser::InFolderOrder::operator()(const XpString& a, const XpString& b) const
{
    const int order = a.CompareNoCase(b);
    return order != 0 ? order < 0 : a < b;
}

CBcThumbnailBrowser::CBcThumbnailBrowser() : m_sortThread([this] { FilterSortWorker(); })
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->AddObserver(this);
}

CBcThumbnailBrowser::~CBcThumbnailBrowser()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->RemoveObserver(this);
    {
        const std::lock_guard lock(m_wishMutex);
        m_isEnding = true;
    }
    m_wished.notify_one();
    m_sortThread.join();
    m_propertyLoader.Stop();
    ReplaceItems("", BC_FOLDER_NONE, {});
}

void CBcThumbnailBrowser::Update(const XpSharedPtr<BfNotification>& notification)
{
    switch (notification->GetCode()) {
    case BF_NOTIFY_BROWSER_FOLDER_REQUESTED:
        if (const auto* path = notification->GetValueOf<XpString>())
            SetFolder(*path);
        break;
    case BF_NOTIFY_BROWSER_DATABASE_READY:
        if (const auto* content = notification->GetValueOf<XpSharedPtr<const BcFolderContent>>())
            BuildItemList(*content);
        break;
    case BF_NOTIFY_BROWSER_ITEM_PROPERTIES_LOADED:
        if (const auto* item = notification->GetValueOf<XpSharedPtr<BcThumbnailItem>>())
            AddLoadedItem(*item, false);
        break;
    case BF_NOTIFY_BROWSER_RATING_CHANGED:
        WakeWorker([](Wishes& wishes) { wishes.areMarksNew = true; }, false); // not urgent: there may be many
        UpdateUI();
        break;
    case BF_NOTIFY_BROWSER_THUMBNAIL_LOADED:
        if (const auto* item = notification->GetValueOf<XpSharedPtr<BcThumbnailItem>>())
            ReadWhatIsMissing(**item);
        UpdateUI();
        break;
    case BF_NOTIFY_TIME_PREFERENCES_CHANGED:
        UpdateUI();
        break;
    case BF_NOTIFY_PROGRESS_FINISHED: // also after an export, when the document's own file may have gone
        if (const XpSharedPtr<BfDocument> document = notification->GetDocument();
            document && XpIsFile(document->GetFilePath()))
            AddFile(document->GetFilePath());
        break;
    case BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED:
        WakeWorker([](Wishes&) {});
        break;
    case BF_NOTIFY_LIGHTBOX_DOCUMENT_OPENED: // another program has changed the file
        if (const XpSharedPtr<BcThumbnailItem> item = GetCurrentItem())
            ReloadItem(*item);
        break;
    default:
        break;
    }
}

void CBcThumbnailBrowser::SetFolder(const XpString& path)
{
    ReplaceItems(path, path.IsEmpty() ? BC_FOLDER_NONE : BC_FOLDER_LOADING, {});
    m_propertyLoader.Stop();
    m_imageLoader.SetEnabled(false);
    TellOwner(BF_NOTIFY_BROWSER_CLEARED);
    AnnounceCurrentItem();
    WakeWorker([](Wishes& wishes) { wishes.isOwnWork = true; });
    if (!path.IsEmpty())
        m_dbManager.Open(path);
}

// The items of the folder before live on while somebody holds them, but are no longer listed.
void CBcThumbnailBrowser::ReplaceItems(const XpString& folder, bcFolderState state,
                                       const BcThumbnailItems& items)
{
    // Takes the former items in the end: they are destroyed without the lock, unless the caller has it, too.
    decltype(m_allItems) all;
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        all.emplace_hint(all.end(), item->GetPath(), item);
    const XpSingleLock lock(&m_listLock);
    m_watching.Stop(); // what it has seen belongs to the former list, though the folder may be the same
    InstallDisplayedItems({});
    if (!(folder == m_folder))
        ForgetSelection();
    for (const auto& [path, item] : m_allItems)
        item->m_bListed = false;
    m_lostFiles.clear();
    m_folder = folder;
    m_folderMark = "";
    m_folderState = state;
    m_loadedItems.clear();
    m_readyCount = 0;
    m_furthestIndex = -1;
    m_successors.clear();
    m_modelNames.clear();
    m_lensNames.clear();
    m_isCurrentKept = false;
    m_allItems.swap(all);
}

void CBcThumbnailBrowser::BuildItemList(const XpSharedPtr<const BcFolderContent>& content)
{
    BcThumbnailItems items;
    items.reserve(content->pictures.size());
    for (const BcFolderContent::Picture& picture : content->pictures) {
        const XpChosenFile path(picture.path, content->folderMark);
        items.push_back(std::make_shared<BcThumbnailItem>(path, xpint32(items.size()), &m_labelButtonImages,
                                                          &m_rateButtonImages));
        if (picture.properties)
            items.back()->SetProperties(picture.properties);
    }
    const bcFolderState state = content->isReadable ? items.empty() ? BC_FOLDER_LOADED : BC_FOLDER_LOADING
                                : XpIsDirectory(content->folder) ? BC_FOLDER_NOT_READABLE
                                                                 : BC_FOLDER_MISSING;
    {
        const XpSingleLock lock(&m_listLock);
        if (!(m_folder == content->folder))
            return; // the user has gone on
        ReplaceItems(content->folder, state, items);
        m_folderMark = content->folderMark;
        if (content->isReadable && !(m_folderMark == m_lastSelectedMark))
            ForgetSelection();
        SelectEdited();
    }
    ShowCurrentItem();
    // A new folder begins without a filter, but for that of raw files.
    WakeWorker([](Wishes& wishes) { wishes.filterChanges.push_back({FILTER_NONE, ""}); });
    m_propertyLoader.Request(content, std::move(items), FindAwaited());
    m_propertyLoader.ReadNext(FindAwaited()); // the user may have returned meanwhile
    m_watching.Start([this, content](const std::stop_token& stop) { FollowFolder(*content, stop); });
    if (!(GetFolder() == content->folder)) {
        m_propertyLoader.Stop();
        m_watching.Stop();
    }
}

void CBcThumbnailBrowser::AddLoadedItem(const XpSharedPtr<BcThumbnailItem>& item, bool isNewFile)
{
    bool isUrgent = false;
    bool isHeldBack = false;
    {
        const XpSingleLock lock(&m_listLock);
        if (!item->m_bListed)
            return;
        m_loadedItems.push_back(item);
        AddNames(*item);
        m_furthestIndex = std::max(m_furthestIndex, item->GetFolderIndex());
        const size_t count = m_loadedItems.size();
        isUrgent = !isNewFile && (count == m_allItems.size() || count == firstScreen);
        // Pictures that arrive between others push away those that the user works with. So they are held back
        // until the list has doubled, instead of being displayed ten times a second.
        isHeldBack = !isUrgent && !isNewFile && IsCatchingUp() && count < 2 * m_readyCount;
        if (!isHeldBack)
            m_readyCount = count;
    }
    WakeWorker([=](Wishes& wishes) { wishes.isListChanged |= !isHeldBack; }, isUrgent);
}

void CBcThumbnailBrowser::ReloadItem(BcThumbnailItem& item)
{
    CBcThumbnailPropertyLoader::LoadItem(item);
    item.DropThumbnail();
    if (item.m_bCurrent)
        BfPostLightboxEvent(BF_NOTIFY_BROWSER_ITEM_INFO_CHANGED);
    UpdateUI();
}

// Called when an item has got a thumbnail. If its disk had failed before, what is missing can be read now.
void CBcThumbnailBrowser::ReadWhatIsMissing(BcThumbnailItem& item)
{
    if (!item.GetPreview())
        return;
    if (BcLbViewController* lightbox = BfGetLightboxViewController(); lightbox && item.m_bCurrent)
        lightbox->TryAgain();
    if (!item.GetProperties()->empty())
        return;
    CBcThumbnailPropertyLoader::LoadItem(item);
    WakeWorker([](Wishes& wishes) { wishes.isListChanged = wishes.isSummaryChanged = true; });
}

// Returns the item of a file in the browsed folder, and makes one for a new file. It is null for other files.
CBcThumbnailBrowser::WrittenItem CBcThumbnailBrowser::FindItem(const XpString& path,
                                                               const std::stop_token& stop)
{
    const XpSingleLock lock(&m_listLock);
    if (stop.stop_requested() || !(XpJoinPath(m_folder, "") == XpGetDirectory(path)) || !IsBrowsedFile(path))
        return {};
    m_lostFiles.erase(path);
    const auto place = m_allItems.lower_bound(path);
    if (place != m_allItems.end() && place->first == path)
        return {place->second, false};
    // It gets the index of the file before it, which it will follow when the folder is read again.
    const xpint32 folderIndex = place == m_allItems.begin() ? -1 : std::prev(place)->second->GetFolderIndex();
    const auto item = std::make_shared<BcThumbnailItem>(XpChosenFile(path, m_folderMark), folderIndex,
                                                        &m_labelButtonImages, &m_rateButtonImages);
    m_allItems.emplace_hint(place, path, item);
    return {item, true};
}

void CBcThumbnailBrowser::ReadItem(const WrittenItem& written)
{
    if (written.isNew)
        CBcThumbnailPropertyLoader::LoadItem(*written.item);
    else
        ReloadItem(*written.item);
}

void CBcThumbnailBrowser::AddFile(const XpString& path, const XpString& original)
{
    if (const bcFolderState state = GetFolderStatus().state;
        state == BC_FOLDER_MISSING || state == BC_FOLDER_NOT_READABLE)
        return LookAgain(); // the folder may be back, with more than this file
    const WrittenItem written = FindItem(path);
    if (!written.item)
        return;
    ReadItem(written);
    {
        const XpSingleLock lock(&m_listLock);
        if (const auto found = m_allItems.find(original); found != m_allItems.end())
            m_successors.emplace_back(found->second, written.item);
    }
    if (written.isNew)
        AddLoadedItem(written.item, true);
    WakeWorker([&](Wishes& wishes) {
        wishes.isOwnWork = true;
        wishes.isListChanged |= !original.IsEmpty();
    });
}

// Following what other programs do in the folder

void CBcThumbnailBrowser::ReadAgain(const XpString& folder, const std::stop_token& stop)
{
    if (!stop.stop_requested())
        BfPostNotification(std::make_shared<BfThumbnailNotification>(
            nullptr, BF_NOTIFY_BROWSER_FOLDER_REQUESTED, BfMakeData(folder), false, false));
}

void CBcThumbnailBrowser::FollowFolder(const BcFolderContent& content, const std::stop_token& stop)
{
    const auto files = ListFolderFiles(content.folder);
    const bool isOtherCard = !(XpGetFolderMark(content.folder) == content.folderMark); // by now
    if (files.has_value() != content.isReadable || isOtherCard)
        return ReadAgain(content.folder, stop);
    // What has come or gone since the folder was listed, also on volumes that can't be watched.
    std::set<XpString> names;
    if (files && !stop.stop_requested()) {
        std::set<XpString> listed, present;
        for (const BcFolderContent::Picture& picture : content.pictures)
            listed.insert(XpGetFileName(picture.path));
        for (const XpString& path : *files)
            present.insert(XpGetFileName(path));
        std::ranges::set_symmetric_difference(listed, present, std::inserter(names, names.end()));
        if (names.empty())
            FollowFiles(content.folder, {}, stop);
    }
    // Wait only hands on these names when the changes pause: while another program renames files, one may
    // have no name for a moment, and isn't gone.
    while (auto changes = content.watch->Wait(stop, std::exchange(names, {}))) {
        std::erase_if(changes->names, XpIsHiddenName); // unfinished files, which get their real names later
        if (!changes->names.empty() || changes->mustReadAgain)
            FollowFiles(content.folder, changes->names, stop);
        if (changes->mustReadAgain)
            ReadAgain(content.folder, stop);
    }
}

void CBcThumbnailBrowser::LookAgain()
{
    m_looking.Start([this, folder = GetFolder()](const std::stop_token& stop) {
        const auto files = ListFolderFiles(folder);
        {
            const XpSingleLock lock(&m_listLock);
            const bool isRead = m_folderState != BC_FOLDER_NONE && m_folderState != BC_FOLDER_LOADING;
            const auto isKnown = [this](const XpString& path) { return m_allItems.contains(path); };
            const bool isSame = files ? m_folderState == BC_FOLDER_LOADED &&
                                            files->size() == m_allItems.size() &&
                                            std::ranges::all_of(*files, isKnown)
                                      : m_folderState != BC_FOLDER_LOADED;
            if (!isRead || isSame || !(m_folder == folder))
                return;
        }
        ReadAgain(folder, stop);
    });
}

void CBcThumbnailBrowser::FollowFiles(const XpString& folder, const std::set<XpString>& names,
                                      const std::stop_token& stop)
{
    std::jthread marks([&] { BcLabelInfo::GetInstance().Follow(folder, names, stop); });
    std::set<XpString> gone;
    const std::vector<WrittenItem> written = FindItems(folder, names, stop, &gone);
    (void)CBcThumbnailPropertyLoader::LoadInOrder(
        written.size(), stop, [&](size_t i) { ReadItem(written[i]); },
        [&](size_t i) {
            if (written[i].isNew)
                AddLoadedItem(written[i].item, true);
        });
    const bool mayBeRenamed = !written.empty() && !gone.empty();
    if (!written.empty()) // perhaps from a camera that isn't listed yet
        WakeWorker(
            [&](Wishes& wishes) {
                wishes.isSummaryChanged = true;
                wishes.isListChanged |= std::ranges::any_of(written, &WrittenItem::isRenamed);
            },
            !mayBeRenamed);
    // A new name is displayed when the old one goes, and with its marks: the filter may ask for these.
    if (mayBeRenamed)
        marks.join();
    {
        const XpSingleLock lock(&m_listLock);
        if (stop.stop_requested())
            return;
        std::erase_if(gone, [this](const XpString& path) { return !m_allItems.contains(path); });
        m_lostFiles.insert(gone.begin(), gone.end());
    }
    const auto forget = [] {
        if (CBcThumbnailBrowser* const browser = GetInstance())
            browser->WakeWorker([](Wishes& wishes) {
                wishes.areFilesLost = wishes.isListChanged = wishes.isSummaryChanged = true;
            });
    };
    if (!gone.empty()) // without this test, each change would list all pictures anew
        BfCallOnMainThread(forget);
    else
        WakeWorker(
            [](Wishes& wishes) { wishes.areMarksNew = true; }); // some files hold their stars themselves
}

// Finds out what has become of the files with these names, and puts those that have gone into `gone`. An item
// whose name belongs to another picture now forgets the former one at once, as it may take long to read the
// new one.
std::vector<CBcThumbnailBrowser::WrittenItem> CBcThumbnailBrowser::FindItems(const XpString& folder,
                                                                             const std::set<XpString>& names,
                                                                             const std::stop_token& stop,
                                                                             std::set<XpString>* gone)
{
    std::vector<XpString> paths;
    for (const XpString& name : names)
        if (IsBrowsedFile(name))
            paths.push_back(XpJoinPath(folder, name));
    if (paths.empty())
        return {}; // as when the label file is written
    const auto isSameFile = [](const auto& a, const auto& b) {
        return a.has_value() == b.has_value() && (!a || a->number == b->number);
    };
    // Looks again until nothing has changed since the look before: a file that is just being renamed could be
    // missed under both names.
    constexpr int mostLooks = 20;
    std::vector<std::optional<XpFileFacts>> files;
    for (int look = 0; look < mostLooks; ++look) {
        const auto before = std::exchange(files, std::vector<std::optional<XpFileFacts>>(paths.size()));
        XpForAll(paths.size(), [&](size_t i) { files[i] = XpGetFileFacts(paths[i]); });
        if (std::ranges::equal(before, files, isSameFile))
            break;
    }
    // Where letter case makes no difference, a file is also found by a name that it had before.
    if (const auto listed = ListFolderFiles(folder)) {
        const std::set<XpString> present(listed->begin(), listed->end());
        for (size_t i = 0; i < paths.size(); ++i)
            if (!present.contains(paths[i]))
                files[i].reset();
    }

    std::map<uint64_t, XpSharedPtr<BcThumbnailItem>> known; // the listed pictures, by file number
    {
        const XpSingleLock lock(&m_listLock);
        for (const auto& [path, item] : m_allItems)
            known.emplace(item->m_fileNumber, item);
    }
    const auto hasLostItsFile = [&](const BcThumbnailItem& item) {
        const auto place = std::ranges::lower_bound(paths, item.GetPath(), std::less());
        const bool isKnown = place != paths.end() && *place == item.GetPath();
        const std::optional<XpFileFacts> file =
            isKnown ? files[size_t(place - paths.begin())] : XpGetFileFacts(item.GetPath());
        return !file || file->number != item.m_fileNumber;
    };
    std::vector<WrittenItem> written;
    decltype(m_successors) successors;
    for (size_t i = 0; i < paths.size(); ++i) {
        WrittenItem file = files[i] ? FindItem(paths[i], stop) : WrittenItem();
        if (!files[i])
            gone->insert(paths[i]);
        if (!file.item)
            continue;
        const auto former = known.find(files[i]->number);
        const bool isKnown = former != known.end() && files[i]->number != file.item->m_fileNumber;
        file.isRenamed = !file.isNew && isKnown;
        if (file.isRenamed)
            file.item->Forget();
        if (isKnown && former->second->m_fileSize == files[i]->size && hasLostItsFile(*former->second))
            successors.emplace_back(former->second, file.item);
        written.push_back(std::move(file));
    }
    {
        const XpSingleLock lock(&m_listLock);
        if (stop.stop_requested())
            return {};
        for (const XpString& path : *gone)
            if (const auto found = m_allItems.find(path); found != m_allItems.end())
                found->second->m_fileNumber = 0;
        m_successors.insert(m_successors.end(), successors.begin(), successors.end());
    }
    UpdateUI();
    return written;
}

// With the list lock held, just before a new list is made: then the selection can pass to renamed pictures.
void CBcThumbnailBrowser::ForgetLostFiles()
{
    BcThumbnailItems removed;
    for (const XpString& path : std::exchange(m_lostFiles, {}))
        if (const auto found = m_allItems.find(path); found != m_allItems.end())
            removed.push_back(found->second);
    TakeFromLists(removed);
}

XpString CBcThumbnailBrowser::GetFolder() const
{
    const XpSingleLock lock(&m_listLock);
    return m_folder;
}

BcFolderStatus CBcThumbnailBrowser::GetFolderStatus() const
{
    const XpSingleLock lock(&m_listLock);
    return {m_folderState, xpint32(m_allItems.size()), xpint32(m_loadedItems.size()),
            xpint32(m_displayedItems->size())};
}

bool CBcThumbnailBrowser::TryGetState(BcBrowserState* state) const
{
    if (m_listLock.TryLock() != XpOK)
        return false;
    *state = {m_displayedItems,         m_currentItem, GetFolderStatus(),
              !m_selectedItems.empty(), m_arrangement, IsCatchingUp()};
    (void)m_listLock.Unlock();
    return true;
}

XpSharedPtr<const BcThumbnailItems> CBcThumbnailBrowser::GetDisplayedItems() const
{
    const XpSingleLock lock(&m_listLock);
    return m_displayedItems;
}

xpint32 CBcThumbnailBrowser::GetItemCount() const
{
    return xpint32(GetDisplayedItems()->size());
}

XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::GetItem(xpint32 index) const
{
    const XpSharedPtr<const BcThumbnailItems> items = GetDisplayedItems();
    return index >= 0 && size_t(index) < items->size() ? (*items)[size_t(index)] : nullptr;
}

void CBcThumbnailBrowser::TellOwner(bfNotificationCode code) const
{
    PostNotification(std::make_shared<BfThumbnailNotification>(nullptr, code, nullptr, true, false));
}
