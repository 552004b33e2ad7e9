#include "BcLbViewController.h"
#include "BfOperationSettings.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileType.h"
#include "XpSingleLock.h"

#include <algorithm>

namespace {

bool IsRaw(const XpSharedPtr<BcThumbnailItem>& item)
{
    return XpGetPictureKind(item->GetPath()) == XpPictureKind::Raw;
}

} // namespace

BcThumbnailItems CBcThumbnailBrowser::GetSelectedItems() const
{
    const XpSingleLock lock(&m_listLock);
    return m_selectedItems;
}

// For what the user does to it: the next key must meet the same pictures, whatever arrives meanwhile.
BcThumbnailItems CBcThumbnailBrowser::ChooseSelection()
{
    const XpSingleLock lock(&m_listLock);
    m_isCurrentChosen |= !m_selectedItems.empty();
    return m_selectedItems;
}

XpSharedPtr<BcThumbnailItem> CBcThumbnailBrowser::GetLastSelectedItem() const
{
    const XpSingleLock lock(&m_listLock);
    return m_selectedItems.empty() ? nullptr : m_selectedItems.back();
}

// With the list lock held.
void CBcThumbnailBrowser::Select(BcThumbnailItems items, const XpSharedPtr<BcThumbnailItem>& current)
{
    for (const XpSharedPtr<BcThumbnailItem>& item : m_selectedItems)
        item->m_bSelected = false;
    m_selectedItems = std::move(items);
    for (const XpSharedPtr<BcThumbnailItem>& item : m_selectedItems)
        item->m_bSelected = true;
    m_isRawSelected = std::ranges::any_of(m_selectedItems, IsRaw);

    if (m_currentItem)
        m_currentItem->m_bCurrent = false;
    m_currentItem = current;
    if (m_currentItem)
        m_currentItem->m_bCurrent = true;
}

bool CBcThumbnailBrowser::AddToSelection(const XpSharedPtr<BcThumbnailItem>& item)
{
    const XpSingleLock lock(&m_listLock);
    if (!item || item->m_displayIndex < 0 || item->m_bSelected)
        return false;
    item->m_bSelected = true;
    m_isCurrentChosen = true;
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
    Select({}, XpSharedPtr<BcThumbnailItem>(m_currentItem));
}

void CBcThumbnailBrowser::DeselectAllButCurrent()
{
    const XpSingleLock lock(&m_listLock);
    const XpSharedPtr<BcThumbnailItem> current = m_currentItem;
    m_isCurrentChosen |= current != nullptr;
    Select(current && current->m_bSelected ? BcThumbnailItems{current} : BcThumbnailItems(), current);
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

void CBcThumbnailBrowser::SetCurrentItem(xpint32 index)
{
    {
        const XpSingleLock lock(&m_listLock);
        const XpSharedPtr<BcThumbnailItem> item = GetItem(index);
        if (index >= 0 && !item)
            return;
        m_isCurrentChosen = true;
        m_successors.clear(); // this is what the user wants
        Select(item ? BcThumbnailItems{item} : BcThumbnailItems(), item);
    }
    AnnounceCurrentItem();
}

void CBcThumbnailBrowser::AnnounceCurrentItem() const
{
    const XpSharedPtr<BcThumbnailItem> current = GetCurrentItem();
    BcLbViewController* lightbox = BfGetLightboxViewController();
    if (lightbox && (!current || BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX))
        lightbox->SetCurrentFile(current ? current->GetPath() : XpString());
    BfPostLightboxEvent(BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED);
    TellOwner(BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED);
}

bool CBcThumbnailBrowser::IsLightboxEmpty()
{
    const BcLbViewController* lightbox = BfGetLightboxViewController();
    return lightbox && BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX && !lightbox->GetDocument();
}
