#pragma once

#include "BcColorLabels.h"
#include "CBcDBManager.h"
#include "CBcPixmapButton.h"
#include "XpChosenFile.h"
#include "XpFileQueries.h"

#include <array>
#include <atomic>
#include <mutex>
#include <vector>

struct BcPreview;

// The stars and colour labels of a picture.
struct alignas(2) BcMarks
{
    xpint8u rating = 0; // 0 to 5 stars
    xpint8u labels = 0; // bits

    bool HasStar(int index) const { return index < rating; }
    bool HasLabel(int label) const { return labels & BcGetLabelBit(label); }
    bool operator==(const BcMarks&) const = default;
};

// One picture of the browsed folder: what is shown of it, its thumbnail, its stars and colour labels, and the
// changes that the user makes to its file. The browser makes the items. Everybody may keep one: it then
// outlives the folder, and m_bListed tells that it is no longer shown.
//
// Any thread may call the methods, unless they say otherwise.
class BcThumbnailItem : public std::enable_shared_from_this<BcThumbnailItem>
{
public:
    // The managers hold the images of stars and labels. They live while the item is painted, or are null.
    BcThumbnailItem(const XpChosenFile& path, xpint32 folderIndex, const BcPixmapButtonManager* labelButtons,
                    const BcPixmapButtonManager* rateButtons);
    BcThumbnailItem(const BcThumbnailItem&) = delete;
    BcThumbnailItem& operator=(const BcThumbnailItem&) = delete;

    const XpString& GetPath() const { return m_path; }
    // For jobs that use the file later: by then, another memory card may be at its path.
    const XpChosenFile& GetFile() const { return m_path; }
    const XpString& GetFileName() const { return m_fileName; }
    // Its place among the files of the folder. A file that came later has that of the one before it, or -1.
    xpint32 GetFolderIndex() const { return m_folderIndex; }

    // Never null; empty while they aren't read. The texts and their names are those of BcProperties.
    XpSharedPtr<const BcProperties> GetProperties() const;
    // Returns the property with one of BcProperties::names; empty when it is missing.
    XpString GetProperty(const char* name) const;
    void SetProperties(XpSharedPtr<const BcProperties> properties);
    // The property "Date taken"; invalid when it is no date.
    XpDateTime GetDateTaken() const;
    // Notes which file the item shows. Stars and labels that the user gives are meant for this file, even if
    // another program has renamed it since.
    void SetShownFile(const XpFileFacts& file);

    // Returns the present stars and labels, which BcLabelInfo keeps. Stars in the picture's own file count
    // more than those in the folder's label file, unless newer ones are still to be written into it.
    BcMarks GetMarks() const;
    xpint32 GetRating() const { return GetMarks().rating; }
    xpint32 GetLabels() const { return GetMarks().labels; }
    // Store what the user has chosen. BF_NOTIFY_BROWSER_RATING_CHANGED tells of it.
    void SetRating(xpint32 rating);
    void SetLabels(xpint32 labels); // bits
    // The marks by which the picture is filtered and sorted: those that it had when the user last chose a
    // filter or an order. What the user clicks later doesn't count, so that no picture moves away under the
    // pointer. What other programs change does.
    BcMarks GetFilteredMarks() const;
    BcMarks GetSortedMarks() const;
    // Updates the filtered and the sorted marks, if the filter or the order is new, or if other programs have
    // changed the picture's marks.
    void ArrangeMarks(bool isFilterNew, bool isOrderNew);
    bool AreMarksArranged() const; // false once the marks have changed, other than by the user's clicks

    // Turns the picture in its file by a quarter. False when that isn't possible.
    bool RotateLeft() { return Rotate(1); }
    bool RotateRight() { return Rotate(3); }
    // Whether the file says which side is up, and this may be changed.
    bool CanRotate() const;
    // Whether the file is open in the edit layout.
    bool IsOpenInDocument() const;

    // Returns at first a thumbnail that is quickly there, and a sharp one when called again. This may read
    // the file, so it isn't for the main thread. BF_NOTIFY_BROWSER_THUMBNAIL_LOADED tells of a new thumbnail,
    // and of a file that can't be read.
    XpSharedPtr<const BcPreview> LoadThumbnail(const std::stop_token& stop = {});
    // Whether LoadThumbnail may bring a thumbnail, or with `isSharp` a sharp one, that isn't there yet.
    bool LacksThumbnail(bool isSharp) const;
    // Has the thumbnail loaded again, because the file has changed. The old one is shown until then.
    void DropThumbnail();
    // Called when the file name belongs to another picture now: nothing of the former one is shown any more.
    void Forget();
    // Returns the thumbnail; empty when there is none, or when the cache has dropped it to save memory.
    // Whoever paints it keeps the pointer meanwhile.
    XpSharedPtr<const BcPreview> GetPreview() const;

    // The upper left corner of the picture's place, in whose middle the thumbnail lies. For the main thread.
    void SetCellOrigin(const XpPoint& origin) { m_cellOrigin = origin; }
    XpRect GetImageRect() const;
    bool HitTest(const XpPoint& point) const; // whether the thumbnail is there, edges included
    // Changes the star or label at a point of the grid. False when there is none.
    bool ClickButtonAt(const XpPoint& point);
    // The same for a star or label by its number, from 0. A click on the last lit star takes it away.
    void ClickStar(xpint32 index);
    void ClickLabel(xpint32 label);

    // The buttons have places and images, but GetMarks tells whether they are lit. For the main thread.
    std::array<CBcPixmapButton, BC_LABEL_COUNT> m_labelButtons;
    std::array<CBcPixmapButton, 5> m_rateButtons;

    // The browser and its loaders set these, anybody reads them.
    std::atomic<int64_t> m_fileSize = -1;     // in bytes; -1 when the file can't be examined
    std::atomic<uint64_t> m_fileNumber = 0;   // the disk's number for the file; 0 when there is none
    std::atomic<xpint32> m_displayIndex = -1; // its place in the displayed list
    std::atomic<bool> m_bSelected = false;
    std::atomic<bool> m_bCurrent = false;
    std::atomic<bool> m_bBroken = false; // the file can't be read, or isn't a picture
    std::atomic<bool> m_bPassing = true; // whether it passed the filter last time

    // False once its file is gone, another folder is shown, or this one is read again: that makes new items.
    std::atomic<bool> m_bListed = true;

private:
    bool Rotate(int quarterTurns);
    XpFileFacts GetShownFile() const;

    const XpChosenFile m_path;
    const XpString m_fileName;
    const xpint32 m_folderIndex;

    // The stars in the file, or soon there; -1 when it can't hold any, or hasn't been read.
    mutable std::atomic<int> m_starsInFile = -1;

    // Held while a click of the user is stored and noted in m_knownMarks: in between, it would look like a
    // change by another program.
    mutable std::mutex m_arrangementMutex;
    BcMarks m_filteredMarks;
    BcMarks m_sortedMarks;
    BcMarks m_knownMarks; // from the last ArrangeMarks, with the user's clicks since then

    mutable std::mutex m_mutex; // guards what follows
    XpSharedPtr<const BcProperties> m_properties;
    XpDateTime m_dateTaken;
    XpFileFacts m_shownFile;
    XpWeakPtr<const BcPreview> m_preview;
    bool m_isPreviewOutdated = false;
    bool m_isDamaged = false; // m_bBroken is the file's own fault, so that reading it again is useless

    XpPoint m_cellOrigin; // only used by the main thread
};

using BcThumbnailItems = std::vector<XpSharedPtr<BcThumbnailItem>>;
