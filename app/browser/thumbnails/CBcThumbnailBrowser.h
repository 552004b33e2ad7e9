#pragma once

#include "BcPixmapButtonManager.h"
#include "BcThumbnailFilter.h"
#include "BfNotificationManager.h"
#include "BfUIPlug.h"
#include "CBcThumbnailImageLoader.h"
#include "CBcThumbnailPropertyLoader.h"
#include "XpCriticalSection.h"

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <optional>
#include <set>

enum bcFolderState : xpint32
{
    BC_FOLDER_NONE, // no folder was chosen
    BC_FOLDER_LOADING,
    BC_FOLDER_LOADED, // and all that pass the filter are displayed
    BC_FOLDER_NOT_READABLE,
    BC_FOLDER_MISSING,
};

// How far a folder is loaded: for the text of an empty view, and the counts in the filter bar.
struct BcFolderStatus
{
    bcFolderState state = BC_FOLDER_NONE;
    xpint32 total = 0; // pictures in the folder
    xpint32 loaded = 0;
    xpint32 displayed = 0;
};

// What a view shows of the browser, all at one moment.
struct BcBrowserState
{
    XpSharedPtr<const BcThumbnailItems> displayedItems;
    XpSharedPtr<BcThumbnailItem> currentItem;
    BcFolderStatus folder;
    bool isAnySelected = false;
    unsigned arrangement = 0;  // another number after each change of the filter or the order
    bool isCatchingUp = false; // new pictures now come between others, not behind them
};

// The model of the thumbnail grid: the pictures of a folder, the sorted list of those that pass the filter,
// the selection and the current picture, and what the user does to the files. It also follows what other
// programs do to them.
//
// The grid owns it, until ReleaseViewPeer. Any thread may call the methods, but only the main thread those
// that change the selection or the selected files. A thread of its own, the worker, filters and sorts.
//
// The owner gets these notifications on any thread, and nobody waits for it: BF_NOTIFY_BROWSER_LIST_CHANGED
// when pictures have come or gone, BF_NOTIFY_BROWSER_FOLDER_CHANGED when there may be another displayed list,
// BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED, BF_NOTIFY_BROWSER_CLEARED when the items go, and
// BF_NOTIFY_BROWSER_PROPERTIES_LOAD_STARTED and _FINISHED.
class CBcThumbnailBrowser : public IBfNotificationObserver,
                            public BfUIPlug,
                            public BfSingleInstance<CBcThumbnailBrowser>
{
public:
    CBcThumbnailBrowser();
    ~CBcThumbnailBrowser() override;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

    // Shows a folder, or none for an empty path. The folder controller asks for it with
    // BF_NOTIFY_BROWSER_FOLDER_REQUESTED.
    void SetFolder(const XpString& path);
    XpString GetFolder() const;
    BcFolderStatus GetFolderStatus() const;
    // Reads the folder again if files have come or gone, because some disks don't report that.
    void LookAgain();
    // Called after the program has written a file: shows it, if it is a picture in the browsed folder. Reads
    // the file. If `original`, from which it was made, is selected, the new one is selected instead.
    void AddFile(const XpString& path, const XpString& original = {});

    // With true, the pictures keep their places, because the user is about to click or drag one. Changes by
    // other programs then wait for a call with false, or until the user changes the list. In the folder's own
    // order, nothing waits while the folder loads, unless new pictures come between the others
    // (IsCatchingUp).
    void KeepStill(bool isStill);

    // Sets the part of the displayed list that is on the screen; the last one belongs to it. Never waits.
    void SetVisibleRange(xpint32 first, xpint32 last) { m_imageLoader.SetVisibleRange(first, last); }

    // For views, which must not wait: returns false while another thread uses the lists.
    bool TryGetState(BcBrowserState* state) const;

    // The displayed list as it is now. It never changes: the next one is another object. Not null.
    XpSharedPtr<const BcThumbnailItems> GetDisplayedItems() const;
    xpint32 GetItemCount() const;
    XpSharedPtr<BcThumbnailItem> GetItem(xpint32 index) const; // empty when the index is out of range

    // Applies a bcFilterCode, on top of those before (BcThumbnailFilter::Apply).
    void SetFilter(xpint32 code, const XpString& name = {});
    void ClearFilter() { SetFilter(FILTER_NONE); }
    void ShowAll(); // ends FILTER_RAW_ONLY, too
    void SetSortKey(xpint32 sortKey);
    void SetSortAscending(bool isAscending);
    xpint32 GetSortKey() const { return m_sortKey; }
    bool IsSortAscending() const { return m_isSortAscending; }

    // Returns the selected items, in the order in which they were selected. Empty for a moment after another
    // program has removed all that was selected: the user can't know yet what is selected instead.
    BcThumbnailItems GetSelectedItems() const;
    // With true, only the current item can be selected, because the user doesn't see the others.
    void SelectOnlyCurrent(bool isOnly);
    XpSharedPtr<BcThumbnailItem> GetLastSelectedItem() const; // empty when there is none
    // Selects the displayed ones of these items; does nothing when there are none. `current` must be one of
    // them; if it is empty, the first one becomes current.
    void SetSelection(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current = {});
    // False when it is selected already, or can't be selected.
    bool AddToSelection(const XpSharedPtr<BcThumbnailItem>& item);
    void RemoveFromSelection(const XpSharedPtr<BcThumbnailItem>& item);
    void RemoveLastSelected(); // but never the only one
    void ClearSelection();
    void DeselectAllButCurrent();
    bool IsRawSelected() const { return m_isRawSelected; } // at least one

    // The item shown in the preview and the information bar. Empty when nothing is displayed, and while the
    // picture that was current before, or open in the edit layout, is still to be read.
    XpSharedPtr<BcThumbnailItem> GetCurrentItem() const;
    xpint32 GetCurrentIndex() const; // -1 when there is none
    // Returns the current item for something that the user is about to do with it; empty when nothing is
    // selected. The item then stays current, whatever arrives while the folder loads.
    XpSharedPtr<BcThumbnailItem> ChooseCurrentItem();
    // Whether the user has selected a picture of this folder, or done something with the current one.
    bool HasUserChosen() const;
    // Makes an item current, and the only selected one. A negative index stands for none. Does nothing when
    // the index is beyond the end of the list.
    void SetCurrentItem(xpint32 index);
    // Called with the path of the picture that was open in the edit layout when the user leaves it. It
    // becomes current as soon as it is read, unless a filter hides it, or the user has already chosen another
    // picture of its folder.
    void ReturnFrom(const XpString& path);
    // Shows the current item in a lightbox that has just appeared. Later, the browser does this by itself.
    void ShowCurrentItem();

    // These work on the selected items, and tell the user what they couldn't do.
    void SetDeleteWithoutPrompt(bool isWithoutPrompt) { m_bDeleteWithoutPrompt = isWithoutPrompt; }
    void DeleteFiles(bool toTrash);
    void RotateSelectedItems(int direction); // 1 counter-clockwise, 3 clockwise
    bool IsRotating() const { return m_bRotating; }
    void ApplyRatingToSelection(xpint32 rating);
    // Gives the selection a bcColorLabel, or removes it if all have it. BC_LABEL_NONE removes all labels.
    void ToggleLabelOnSelection(xpint32 label);
    // Has the thumbnails of the selected items loaded again, because their files have changed.
    void ClearSelectionThumbnails();
    // Called for items whose files the program has deleted, or moved to another folder.
    void RemoveItems(const BcThumbnailItems& items);

    // For the filter menus: the cameras and lenses of the folder's pictures, in the order of their loading.
    std::vector<XpString> GetModelNames() const;
    std::vector<XpString> GetLensNames() const;

private:
    using Clock = std::chrono::steady_clock;

    struct InFolderOrder
    {
        bool operator()(const XpString& a, const XpString& b) const;
    };
    struct FilterChange
    {
        xpint32 code;
        XpString name;
    };
    // The item of a file that was written.
    struct WrittenItem
    {
        XpSharedPtr<BcThumbnailItem> item;
        bool isNew = false;     // whether the folder had no such file before
        bool isRenamed = false; // whether another listed picture has got this name
    };
    // What the worker has to do.
    struct Wishes
    {
        std::vector<FilterChange> filterChanges;
        bool isOrderChanged = false;
        bool isListChanged = false;    // the loaded pictures are to be filtered anew
        bool areMarksNew = false;      // stars or labels may have changed
        bool areFilesLost = false;     // the items of m_lostFiles are to go
        bool isSummaryChanged = false; // the cameras and lenses are to be listed anew
        bool isOwnWork = false;        // the user has opened a folder, or written or removed files
        bool isUrgent = false;
        bool hasWaited = false;                 // for KeepStill(false), and needn't wait again
        std::optional<Clock::time_point> since; // when the first of these came; empty when there are none

        bool IsByUser() const { return !filterChanges.empty() || isOrderChanged || isOwnWork; }
        bool CanWait() const
        {
            return !IsByUser() && !hasWaited && (isListChanged || areMarksNew || areFilesLost);
        }
    };

    void BuildItemList(const XpSharedPtr<const BcFolderContent>& content);
    void AddLoadedItem(const XpSharedPtr<BcThumbnailItem>& item, bool isNewFile);
    bool IsCatchingUp() const;
    void ReplaceItems(const XpString& folder, bcFolderState state, const BcThumbnailItems& items);
    void TakeFromLists(const BcThumbnailItems& removed);
    void ReloadItem(BcThumbnailItem& item);
    void ReadWhatIsMissing(BcThumbnailItem& item);
    WrittenItem FindItem(const XpString& path, const std::stop_token& stop = {});
    void ReadItem(const WrittenItem& written);
    std::vector<WrittenItem> FindItems(const XpString& folder, const std::set<XpString>& names,
                                       const std::stop_token& stop, std::set<XpString>* gone);
    static void ReadAgain(const XpString& folder, const std::stop_token& stop);
    void FollowFolder(const BcFolderContent& content, const std::stop_token& stop);
    void FollowFiles(const XpString& folder, const std::set<XpString>& names, const std::stop_token& stop);
    void ForgetLostFiles();

    void FilterSortWorker();
    void WakeWorker(const std::function<void(Wishes&)>& wish, bool isUrgent = true);
    bool AreMarksArranged() const;
    void UpdateDisplayedItems(const Wishes& wishes);
    void AddNames(const BcThumbnailItem& item);
    void UpdateNames();
    void Relayout();

    void InstallDisplayedItems(BcThumbnailItems items);
    void SelectSuccessors(const BcThumbnailItems& items);
    void ForgetSuccessors();
    void RememberSelection();
    void SelectWhatIsLeft(const BcThumbnailItems& former);
    void SelectAtBeginning();
    XpSharedPtr<BcThumbnailItem> FindAwaited() const;
    void SelectEdited();
    void ForgetSelection();
    BcThumbnailItems ChooseSelection();
    void KeepCurrent();
    void Select(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current);
    void SelectForUser(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current);
    void AnnounceCurrentItem();
    static bool IsLightboxEmpty();
    void TellOwner(bfNotificationCode code) const;

    // Held while the lightbox is told which item is current, so that two threads can't do that in the wrong
    // order. Locked before all other locks.
    std::mutex m_showMutex;

    const BcPixmapButtonManager m_labelButtonImages{2};
    const BcPixmapButtonManager m_rateButtonImages{0};

    // Guards the lists. It is only held for moments: never while a file is read, a notification is sent or
    // the lightbox is called. m_allItems has all items of the folder. The selected and the current one are
    // always displayed.
    mutable XpCriticalSection m_listLock;
    XpString m_folder;
    XpString m_folderMark; // from XpGetFolderMark; empty until the folder is listed
    bcFolderState m_folderState = BC_FOLDER_NONE;
    std::map<XpString, XpSharedPtr<BcThumbnailItem>, InFolderOrder> m_allItems; // by path
    // The paths of files that have gone, but whose items are still listed.
    std::set<XpString> m_lostFiles;
    BcThumbnailItems m_loadedItems;
    size_t m_readyCount = 0;      // so many of m_loadedItems may be displayed
    xpint32 m_furthestIndex = -1; // the highest folder index in m_loadedItems
    XpSharedPtr<const BcThumbnailItems> m_displayedItems = std::make_shared<const BcThumbnailItems>();
    unsigned m_arrangement = 0;
    BcThumbnailItems m_selectedItems;
    XpSharedPtr<BcThumbnailItem> m_currentItem;
    bool m_isOnlyCurrentSelected = false;
    // Items, each with its successor: the file that was made from it, or its own file under a new name. Once
    // the successor is read, it is selected instead of the item.
    std::vector<std::pair<XpSharedPtr<BcThumbnailItem>, XpSharedPtr<BcThumbnailItem>>> m_successors;
    // Whether the current item stays current, because the user has chosen it or the folder is read. Until
    // then, the first displayed item is current, unless another is awaited (FindAwaited).
    bool m_isCurrentKept = false;
    // The item that was current until m_formerTime, when one that arrived took its place. For a moment, the
    // user still means this one.
    XpWeakPtr<BcThumbnailItem> m_formerItem;
    Clock::time_point m_formerTime;
    Clock::time_point m_lossTime; // when another program took away all that was selected
    // What to select once it is displayed: what was selected when the list became empty, or the picture of
    // the edit layout.
    XpString m_lastCurrentPath;
    std::set<XpString> m_lastSelectedPaths; // with the current one
    XpString m_lastSelectedMark;            // the folder's mark: another card may have the same names
    XpString m_editedPath;                  // from ReturnFrom, until its folder is listed
    bool m_hasUserChosen = false;           // a picture of this folder
    bool m_isCurrentNew = false;            // whether a change of m_currentItem is still to be announced
    std::vector<XpString> m_modelNames;
    std::vector<XpString> m_lensNames;

    std::atomic<bool> m_isRawSelected = false;

    bool m_bDeleteWithoutPrompt = false;
    std::atomic<bool> m_bRotating = false;

    std::atomic<xpint32> m_sortKey = SORT_BY_FOLDER;
    std::atomic<bool> m_isSortAscending = true;
    // Only used by the worker:
    BcThumbnailFilter m_filter;
    std::vector<std::pair<xpint32, bool>> m_orders; // sort keys and whether they ascend, the last chosen last
    XpString m_orderedFolder;                       // the one that m_orders were chosen for

    std::mutex m_wishMutex; // guards the next three
    Wishes m_wishes;
    bool m_isStill = false;
    bool m_isEnding = false;
    std::condition_variable m_wished;
    std::thread m_sortThread;

    CBcDBManager m_dbManager;
    CBcThumbnailImageLoader m_imageLoader;
    CBcThumbnailPropertyLoader m_propertyLoader{*this, m_dbManager};
    // The last members: their jobs end before the others are destroyed.
    BcLatestJob m_watching;
    BcLatestJob m_looking;
};

inline CBcThumbnailBrowser* BfGetThumbnailBrowser() // null while there is no grid
{
    return CBcThumbnailBrowser::GetInstance();
}
