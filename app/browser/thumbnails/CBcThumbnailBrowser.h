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

// For the empty view, and the counts of the filter bar.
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
    bool isCatchingUp = false; // pictures come between others of the folder
};

// The model of the thumbnail grid: the pictures of a folder, those that pass the filter in their order, the
// selection and the current picture, and what the user does to their files. It follows what other programs do
// to them meanwhile.
//
// The grid owns it, until ReleaseViewPeer. Any thread may call the methods, but only the main thread changes
// the selection and calls what works on files. A worker of its own filters and sorts.
//
// The owner gets, on any thread and never to be waited for: BF_NOTIFY_BROWSER_LIST_CHANGED while pictures
// arrive, BF_NOTIFY_BROWSER_FOLDER_CHANGED when there is another displayed list,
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

    // Shows a folder; none for an empty path. The folder controller has it called.
    void SetFolder(const XpString& path);
    XpString GetFolder() const;
    BcFolderStatus GetFolderStatus() const;
    // Reads the folder again if files have come or gone. Some disks don't tell.
    void LookAgain();
    // For whoever has written a file: shows it, if it is a picture in the browsed folder. Reads the file.
    // Where the one that it was made of is selected, the new one is from now on.
    void AddFile(const XpString& path, const XpString& original = {});

    // While the user's hand is at work, what is shown stays where it is: what other programs do comes in
    // later, or as soon as he changes the list himself. A folder that is read in its own order goes on to
    // appear.
    void KeepStill(bool isStill);

    // The part of the displayed list that the grid shows. The last one belongs to it. Never waits.
    void SetVisibleRange(xpint32 first, xpint32 last) { m_imageLoader.SetVisibleRange(first, last); }

    // For a view that must not wait: false while another thread changes the lists.
    bool TryGetState(BcBrowserState* state) const;

    // The displayed list as it is now. It never changes: the next one is another object. Not null.
    XpSharedPtr<const BcThumbnailItems> GetDisplayedItems() const;
    xpint32 GetItemCount() const;
    XpSharedPtr<BcThumbnailItem> GetItem(xpint32 index) const; // empty when the index is out of range

    // The codes of bcFilterCode are applied in their order. For FILTER_MODEL_NAME and FILTER_LENS_NAME with
    // the name to look for.
    void SetFilter(xpint32 code, const XpString& name = {});
    void ClearFilter() { SetFilter(FILTER_NONE); }
    void ShowAll(); // not only raw files either
    void SetSortKey(xpint32 sortKey);
    void SetSortAscending(bool isAscending);
    xpint32 GetSortKey() const { return m_sortKey; }
    bool IsSortAscending() const { return m_isSortAscending; }

    // The selected items, in the order of selecting. They are marked as selected, and no others are. None for
    // a moment when another program has taken away what was selected: nobody can mean the next one yet.
    BcThumbnailItems GetSelectedItems() const;
    // While nobody sees the others, only the current one is selected, whatever is asked for.
    void SelectOnlyCurrent(bool isOnly);
    XpSharedPtr<BcThumbnailItem> GetLastSelectedItem() const; // empty when there is none
    // The current one is one of them: the first, if none is given. Does nothing when none is displayed.
    void SetSelection(BcThumbnailItems items, XpSharedPtr<BcThumbnailItem> current = {});
    // False when it is selected already, or not displayed.
    bool AddToSelection(const XpSharedPtr<BcThumbnailItem>& item);
    void RemoveFromSelection(const XpSharedPtr<BcThumbnailItem>& item);
    void RemoveLastSelected(); // a single one stays
    void ClearSelection();
    void DeselectAllButCurrent();
    bool IsRawSelected() const { return m_isRawSelected; } // at least one

    // The item shown in the preview and the information bar. Empty when nothing is displayed, and while the
    // folder is read again until it is there.
    XpSharedPtr<BcThumbnailItem> GetCurrentItem() const;
    xpint32 GetCurrentIndex() const; // -1 when there is none
    // For what the user is about to do to it: it stays current, whatever arrives while the folder loads.
    // Empty when nothing is selected.
    XpSharedPtr<BcThumbnailItem> ChooseCurrentItem();
    // Also makes it the only selected one. A negative index stands for none; one behind the list does
    // nothing.
    void SetCurrentItem(xpint32 index);
    // For the picture of the edit layout that the user leaves: it becomes current as soon as its folder is
    // there, unless he has chosen one in this folder.
    void ReturnFrom(const XpString& path);
    // For a lightbox that has just appeared. Later the browser tells it each time.
    void ShowCurrentItem();

    // These work on the selected items, and tell the user what they couldn't do.
    void SetDeleteWithoutPrompt(bool isWithoutPrompt) { m_bDeleteWithoutPrompt = isWithoutPrompt; }
    void DeleteFiles(bool toTrash);
    void RotateSelectedItems(int direction); // 1 counter-clockwise, 3 clockwise
    bool IsRotating() const { return m_bRotating; }
    void ApplyRatingToSelection(xpint32 rating);
    // One of bcColorLabel. What all have is taken away.
    void ToggleLabelOnSelection(xpint32 label);
    // Has their thumbnails loaded again, because their files have changed.
    void ClearSelectionThumbnails();
    // For items whose files were moved to another folder.
    void RemoveItems(const BcThumbnailItems& items);

    // For the filter menus: the cameras and lenses of the folder's pictures, in the order in which they were
    // met.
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
    // Of a file that was written.
    struct WrittenItem
    {
        XpSharedPtr<BcThumbnailItem> item;
        bool isNew = false;     // in the folder
        bool isRenamed = false; // to the name of another picture
    };
    // What the worker has to do.
    struct Wishes
    {
        std::vector<FilterChange> filterChanges;
        bool isOrderChanged = false;
        bool isListChanged = false;    // pictures have arrived
        bool areMarksNew = false;      // of some pictures
        bool areFilesLost = false;     // m_lostFiles
        bool isSummaryChanged = false; // pictures have gone
        bool isOwnWork = false;        // the user has opened a folder, or written or removed files
        bool isUrgent = false;
        bool hasWaited = false; // until the hand rested, though it may move again by now
        std::optional<Clock::time_point> since;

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

    // Held while the lightbox is told the current item, so that no former one comes last. Comes before all
    // other locks.
    std::mutex m_showMutex;

    const BcPixmapButtonManager m_labelButtonImages{2};
    const BcPixmapButtonManager m_rateButtonImages{0};

    // Guards the lists. It is only held for moments: never while a file is read, or while anybody outside is
    // called. All other items are among m_allItems, and the selected and the current one among the displayed
    // ones.
    mutable XpCriticalSection m_listLock;
    XpString m_folder;
    XpString m_folderMark; // from XpGetFolderMark; empty until it is listed
    bcFolderState m_folderState = BC_FOLDER_NONE;
    std::map<XpString, XpSharedPtr<BcThumbnailItem>, InFolderOrder> m_allItems; // by path
    std::set<XpString> m_lostFiles;                                             // their items are still to go
    BcThumbnailItems m_loadedItems;
    size_t m_readyCount = 0;      // of these; the others aren't displayed yet
    xpint32 m_furthestIndex = -1; // of these, in the folder
    XpSharedPtr<const BcThumbnailItems> m_displayedItems = std::make_shared<const BcThumbnailItems>();
    unsigned m_arrangement = 0;
    BcThumbnailItems m_selectedItems;
    XpSharedPtr<BcThumbnailItem> m_currentItem;
    bool m_isOnlyCurrentSelected = false;
    // Items and those that are to be selected instead, once they are read.
    std::vector<std::pair<XpSharedPtr<BcThumbnailItem>, XpSharedPtr<BcThumbnailItem>>> m_successors;
    // Until then the first one is current, whatever arrives while the folder loads, unless another is
    // awaited.
    bool m_isCurrentChosen = false;
    XpWeakPtr<BcThumbnailItem> m_formerItem; // that was current until then, without being chosen
    Clock::time_point m_formerTime;
    Clock::time_point m_lossTime; // when another program took away all that was selected
    // What was selected when the list was emptied: by a filter, or because the folder is read again.
    XpString m_lastCurrentPath;
    std::set<XpString> m_lastSelectedPaths; // with the current one
    XpString m_lastSelectedMark;            // of their folder: another card has the same names
    XpString m_editedPath;                  // from ReturnFrom, until its folder is listed
    bool m_hasUserChosen = false;           // a picture of this folder
    bool m_isCurrentNew = false;            // and still to be announced
    std::vector<XpString> m_modelNames;
    std::vector<XpString> m_lensNames;

    std::atomic<bool> m_isRawSelected = false;

    bool m_bDeleteWithoutPrompt = false;
    std::atomic<bool> m_bRotating = false;

    std::atomic<xpint32> m_sortKey = SORT_BY_FOLDER;
    std::atomic<bool> m_isSortAscending = true;
    BcThumbnailFilter m_filter; // the worker's own
    std::mutex m_wishMutex;     // guards the next three
    Wishes m_wishes;
    bool m_isStill = false;
    bool m_isEnding = false;
    std::condition_variable m_wished;
    std::thread m_sortThread;

    CBcDBManager m_dbManager;
    CBcThumbnailImageLoader m_imageLoader;
    CBcThumbnailPropertyLoader m_propertyLoader{*this, m_dbManager};
    BcLatestJob m_watching; // of the folder; ends before the rest goes, as does the next one
    BcLatestJob m_looking;
};

inline CBcThumbnailBrowser* BfGetThumbnailBrowser() // null before there is a grid
{
    return CBcThumbnailBrowser::GetInstance();
}
