#include "CBcThumbnailBrowser.h"
#include "XpSingleLock.h"

#include <algorithm>

namespace {

// While a folder loads, its pictures are sorted in as often as that.
constexpr auto loadingPeriod = std::chrono::milliseconds(100);

} // namespace

void CBcThumbnailBrowser::SetFilter(xpint32 code, const XpString& name)
{
    WakeWorker([&](Wishes& wishes) { wishes.filterChanges.push_back({code, name}); });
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
    const bool isNews = !m_wishes.since || (isUrgent && !m_wishes.isUrgent);
    if (!m_wishes.since)
        m_wishes.since = Clock::now();
    m_wishes.isUrgent |= isUrgent;
    if (isNews)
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
        if (m_isEnding)
            return;
        const Wishes wishes = std::exchange(m_wishes, {});
        lock.unlock();
        UpdateDisplayedItems(wishes);
        Relayout();
        if (wishes.isSummaryChanged)
            UpdateNames();
        lock.lock();
    }
}

void CBcThumbnailBrowser::UpdateDisplayedItems(const Wishes& wishes)
{
    const bool isFilterNeeded = wishes.isListChanged || !wishes.filterChanges.empty();
    if (!isFilterNeeded && !wishes.isOrderChanged)
        return;
    for (const FilterChange& change : wishes.filterChanges)
        m_filter.Apply(change.code, change.name);
    BcThumbnailItems items;
    size_t loadedCount = 0;
    {
        const XpSingleLock lock(&m_listLock);
        items = isFilterNeeded ? m_loadedItems : *m_displayedItems;
        loadedCount = isFilterNeeded ? m_loadedItems.size() : 0;
    }
    // First of all: what changes from now on is told, and compared with these.
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        item->m_arrangedMarks = item->GetMarks();
    if (isFilterNeeded)
        std::erase_if(items, [this](const auto& item) { return !m_filter.Passes(*item); });
    SortThumbnailItems(items, m_sortKey, m_isSortAscending);
    {
        const XpSingleLock lock(&m_listLock);
        InstallDisplayedItems(std::move(items));
        m_arrangement += wishes.isOrderChanged || !wishes.filterChanges.empty();
        if (m_folderState == BC_FOLDER_LOADING && loadedCount > 0 && loadedCount == m_allItems.size()) {
            m_folderState = BC_FOLDER_LOADED;
            m_isCurrentChosen = true;
        }
    }
    if (wishes.isListChanged)
        TellOwner(BF_NOTIFY_BROWSER_LIST_CHANGED);
}

// With the list lock held. Items that have gone meanwhile are left out.
void CBcThumbnailBrowser::InstallDisplayedItems(BcThumbnailItems items)
{
    std::erase_if(items, [](const auto& item) { return !item->m_bListed; });
    for (const XpSharedPtr<BcThumbnailItem>& item : *m_displayedItems)
        item->m_displayIndex = -1;
    for (size_t i = 0; i < items.size(); ++i)
        items[i]->m_displayIndex = xpint32(i);
    m_displayedItems = std::make_shared<const BcThumbnailItems>(std::move(items));
    SelectSuccessors();

    // What the user no longer sees must not be deleted with the selection.
    BcThumbnailItems selected = m_selectedItems;
    std::erase_if(selected, [](const auto& item) { return item->m_displayIndex < 0; });
    const bool isCurrentShown = m_currentItem && m_currentItem->m_displayIndex >= 0;
    if (selected.size() < m_selectedItems.size() || !isCurrentShown)
        Select(std::move(selected), isCurrentShown ? m_currentItem : nullptr);
    if (m_displayedItems->empty() || (m_currentItem && m_isCurrentChosen))
        return;
    XpSharedPtr<BcThumbnailItem> wanted = m_displayedItems->front();
    BcThumbnailItems wantedSelection{wanted};
    if (!m_isCurrentChosen && !m_lastSelectedPaths.empty()) {
        BcThumbnailItems last;
        for (const XpSharedPtr<BcThumbnailItem>& item : *m_displayedItems) {
            if (m_lastSelectedPaths.contains(item->GetPath()))
                last.push_back(item);
            if (item->GetPath() == m_lastCurrentPath)
                wanted = item;
        }
        if (wanted->GetPath() == m_lastCurrentPath)
            wantedSelection = std::move(last);
    }
    m_isCurrentNew |= wanted != m_currentItem;
    if (wanted != m_currentItem || wantedSelection != m_selectedItems)
        Select(std::move(wantedSelection), wanted);
}

// With the list lock held. The developed picture takes the place of the one from the camera, for whoever goes
// on with what is selected.
void CBcThumbnailBrowser::SelectSuccessors()
{
    std::erase_if(m_successors, [this](const auto& each) {
        const auto& [original, item] = each;
        if (item->m_displayIndex < 0)
            return false;
        BcThumbnailItems selected = m_selectedItems;
        if (!item->m_bSelected)
            std::ranges::replace(selected, original, item);
        const bool isCurrent = m_currentItem == original;
        m_isCurrentNew |= isCurrent;
        Select(std::move(selected), isCurrent ? item : XpSharedPtr<BcThumbnailItem>(m_currentItem));
        return true;
    });
}

void CBcThumbnailBrowser::Relayout()
{
    XpSharedPtr<const BcThumbnailItems> displayed;
    bool isCurrentNew = false;
    {
        const XpSingleLock lock(&m_listLock);
        displayed = m_displayedItems;
        isCurrentNew = std::exchange(m_isCurrentNew, false) && !displayed->empty();
    }
    if (displayed->empty()) {
        BfPostNotification(std::make_shared<BfNotificationInternal>(nullptr, BF_NOTIFY_BROWSER_CLEAR_INFO,
                                                                    nullptr, true, true));
        BfPostLightboxEvent(BF_NOTIFY_BROWSER_ITEM_INFO_CHANGED);
    } else if (isCurrentNew || IsLightboxEmpty()) {
        AnnounceCurrentItem();
    }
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

// Those of the pictures that are left.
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
