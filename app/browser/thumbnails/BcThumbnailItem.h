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

struct alignas(2) BcMarks // so that every compiler reads and writes both at once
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
    // The managers hold the pictures of the marks, and live longer; they may be null.
    BcThumbnailItem(const XpChosenFile& path, xpint32 folderIndex, const BcPixmapButtonManager* labelButtons,
                    const BcPixmapButtonManager* rateButtons);
    BcThumbnailItem(const BcThumbnailItem&) = delete;
    BcThumbnailItem& operator=(const BcThumbnailItem&) = delete;

    const XpString& GetPath() const { return m_path; }
    const XpChosenFile& GetFile() const { return m_path; } // for jobs, which come to it later
    const XpString& GetFileName() const { return m_fileName; }
    // Its place among the files of the folder.
    xpint32 GetFolderIndex() const { return m_folderIndex; }

    // Never null; empty until they are read. The texts and their names are those of BcProperties.
    XpSharedPtr<const BcProperties> GetProperties() const;
    // The text of one, empty when it is missing.
    XpString GetProperty(const char* name) const;
    void SetProperties(XpSharedPtr<const BcProperties> properties);
    // The property "Date taken"; invalid when it is no date.
    XpDateTime GetDateTaken() const;
    // As it was when it was read. What the user does is for this file, also when another program has renamed
    // it.
    void SetShownFile(const XpFileFacts& file);

    // As they are now: BcLabelInfo keeps them, and the item doesn't. Stars that the picture's file holds come
    // before those of the folder's label file.
    BcMarks GetMarks() const;
    xpint32 GetRating() const { return GetMarks().rating; }
    xpint32 GetLabels() const { return GetMarks().labels; }
    // For what the user does. BF_NOTIFY_BROWSER_RATING_CHANGED tells of it.
    void SetRating(xpint32 rating);
    void SetLabels(xpint32 labels); // bits
    // By which it is filtered and sorted: the marks that it had when the user chose that. What he clicks
    // since then doesn't count, so that no picture moves away under the pointer. What others change does.
    BcMarks GetFilteredMarks() const;
    BcMarks GetSortedMarks() const;
    void ArrangeMarks(bool isFilterNew, bool isOrderNew);
    bool AreMarksArranged() const; // and others have changed none since

    // Turns the picture in its file by a quarter. False when that isn't possible.
    bool RotateLeft() { return Rotate(1); }
    bool RotateRight() { return Rotate(3); }
    // Whether the file says which side is up, so that this can be changed.
    bool CanRotate() const;
    // Whether the file is open in the edit layout.
    bool IsOpenInDocument() const;

    // For the image loader. Gets a thumbnail from the preview cache, or a sharper one than before, which may
    // read the file, and returns it. BF_NOTIFY_BROWSER_THUMBNAIL_LOADED tells of it, and of a file that can't
    // be read.
    XpSharedPtr<const BcPreview> LoadThumbnail(const std::stop_token& stop = {});
    // Whether that could bring one, or a sharp one.
    bool LacksThumbnail(bool isSharp) const;
    // Has the loader fetch it again, because the file has changed. The old one is shown until then.
    void DropThumbnail();
    // When the file belongs to another picture now. Nothing of this one is shown any more.
    void Forget();
    // Empty when there is none, or the cache needed its place. Whoever paints it keeps the pointer meanwhile.
    XpSharedPtr<const BcPreview> GetPreview() const;

    // Where the grid draws it: the thumbnail lies in the middle of its place. For the main thread.
    void SetCellOrigin(const XpPoint& origin) { m_cellOrigin = origin; }
    XpRect GetImageRect() const;
    bool HitTest(const XpPoint& point) const; // the edges too
    // Changes the star or label at a point of the grid. False when there is none.
    bool ClickButtonAt(const XpPoint& point);
    // The same by their number. The last star that is lit goes out.
    void ClickStar(xpint32 index);
    void ClickLabel(xpint32 label);

    // They only know their places. For the main thread.
    std::array<CBcPixmapButton, BC_LABEL_COUNT> m_labelButtons;
    std::array<CBcPixmapButton, 5> m_rateButtons;

    // The browser and its loaders set these, anybody reads them.
    std::atomic<int64_t> m_fileSize = -1;     // in bytes; -1 when the file can't be examined
    std::atomic<uint64_t> m_fileNumber = 0;   // by which its disk knows the file; 0 when it has gone
    std::atomic<xpint32> m_displayIndex = -1; // its place in the displayed list
    std::atomic<bool> m_bSelected = false;
    std::atomic<bool> m_bCurrent = false;
    std::atomic<bool> m_bBroken = false; // the file can't be read, or isn't a picture
    std::atomic<bool> m_bPassing = true; // the filter, when it was asked last

    std::atomic<bool> m_bListed = true; // false once its file is gone, or another folder is shown

private:
    bool Rotate(int quarterTurns);
    XpFileFacts GetShownFile() const;

    const XpChosenFile m_path;
    const XpString m_fileName;
    const xpint32 m_folderIndex;

    mutable std::atomic<int> m_starsInFile = -1; // or soon; -1 when it has no place for them

    // Held while the user's click changes the marks: nobody may compare them before it is noted.
    mutable std::mutex m_arrangementMutex;
    BcMarks m_filteredMarks;
    BcMarks m_sortedMarks;
    BcMarks m_knownMarks; // when they were arranged, with the user's clicks since then

    mutable std::mutex m_mutex; // guards what follows
    XpSharedPtr<const BcProperties> m_properties;
    XpDateTime m_dateTaken;
    XpFileFacts m_shownFile;
    XpWeakPtr<const BcPreview> m_preview;
    bool m_isPreviewOutdated = false;
    bool m_isDamaged = false; // the broken file: looking again is in vain

    XpPoint m_cellOrigin; // the main thread's
};

using BcThumbnailItems = std::vector<XpSharedPtr<BcThumbnailItem>>;
