#include "BcLbViewController.h"
#include "BfOperationSettings.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileType.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <utility>

namespace {

// Keys that are pressed sooner after a change are meant for what was there before.
constexpr auto reactionTime = std::chrono::milliseconds(250);

bool IsRaw(const XpSharedPtr<BcThumbnailItem>& item)
{
    return XpGetPictureKind(item->GetPath()) == XpPictureKind::Raw;
}

} // namespace

BcThumbnailItems CBcThumbnailBrowser::GetSelectedItems() const
{
    const XpSingleLock lock(&m_listLock);
    return Clock::now() - m_lossTime < reactionTime ? BcThumbnailItems() : m_selectedItems;
}

// Returns the selected items for something that the user does with them. If another item has only just become
// current by itself, the user still means the one before. The selection then stays, whatever arrives: the
// next key must reach the same pictures.
BcThumbnailItems CBcThumbnailBrowser::ChooseSelection()
{
    XpSharedPtr<BcThumbnailItem> former;
    {
        const XpSingleLock lock(&m_listLock);
        if (Clock::now() - m_formerTime < reactionTime)
            former = m_formerItem.lock();
    }
    if (former)
        SetSelection({former});
    const XpSingleLock lock(&m_listLock);
    BcThumbnailItems items = GetSelectedItems();
    if (!items.empty())
        KeepCurrent();
    return items;
}

// With the list lock held. The user has done something with the current item: from now on, it stays current.
void CBcThumbnailBrowser::KeepCurrent()
{
    m_isCurrentKept = m_hasUserChosen = true;
    m_formerItem.reset();
    m_lossTime = {};
}

XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::ChooseCurrentItem()
{
    return ChooseSelection().empty() ? nullptr : GetCurrentItem();
}

XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::GetLastSelectedItem() const
{
    const XpSingleLock lock(&m_listLock);
    return m_selectedItems.empty() ? nullptr : m_selectedItems.back();
}

// With the list lock held. Null pointers and duplicates are left out.
void CBcThumbnailBrowser::Select(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current)
{
    if (m_isOnlyCurrentSelected)
        items = {current};
    if (items == m_selectedItems && current == m_currentItem)
        return;
    for (const XpSharedPtr<BcThumbnailItem>& item : m_selectedItems)
        item->m_bSelected = false;
    std::erase_if(items, [](const auto& item) { return !item || item->m_bSelected.exchange(true); });
    m_selectedItems = std::move(items);
    m_isRawSelected = std::ranges::any_of(m_selectedItems, IsRaw);

    m_isCurrentNew |= current != m_currentItem;
    if (m_currentItem)
        m_currentItem->m_bCurrent = false;
    m_currentItem = std::move(current);
    if (m_currentItem)
        m_currentItem->m_bCurrent = true;
}

// With the list lock held. What the user selects stays selected, even if another file was made from it.
void CBcThumbnailBrowser::SelectForUser(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current)
{
    KeepCurrent();
    ForgetSuccessors();
    Select(std::move(items), std::move(current));
}

void CBcThumbnailBrowser::SelectOnlyCurrent(bool isOnly)
{
    const XpSingleLock lock(&m_listLock);
    m_isOnlyCurrentSelected = isOnly;
    Select(m_selectedItems, m_currentItem);
}

void CBcThumbnailBrowser::SetSelection(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current)
{
    {
        const XpSingleLock lock(&m_listLock);
        std::erase_if(items, [](const auto& item) { return item->m_displayIndex < 0; });
        if (items.empty())
            return;
        if (!current)
            current = items.front();
        SelectForUser(std::move(items), std::move(current));
        if (!m_isCurrentNew)
            return;
    }
    AnnounceCurrentItem();
}

bool CBcThumbnailBrowser::AddToSelection(const XpSharedPtr<BcThumbnailItem>& item)
{
    const XpSingleLock lock(&m_listLock);
    if (!item || item->m_displayIndex < 0 || item->m_bSelected || m_isOnlyCurrentSelected)
        return false;
    item->m_bSelected = true;
    KeepCurrent();
    m_selectedItems.push_back(item);
    m_isRawSelected = m_isRawSelected || IsRaw(item);
    return true;
}

void CBcThumbnailBrowser::RemoveFromSelection(const XpSharedPtr<BcThumbnailItem>& item)
{
    const XpSingleLock lock(&m_listLock);
    if (std::erase(m_selectedItems, item) == 0)
        return;
    item->m_bSelected = false;
    if (IsRaw(item))
        m_isRawSelected = std::ranges::any_of(m_selectedItems, IsRaw);
}

void CBcThumbnailBrowser::RemoveLastSelected()
{
    const XpSingleLock lock(&m_listLock);
    if (m_selectedItems.size() > 1)
        RemoveFromSelection(XpSharedPtr<BcThumbnailItem>(m_selectedItems.back()));
}

void CBcThumbnailBrowser::ClearSelection()
{
    const XpSingleLock lock(&m_listLock);
    Select({}, m_currentItem);
}

void CBcThumbnailBrowser::DeselectAllButCurrent()
{
    const XpSingleLock lock(&m_listLock);
    if (m_currentItem)
        KeepCurrent();
    Select({m_currentItem}, m_currentItem);
}

XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::GetCurrentItem() const
{
    const XpSingleLock lock(&m_listLock);
    return m_currentItem;
}

xpint32 CBcThumbnailBrowser::GetCurrentIndex() const
{
    const XpSharedPtr<BcThumbnailItem> current = GetCurrentItem();
    return current ? current->m_displayIndex.load() : -1;
}

bool CBcThumbnailBrowser::HasUserChosen() const
{
    const XpSingleLock lock(&m_listLock);
    return m_hasUserChosen;
}

void CBcThumbnailBrowser::SetCurrentItem(xpint32 index)
{
    {
        const XpSingleLock lock(&m_listLock);
        const XpSharedPtr<BcThumbnailItem> item = GetItem(index);
        if (index >= 0 && !item)
            return;
        SelectForUser({item}, item);
    }
    AnnounceCurrentItem();
}

void CBcThumbnailBrowser::ReturnFrom(const XpString& path)
{
    bool isCurrentNew = false;
    bool isMissing = false;
    {
        const XpSingleLock lock(&m_listLock);
        m_editedPath = path;
        SelectEdited();
        isCurrentNew = m_isCurrentNew;
        isMissing = !m_currentItem;
        if (isMissing)
            m_readyCount = m_loadedItems.size(); // the picture may be one that was held back
    }
    if (isMissing)
        WakeWorker([](Wishes& wishes) { wishes.isOwnWork = wishes.isListChanged = true; });
    m_propertyLoader.ReadNext(FindAwaited());
    if (isCurrentNew)
        AnnounceCurrentItem();
}

// With the list lock held. Makes the picture of the edit layout current. While the folder loads, this picture
// is awaited like one that was selected before.
void CBcThumbnailBrowser::SelectEdited()
{
    const auto edited = m_allItems.find(m_editedPath);
    if (edited == m_allItems.end())
        return;
    const XpString path = std::exchange(m_editedPath, {});
    const bool isHidden = m_folderState == BC_FOLDER_LOADED && edited->second->m_displayIndex < 0;
    if (m_hasUserChosen || isHidden)
        return;
    m_lastCurrentPath = path;
    m_lastSelectedPaths = {path};
    m_lastSelectedMark = m_folderMark;
    SelectAtBeginning();
}

// With the list lock held, when there is another folder.
void CBcThumbnailBrowser::ForgetSelection()
{
    m_lastSelectedPaths.clear();
    m_hasUserChosen = false;
}

void CBcThumbnailBrowser::ShowCurrentItem()
{
    const std::lock_guard lock(m_showMutex);
    XpString path;
    {
        const XpSingleLock listLock(&m_listLock);
        if (const auto item = m_currentItem ? m_currentItem : FindAwaited())
            path = item->GetPath();
    }
    BcLbViewController* lightbox = BfGetLightboxViewController();
    if (lightbox && (path.IsEmpty() || BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX))
        lightbox->SetCurrentFile(path);
}

void CBcThumbnailBrowser::AnnounceCurrentItem()
{
    {
        const XpSingleLock lock(&m_listLock);
        m_isCurrentNew = false;
    }
    ShowCurrentItem();
    BfPostLightboxEvent(BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED);
    TellOwner(BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED);
}

bool CBcThumbnailBrowser::IsLightboxEmpty()
{
    const BcLbViewController* lightbox = BfGetLightboxViewController();
    return lightbox && BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX && !lightbox->GetDocument();
}
