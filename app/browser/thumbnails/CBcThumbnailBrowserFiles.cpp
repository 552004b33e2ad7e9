#include "BcLabelInfo.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpPathText.h"
#include "XpSingleLock.h"

#include <algorithm>

namespace {

void ShowWarning(const XpString& message)
{
    BfPostNotification(BfMakePrompt<BfNotificationWarning>(nullptr, BF_COMMAND_OPEN, message, BF_PROMPT_YES));
}

// Why a file can't be changed, as a message; empty when it can. One file is named, several are not.
XpString FindCommonProblem(const BcThumbnailItem& item)
{
    if (!XpIsFile(item.GetPath()))
        return BfGetString("Errors/DeleteFile/NotExist");
    if (!XpIsFileReadable(item.GetPath()))
        return BfFormatString("Warnings/FileBrowser/CantOperateOnNotAccess/One", item.GetFileName());
    return {};
}

XpString GetOpenInEditText(bool isSingle)
{
    return BfGetString(isSingle ? "Errors/File/TheFileOpenInEdit" : "Errors/File/FilesOpenInEdit");
}

XpString FindDeletionProblem(const BcThumbnailItem& item, bool isSingle)
{
    if (const XpString problem = FindCommonProblem(item); !problem.IsEmpty())
        return problem;
    if (XpIsImmutable(item.GetPath()))
        return isSingle ? BfFormatString("Errors/DeleteFile/ReadOnly", item.GetFileName())
                        : BfGetString("Warnings/FileBrowser/CantOperateOnReadOnly");
    return item.IsOpenInDocument() ? GetOpenInEditText(isSingle) : XpString();
}

XpString FindRotationProblem(const BcThumbnailItem& item, bool isSingle)
{
    if (const XpString problem = FindCommonProblem(item); !problem.IsEmpty())
        return problem;
    if (!XpIsFileWritable(item.GetPath()))
        return isSingle ? BfFormatString("Errors/File/12", item.GetFileName())
                        : BfGetString("Warnings/FileBrowser/CantOperateOnReadOnly");
    if (!item.CanRotate())
        return isSingle
                   ? BfFormatString("Warnings/FileBrowser/BatchUnsupportedFile/Rotation", item.GetFileName())
                   : BfGetString("Warnings/FileBrowser/BatchUnsupportedFile");
    return item.IsOpenInDocument() ? GetOpenInEditText(isSingle) : XpString();
}

} // namespace

void CBcThumbnailBrowser::DeleteFiles(bool toTrash)
{
    const BcThumbnailItems items = ChooseSelection();
    if (items.empty())
        return;
    const XpString question = items.size() == 1
                                  ? BfFormatString("Warnings/Contents/Remove", items.front()->GetFileName())
                                  : BfFormatString("Warnings/Contents/RemoveSeveral", int(items.size()));
    if (!m_bDeleteWithoutPrompt && ShowMessageDialog(BF_PROMPT_YES | BF_PROMPT_NO, question) != BF_PROMPT_YES)
        return;
    XpString folder = XpGetDirectory(items.front()->GetPath());
    XpRemoveTrailingSlash(folder);

    XpString message; // the first problem
    BcThumbnailItems removed;
    BcThumbnailItems kept;
    bool isFolderProtected = false;
    const size_t done = BfRunFileSteps(BfGetString("Messages/DeleteFiles"), items.size(), [&](size_t i) {
        const XpSharedPtr<BcThumbnailItem>& item = items[i];
        if (i == 0)
            isFolderProtected = XpIsDirectory(folder) && !XpIsDirectoryWritable(folder);
        XpString problem = isFolderProtected ? BfFormatString("Errors/DeleteFile/ReadOnly", folder)
                                             : FindDeletionProblem(*item, items.size() == 1);
        if (problem.IsEmpty() && XpRemoveFile(item->GetPath(), toTrash) != XpOK)
            problem = BfFormatString("Errors/DeleteFile/NotMoved", item->GetFileName());
        if (problem.IsEmpty())
            BcLabelInfo::GetInstance().LetGo(item->GetPath());
        (problem.IsEmpty() ? removed : kept).push_back(item);
        if (message.IsEmpty())
            message = problem;
    });
    kept.insert(kept.end(), items.begin() + ptrdiff_t(done), items.end());
    RemoveFromLists(removed, kept);
    if (!message.IsEmpty())
        ShowWarning(message);
}

void CBcThumbnailBrowser::RemoveItems(const BcThumbnailItems& items)
{
    RemoveFromLists(items, {});
}

// What is kept of the selection stays selected, and the first of it becomes current. Otherwise the current
// item stays it, and the selection what it was; or the one that followed it takes its place, or the last one.
void CBcThumbnailBrowser::RemoveFromLists(const BcThumbnailItems& removed, const BcThumbnailItems& kept)
{
    if (removed.empty())
        return;
    {
        const XpSingleLock lock(&m_listLock);
        TakeFromLists(removed, kept);
    }
    AnnounceRemoval();
}

// With the list lock held.
void CBcThumbnailBrowser::TakeFromLists(const BcThumbnailItems& removed, const BcThumbnailItems& kept)
{
    const xpint32 oldIndex = GetCurrentIndex();
    const XpSharedPtr<BcThumbnailItem> oldCurrent = m_currentItem;
    const auto before = std::ranges::count_if(removed, [&](const auto& item) {
        return item->m_bListed && item->m_displayIndex >= 0 && item->m_displayIndex < oldIndex;
    });
    for (const XpSharedPtr<BcThumbnailItem>& item : removed)
        item->m_bListed = false;
    std::erase_if(m_allItems, [](const auto& entry) { return !entry.second->m_bListed; });
    std::erase_if(m_loadedItems, [](const auto& item) { return !item->m_bListed; });
    if (m_folderState == BC_FOLDER_LOADING && m_loadedItems.size() == m_allItems.size())
        m_folderState = BC_FOLDER_LOADED;
    InstallDisplayedItems(*m_displayedItems);

    BcThumbnailItems selected = kept;
    std::erase_if(selected, [](const auto& item) { return item->m_displayIndex < 0; });
    XpSharedPtr<BcThumbnailItem> current = oldCurrent;
    if (!selected.empty())
        current = *std::ranges::min_element(selected, {},
                                            [](const auto& item) { return item->m_displayIndex.load(); });
    else if (oldCurrent && oldCurrent->m_bListed)
        selected = m_selectedItems;
    else
        current = GetItem(std::min(oldIndex - xpint32(before), GetItemCount() - 1));
    if (selected.empty() && current)
        selected = {current};
    Select(std::move(selected), current);
}

void CBcThumbnailBrowser::AnnounceRemoval()
{
    AnnounceCurrentItem();
    WakeWorker([](Wishes& wishes) { wishes.isSummaryChanged = true; });
}

void CBcThumbnailBrowser::RotateSelectedItems(int direction)
{
    const BcThumbnailItems items = ChooseSelection();
    m_bRotating = true;
    XpString problem;
    bool isMissing = false;
    const auto check = [&](BcThumbnailItem& item) {
        if (!problem.IsEmpty())
            return; // only the first one is told
        problem = FindRotationProblem(item, items.size() == 1);
        isMissing = !XpIsFile(item.GetPath());
    };
    const auto rotate = [&](BcThumbnailItem& item) {
        if (isMissing || item.IsOpenInDocument())
            return;
        if (direction == 1)
            item.RotateLeft();
        else
            item.RotateRight();
    };
    // All are looked at before the first one is turned.
    (void)BfRunFileSteps(BfGetString("Messages/RotateFiles"), items.size() * 2, [&](size_t i) {
        if (i < items.size())
            check(*items[i]);
        else
            rotate(*items[i - items.size()]);
    });
    if (!isMissing) {
        UpdateUI();
        BfPostLightboxEvent(BF_NOTIFY_BROWSER_ITEMS_ROTATED);
    }
    if (!problem.IsEmpty())
        (void)ShowMessageDialog(BF_PROMPT_OK | BF_PROMPT_ICON_WARNING, problem);
    m_bRotating = false;
}

void CBcThumbnailBrowser::ApplyRatingToSelection(xpint32 rating)
{
    for (const XpSharedPtr<BcThumbnailItem>& item : ChooseSelection())
        item->SetRating(rating);
    UpdateUI();
}

void CBcThumbnailBrowser::ToggleLabelOnSelection(xpint32 label)
{
    constexpr xpint32 all = 7;
    const BcThumbnailItems items = ChooseSelection();
    const xpint32 bits = label == 4 ? all : 4 >> label;
    const bool isOff =
        label == 4 || std::ranges::all_of(items, [=](const auto& item) { return item->GetLabels() & bits; });
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        item->SetLabels(isOff ? item->GetLabels() & ~bits : item->GetLabels() | bits);
    UpdateUI();
}

void CBcThumbnailBrowser::ClearSelectionThumbnails()
{
    for (const XpSharedPtr<BcThumbnailItem>& item : GetSelectedItems())
        item->DropThumbnail();
}
