#include "BcLabelInfo.h"
#include "BcPostProblemMessage.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "CBcThumbnailBrowser.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpImageProperty.h"
#include "XpPathText.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <functional>
#include <optional>

namespace {

void ShowWarning(const XpString& message)
{
    BfPostNotification(BfMakePrompt<BfNotificationWarning>(nullptr, BF_COMMAND_OPEN, message, BF_PROMPT_YES));
}

// Why a file can't be changed.
bcProblem FindCommonProblem(const BcThumbnailItem& item)
{
    if (!item.GetFile().IsThere())
        return BC_PROBLEM_MISSING;
    if (!XpIsFileReadable(item.GetPath()))
        return BC_PROBLEM_NOT_READABLE;
    return item.IsOpenInDocument() ? BC_PROBLEM_OPEN_IN_EDIT : BC_PROBLEM_NONE;
}

bcProblem Delete(const BcThumbnailItem& item, bool toTrash)
{
    if (const bcProblem problem = FindCommonProblem(item))
        return problem;
    if (XpIsImmutable(item.GetPath()))
        return BC_PROBLEM_READ_ONLY;
    if (XpRemoveFile(item.GetPath(), toTrash) != XpOK)
        return BC_PROBLEM_NOT_TRASHED;
    BcLabelInfo::GetInstance().LetGo(item.GetPath());
    return BC_PROBLEM_NONE;
}

bcProblem FindRotationProblem(const BcThumbnailItem& item)
{
    XpImageProperty file;
    const bool isPicture = file.Open(item.GetPath()) && !item.m_bBroken;
    const bool hasDiskFailed = file.HasReadError() || (item.m_bBroken && item.LacksThumbnail(false));
    return hasDiskFailed ? BC_PROBLEM_NOT_READABLE
           : isPicture   ? BC_PROBLEM_NO_ORIENTATION
                         : BC_PROBLEM_NOT_SUPPORTED;
}

bcProblem Rotate(BcThumbnailItem& item, int direction)
{
    if (const bcProblem problem = FindCommonProblem(item))
        return problem;
    if (!XpIsFileWritable(item.GetPath()))
        return BC_PROBLEM_READ_ONLY;
    if (item.m_bBroken)
        (void)item.LoadThumbnail(); // the disk may have failed for a moment only
    if (!item.CanRotate())
        return FindRotationProblem(item);
    const bool isRotated = direction == 1 ? item.RotateLeft() : item.RotateRight();
    return isRotated ? BC_PROBLEM_NONE : BC_PROBLEM_NOT_SAVED;
}

// Returns a message that says why nothing in the folder can be deleted; empty when files can be deleted.
XpString FindObstacleToDeletion(const XpString& folder, bool toTrash)
{
    if (XpIsDirectoryProtected(folder))
        return BfFormatString("Errors/DeleteFile/ReadOnly", folder);
    if (toTrash && XpIsDirectory(folder) && !XpHasTrash(folder))
        return BfGetString("Errors/DeleteFile/NoTrash");
    return "";
}

struct Outcome
{
    BcThumbnailItems done;
    BcProblems problems;
};

// Works on several items at once. Those that weren't begun when the user stopped it are in neither list.
Outcome DoWithEach(const BcThumbnailItems& items, const char* title,
                   const std::function<bcProblem(BcThumbnailItem&)>& act)
{
    std::vector<std::optional<bcProblem>> found(items.size());
    (void)BfRunFileSteps(BfGetString(title), items.size(), [&](size_t i) { found[i] = act(*items[i]); });
    Outcome outcome;
    for (size_t i = 0; i < items.size(); ++i)
        if (found[i] == BC_PROBLEM_NONE)
            outcome.done.push_back(items[i]);
        else if (found[i])
            outcome.problems[*found[i]].push_back(items[i]->GetPath());
    return outcome;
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

    XpString obstacle;
    BfRunSlowWork(BfGetString("Messages/DeleteFiles"),
                  [&] { obstacle = FindObstacleToDeletion(folder, toTrash); });
    if (!obstacle.IsEmpty())
        return ShowWarning(obstacle);
    const Outcome outcome = DoWithEach(items, "Messages/DeleteFiles",
                                       [&](const BcThumbnailItem& item) { return Delete(item, toTrash); });
    RemoveItems(outcome.done);
    if (const std::optional<XpString> message = BcDescribeProblems(outcome.problems))
        ShowWarning(*message);
}

void CBcThumbnailBrowser::RemoveItems(const BcThumbnailItems& items)
{
    if (items.empty())
        return;
    {
        const XpSingleLock lock(&m_listLock);
        TakeFromLists(items);
        InstallDisplayedItems(*m_displayedItems);
        m_lossTime = {}; // the user has removed them, and may go on at once
    }
    AnnounceCurrentItem();
    const bool isLoading = GetFolderStatus().state == BC_FOLDER_LOADING; // the folder may be complete now
    WakeWorker([=](Wishes& wishes) {
        wishes.isSummaryChanged = wishes.isOwnWork = true;
        wishes.isListChanged |= isLoading;
    });
}

// With the list lock held. The displayed list keeps these items until the next InstallDisplayedItems.
void CBcThumbnailBrowser::TakeFromLists(const BcThumbnailItems& removed)
{
    for (const XpSharedPtr<BcThumbnailItem>& item : removed)
        item->m_bListed = false;
    std::erase_if(m_allItems, [](const auto& entry) { return !entry.second->m_bListed; });
    std::erase_if(m_loadedItems, [](const auto& item) { return !item->m_bListed; });
    m_readyCount = m_loadedItems.size();
    m_furthestIndex = -1;
    for (const XpSharedPtr<BcThumbnailItem>& item : m_loadedItems)
        m_furthestIndex = std::max(m_furthestIndex, item->GetFolderIndex());
}

void CBcThumbnailBrowser::RotateSelectedItems(int direction)
{
    const BcThumbnailItems items = ChooseSelection();
    m_bRotating = true;
    const Outcome outcome = DoWithEach(items, "Messages/RotateFiles",
                                       [&](BcThumbnailItem& item) { return Rotate(item, direction); });
    UpdateUI();
    BfPostLightboxEvent(BF_NOTIFY_BROWSER_ITEMS_ROTATED);
    if (const std::optional<XpString> message = BcDescribeProblems(outcome.problems))
        (void)ShowMessageDialog(BF_PROMPT_OK | BF_PROMPT_ICON_WARNING, *message);
    m_bRotating = false;
}

void CBcThumbnailBrowser::ApplyRatingToSelection(xpint32 rating)
{
    for (const XpSharedPtr<BcThumbnailItem>& item : ChooseSelection())
        item->SetRating(rating);
}

void CBcThumbnailBrowser::ToggleLabelOnSelection(xpint32 label)
{
    const BcThumbnailItems items = ChooseSelection();
    const bool isNone = label == BC_LABEL_NONE;
    const xpint32 bits = isNone ? BcAllLabelBits : BcGetLabelBit(label);
    const bool isOff =
        isNone || std::ranges::all_of(items, [=](const auto& item) { return item->GetLabels() & bits; });
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        item->SetLabels(isOff ? item->GetLabels() & ~bits : item->GetLabels() | bits);
}

void CBcThumbnailBrowser::ClearSelectionThumbnails()
{
    for (const XpSharedPtr<BcThumbnailItem>& item : GetSelectedItems())
        item->DropThumbnail();
}
