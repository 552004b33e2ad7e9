#include "BfOperationSettings.h"
#include "CBcThumbnailBrowser.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <iterator>

namespace {

// How often new pictures are sorted in while a folder loads.
constexpr auto loadingPeriod = std::chrono::milliseconds(100);

bool IsSelected(const XpSharedPtr<BcThumbnailItem>& item)
{
    return item->m_bSelected || item->m_bCurrent;
}

} // namespace

void CBcThumbnailBrowser::SetFilter(xpint32 code, const XpString& name)
{
    WakeWorker([&](Wishes& wishes) { wishes.filterChanges.push_back({code, name}); });
}

void CBcThumbnailBrowser::ShowAll()
{
    // Both in one step: otherwise, a picture that is only shown in between could become current.
    WakeWorker([](Wishes& wishes) {
        for (const xpint32 code : {FILTER_NONE, FILTER_RAW_OFF})
            wishes.filterChanges.push_back({code, ""});
    });
}

void CBcThumbnailBrowser::SetSortKey(xpint32 sortKey)
{
    m_sortKey = sortKey;
    WakeWorker([](Wishes& wishes) { wishes.isOrderChanged = true; });
}

void CBcThumbnailBrowser::SetSortAscending(bool isAscending)
{
    m_isSortAscending = isAscending;
    WakeWorker([](Wishes& wishes) { wishes.isOrderChanged = true; });
}

void CBcThumbnailBrowser::WakeWorker(const std::function<void(Wishes&)>& wish, bool isUrgent)
{
    const std::lock_guard lock(m_wishMutex);
    wish(m_wishes);
    const bool isNews = !m_wishes.since || (isUrgent && !m_wishes.isUrgent) || m_wishes.IsByUser();
    if (!m_wishes.since)
        m_wishes.since = Clock::now();
    m_wishes.isUrgent |= isUrgent;
    if (isNews)
        m_wished.notify_one();
}

// Whether the picture loaded last belongs between others, as those do that were passed over for an awaited
// one. False while there is no current picture, because until then this disturbs nobody.
bool CBcThumbnailBrowser::IsCatchingUp() const
{
    const XpSingleLock lock(&m_listLock);
    return m_currentItem && !m_loadedItems.empty() &&
           m_loadedItems.back()->GetFolderIndex() < m_furthestIndex;
}

void CBcThumbnailBrowser::KeepStill(bool isStill)
{
    // In this order, newly loaded pictures mostly come behind the others, and then move none.
    if (m_sortKey == SORT_BY_FOLDER)
        isStill &= GetFolderStatus().state != BC_FOLDER_LOADING || IsCatchingUp();
    const std::lock_guard lock(m_wishMutex);
    m_isStill = isStill;
    if (isStill)
        return;
    m_wishes.hasWaited |= m_wishes.since.has_value();
    m_wished.notify_one();
}

void CBcThumbnailBrowser::FilterSortWorker()
{
    std::unique_lock lock(m_wishMutex);
    for (;;) {
        m_wished.wait(lock, [this] { return m_isEnding || m_wishes.since; });
        if (m_wishes.since)
            m_wished.wait_until(lock, *m_wishes.since + loadingPeriod,
                                [this] { return m_isEnding || m_wishes.isUrgent; });
        m_wished.wait(lock, [this] { return m_isEnding || !m_isStill || !m_wishes.CanWait(); });
        if (m_isEnding)
            return;
        Wishes wishes = std::exchange(m_wishes, {});
        m_isStill &= !wishes.IsByUser();
        lock.unlock();
        wishes.isListChanged |= wishes.areMarksNew && !AreMarksArranged();
        UpdateDisplayedItems(wishes);
        Relayout();
        if (wishes.isSummaryChanged)
            UpdateNames();
        lock.lock();
    }
}

// False when stars or labels have changed, other than by the user's clicks: another program has written them,
// or BcLabelInfo has found out that they belong to a picture with another name.
bool CBcThumbnailBrowser::AreMarksArranged() const
{
    BcThumbnailItems items;
    {
        const XpSingleLock lock(&m_listLock);
        items = m_loadedItems;
    }
    return std::ranges::all_of(items, [](const auto& item) { return item->AreMarksArranged(); });
}

void CBcThumbnailBrowser::UpdateDisplayedItems(const Wishes& wishes)
{
    const bool isFilterNew = !wishes.filterChanges.empty();
    const bool isFilterNeeded = wishes.isListChanged || isFilterNew;
    if (!isFilterNeeded && !wishes.isOrderChanged)
        return;
    for (const FilterChange& change : wishes.filterChanges)
        m_filter.Apply(change.code, change.name);
    BcThumbnailItems items;
    size_t readyCount = 0;
    {
        const XpSingleLock lock(&m_listLock);
        if (wishes.areFilesLost)
            ForgetLostFiles();
        readyCount = m_readyCount;
        if (!(std::exchange(m_orderedFolder, m_folder) == m_folder))
            m_orders = {{SORT_BY_FOLDER, true}}; // wherever the reading began
        std::copy_if(m_loadedItems.begin(), m_loadedItems.begin() + ptrdiff_t(readyCount),
                     std::back_inserter(items),
                     [&](const auto& item) { return isFilterNeeded || item->m_displayIndex >= 0; });
    }
    // First: if marks change later, the worker wakes again, and compares them with those noted here.
    const bool isRatingChosen = wishes.isOrderChanged && m_sortKey == SORT_BY_RATING;
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        item->ArrangeMarks(isFilterNew, isRatingChosen);
    if (isFilterNeeded) {
        for (const XpSharedPtr<BcThumbnailItem>& item : items)
            item->m_bPassing = m_filter.Passes(*item);
        // With the old filter, InstallDisplayedItems drops what doesn't pass: it knows what is selected.
        if (isFilterNew)
            std::erase_if(items, [](const auto& item) { return !item->m_bPassing; });
    }
    // Those that are equal in this order stay in the one that the user chose before.
    const std::pair<xpint32, bool> order(m_sortKey, m_isSortAscending);
    std::erase_if(m_orders, [&](const auto& each) { return each.first == order.first; });
    m_orders.push_back(order);
    for (const auto& [key, isAscending] : m_orders)
        SortThumbnailItems(items, key, isAscending);
    {
        const XpSingleLock lock(&m_listLock);
        const bool isListed = !m_folderMark.IsEmpty();
        if (m_folderState == BC_FOLDER_LOADING && isListed && isFilterNeeded &&
            readyCount == m_allItems.size())
            m_folderState = BC_FOLDER_LOADED;
        InstallDisplayedItems(std::move(items));
        m_arrangement += wishes.isOrderChanged || isFilterNew;
    }
    if (wishes.isListChanged)
        TellOwner(BF_NOTIFY_BROWSER_LIST_CHANGED);
}

// With the list lock held. Every new displayed list is installed here, which decides what is current and
// selected in it. Items whose files have gone are left out, and so are those that no longer pass the filter,
// unless they are selected: the next key must reach what the user sees.
void CBcThumbnailBrowser::InstallDisplayedItems(BcThumbnailItems items)
{
    SelectSuccessors(items);
    std::erase_if(
        items, [](const auto& item) { return !item->m_bListed || !(item->m_bPassing || IsSelected(item)); });
    for (const XpSharedPtr<BcThumbnailItem>& item : *m_displayedItems)
        item->m_displayIndex = -1;
    for (size_t i = 0; i < items.size(); ++i)
        items[i]->m_displayIndex = xpint32(i);
    const auto former =
        std::exchange(m_displayedItems, std::make_shared<const BcThumbnailItems>(std::move(items)));
    if (m_displayedItems->empty())
        RememberSelection();
    const bool isRead = m_folderState == BC_FOLDER_LOADED;
    // While the folder loads, the lightbox keeps its picture, and doesn't show each new first one.
    const bool isShown = m_currentItem && !isRead && BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX;
    if (former->empty() || !(m_isCurrentKept || isShown)) {
        const XpSharedPtr<BcThumbnailItem> seen = m_currentItem;
        SelectAtBeginning();
        if (seen != m_currentItem) {
            m_formerItem = seen;
            m_formerTime = Clock::now();
        }
    } else {
        SelectWhatIsLeft(*former);
    }
    m_isCurrentKept |= isRead;
}

// With the list lock held. Replaces selected items by their successors, such as the picture from the camera
// by the developed one.
void CBcThumbnailBrowser::SelectSuccessors(const BcThumbnailItems& items)
{
    if (m_successors.empty())
        return;
    // All at once, when the last one is read: where names were exchanged, an item may be a successor and have
    // one itself.
    const std::set<XpSharedPtr<BcThumbnailItem>> read(items.begin(), items.end());
    const bool isWaiting = std::ranges::any_of(m_successors, [&](const auto& each) {
        return IsSelected(each.first) && each.second->m_bListed && !read.contains(each.second);
    });
    if (isWaiting)
        return;
    const std::map<XpSharedPtr<BcThumbnailItem>, XpSharedPtr<BcThumbnailItem>> successors(
        m_successors.begin(), m_successors.end());
    ForgetSuccessors();
    const auto follow = [&](const XpSharedPtr<BcThumbnailItem>& item) {
        const auto found = successors.find(item);
        return found != successors.end() && found->second->m_bListed ? found->second : item;
    };
    BcThumbnailItems selected = m_selectedItems;
    std::ranges::transform(selected, selected.begin(), follow);
    Select(std::move(selected), follow(m_currentItem));
}

// With the list lock held. Forgets all successors but those of items that are still listed under names that
// have gone: whoever selects such an item means the renamed picture.
void CBcThumbnailBrowser::ForgetSuccessors()
{
    std::erase_if(m_successors, [](const auto& each) {
        const bool hasOldName = each.first->m_bListed && each.first->m_fileNumber == 0;
        return !hasOldName;
    });
}

// With the list lock held, when the displayed list has become empty: notes what to select as soon as it is
// filled again. If the current file was deleted, that is the next one in the folder, or the last.
void CBcThumbnailBrowser::RememberSelection()
{
    if (!m_currentItem || !m_isCurrentKept)
        return; // what was noted before still counts
    m_lastSelectedPaths.clear();
    auto place = m_allItems.lower_bound(m_currentItem->GetPath());
    if (m_allItems.empty())
        return;
    if (place == m_allItems.end())
        --place;
    m_lastCurrentPath = place->first;
    m_lastSelectedMark = m_folderMark;
    m_lastSelectedPaths.insert(m_lastCurrentPath);
    for (const XpSharedPtr<BcThumbnailItem>& item : m_selectedItems)
        if (item->m_bListed)
            m_lastSelectedPaths.insert(item->GetPath());
}

// With the list lock held. What was selected when the list was emptied is selected again, as soon as the item
// that was current is there. Until then, no item is current, so that no key reaches another picture. If there
// is nothing to wait for, the first item becomes current.
void CBcThumbnailBrowser::SelectAtBeginning()
{
    BcThumbnailItems selected;
    XpSharedPtr<BcThumbnailItem> current;
    if (!m_lastSelectedPaths.empty())
        for (const XpSharedPtr<BcThumbnailItem>& item : *m_displayedItems)
            if (m_lastSelectedPaths.contains(item->GetPath())) {
                selected.push_back(item);
                if (item->GetPath() == m_lastCurrentPath)
                    current = item;
            }
    if (!current) {
        current = FindAwaited() ? nullptr : GetItem(0);
        selected = {current};
    }
    Select(std::move(selected), current);
}

// Returns the awaited picture, which becomes current as soon as it is read. Null when there is none, or the
// filter hides it.
XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::FindAwaited() const
{
    const XpSingleLock lock(&m_listLock);
    if (m_folderState != BC_FOLDER_LOADING || m_lastSelectedPaths.empty())
        return nullptr;
    const auto found = m_allItems.find(m_lastCurrentPath);
    return found != m_allItems.end() && found->second->m_bPassing ? found->second : nullptr;
}

// With the list lock held. The current item stays current while it is displayed. When its file has gone, the
// first of the other selected items takes its place, or else the item that followed it, or the last one. When
// a filter hides it, the first item does.
void CBcThumbnailBrowser::SelectWhatIsLeft(const BcThumbnailItems& former)
{
    const auto isDisplayed = [](const auto& item) { return item->m_displayIndex >= 0; };
    const auto getIndex = [](const auto& item) { return item->m_displayIndex.load(); };
    BcThumbnailItems selected = m_selectedItems;
    std::erase_if(selected, std::not_fn(isDisplayed));
    XpSharedPtr<BcThumbnailItem> current = m_currentItem;
    if (!current || !isDisplayed(current)) {
        const bool isGone = current && !current->m_bListed;
        // Looks for the item, and not at its index: others may have come before it.
        const auto next = std::find_if(std::ranges::find(former, current), former.end(), isDisplayed);
        const auto last = std::find_if(former.rbegin(), former.rend(), isDisplayed);
        if (isGone && !selected.empty())
            current = *std::ranges::min_element(selected, {}, getIndex);
        else if (isGone && next != former.end())
            current = *next;
        else
            current = isGone && last != former.rend() ? *last : GetItem(0);
        if (isGone && selected.empty())
            m_lossTime = Clock::now();
        if (!isGone)
            selected.clear();
    }
    if (selected.empty())
        selected = {current};
    Select(std::move(selected), current);
}

void CBcThumbnailBrowser::Relayout()
{
    XpSharedPtr<const BcThumbnailItems> displayed;
    bool isCurrentNew = false;
    bool hasCurrent = false;
    {
        const XpSingleLock lock(&m_listLock);
        displayed = m_displayedItems;
        isCurrentNew = m_isCurrentNew;
        hasCurrent = m_currentItem != nullptr;
    }
    if (displayed->empty()) {
        BfPostNotification(std::make_shared<BfNotificationInternal>(nullptr, BF_NOTIFY_BROWSER_CLEAR_INFO,
                                                                    nullptr, true, true));
        BfPostLightboxEvent(BF_NOTIFY_BROWSER_ITEM_INFO_CHANGED);
    }
    if (isCurrentNew || (hasCurrent && IsLightboxEmpty()))
        AnnounceCurrentItem();
    TellOwner(BF_NOTIFY_BROWSER_FOLDER_CHANGED);
    m_imageLoader.SetItems(displayed);
    m_imageLoader.SetEnabled(true);
    UpdateUI();
}

// With the list lock held.
void CBcThumbnailBrowser::AddNames(const BcThumbnailItem& item)
{
    const auto add = [](std::vector<XpString>& names, const XpString& name) {
        if (!name.IsEmpty() && std::ranges::find(names, name) == names.end())
            names.push_back(name);
    };
    add(m_modelNames, item.GetProperty("Model Name"));
    add(m_lensNames, item.GetProperty("Lens Name"));
}

// Lists the cameras and lenses of the pictures that are there now.
void CBcThumbnailBrowser::UpdateNames()
{
    {
        const XpSingleLock lock(&m_listLock);
        m_modelNames.clear();
        m_lensNames.clear();
        for (const XpSharedPtr<BcThumbnailItem>& item : m_loadedItems)
            AddNames(*item);
    }
    BfPostNotification(std::make_shared<BfNotificationInternal>(nullptr, BF_NOTIFY_BROWSER_REMOVE_FINISHED,
                                                                nullptr, true, true));
}

std::vector<XpString> CBcThumbnailBrowser::GetModelNames() const
{
    const XpSingleLock lock(&m_listLock);
    return m_modelNames;
}

std::vector<XpString> CBcThumbnailBrowser::GetLensNames() const
{
    const XpSingleLock lock(&m_listLock);
    return m_lensNames;
}
