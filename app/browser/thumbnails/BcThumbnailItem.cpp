#include "BcThumbnailItem.h"

#include "BcLabelInfo.h"
#include "BcLbViewController.h"
#include "BcPixmapButtonManager.h"
#include "BcPreviewCache.h"
#include "BfDocumentManager.h"
#include "BfOperationSettings.h"
#include "BfThumbnailLayout.h"
#include "CBcThumbnailImageLoader.h"
#include "XpFileQueries.h"
#include "XpImageIo.h"
#include "XpImageProperty.h"
#include "XpPathText.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr xpint32 maxRating = 5;

} // namespace

BcThumbnailItem::BcThumbnailItem(const XpChosenFile& path, xpint32 folderIndex,
                                 const BcPixmapButtonManager* labelButtons,
                                 const BcPixmapButtonManager* rateButtons)
    : m_labelButtons{{{1, 1}, {1, 2}, {1, 3}}}, m_rateButtons{{{0, 0}, {0, 0}, {0, 0}, {0, 0}, {0, 0}}},
      m_path(path), m_fileName(XpGetFileName(path)), m_folderIndex(folderIndex),
      m_properties(std::make_shared<BcProperties>())
{
    for (CBcPixmapButton& button : m_labelButtons)
        button.SetManager(labelButtons);
    for (CBcPixmapButton& button : m_rateButtons)
        button.SetManager(rateButtons);
}

XpSharedPtr<const BcProperties> BcThumbnailItem::GetProperties() const
{
    const std::lock_guard lock(m_mutex);
    return m_properties;
}

XpString BcThumbnailItem::GetProperty(const char* name) const
{
    const XpSharedPtr<const BcProperties> properties = GetProperties();
    const auto found = properties->find(name);
    return found != properties->end() ? found->second : XpString();
}

void BcThumbnailItem::SetProperties(XpSharedPtr<const BcProperties> properties)
{
    XpDateTime dateTaken;
    if (const auto found = properties->find("Date taken"); found != properties->end())
        (void)dateTaken.Parse(found->second, "%d:%d:%d %d:%d:%d");
    const auto stars = properties->find("Rating");
    const bool isRated = stars != properties->end() && !stars->second.IsEmpty();
    m_starsInFile = isRated ? std::clamp(std::atoi(stars->second), 0, maxRating) : -1;
    const std::lock_guard lock(m_mutex);
    m_properties = std::move(properties);
    m_dateTaken = dateTaken;
}

XpDateTime BcThumbnailItem::GetDateTaken() const
{
    const std::lock_guard lock(m_mutex);
    return m_dateTaken;
}

void BcThumbnailItem::SetShownFile(const XpFileFacts& file)
{
    const std::lock_guard lock(m_mutex);
    m_shownFile = file;
}

XpFileFacts BcThumbnailItem::GetShownFile() const
{
    const std::lock_guard lock(m_mutex);
    return m_shownFile;
}

BcMarks BcThumbnailItem::GetMarks() const
{
    int stars = m_starsInFile; // read first, so that a click made meanwhile isn't undone below
    BcMarks marks;
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    (void)labels.GetRateAndColor(m_path, &marks.rating, &marks.labels);
    if (stars < 0 || stars == marks.rating)
        return marks;
    // Stars that still have to go into the file are newer than those that were read from it.
    if (labels.AreStarsDue(m_path))
        (void)m_starsInFile.compare_exchange_strong(stars, marks.rating);
    else
        marks.rating = xpint8u(stars);
    return marks;
}

void BcThumbnailItem::SetRating(xpint32 rating)
{
    const auto stars = xpint8u(std::clamp(rating, 0, maxRating));
    const std::lock_guard lock(m_arrangementMutex);
    if (const int stored = m_starsInFile; stored >= 0 && stored != stars) {
        m_starsInFile = stars;
        if (BcLbViewController* lightbox = BfGetLightboxViewController(); lightbox && m_bCurrent)
            lightbox->ExpectOwnWrite();
    }
    BcLabelInfo::GetInstance().SetRate(m_path, stars, GetShownFile());
    m_knownMarks = GetMarks();
    BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

void BcThumbnailItem::SetLabels(xpint32 labels)
{
    const std::lock_guard lock(m_arrangementMutex);
    const auto changed = xpint8u((labels ^ GetLabels()) & BcAllLabelBits);
    BcLabelInfo::GetInstance().SetColors(m_path, xpint8u(labels & BcAllLabelBits), changed, GetShownFile());
    m_knownMarks = GetMarks();
    BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

BcMarks BcThumbnailItem::GetFilteredMarks() const
{
    const std::lock_guard lock(m_arrangementMutex);
    return m_filteredMarks;
}

BcMarks BcThumbnailItem::GetSortedMarks() const
{
    const std::lock_guard lock(m_arrangementMutex);
    return m_sortedMarks;
}

void BcThumbnailItem::ArrangeMarks(bool isFilterNew, bool isOrderNew)
{
    const std::lock_guard lock(m_arrangementMutex);
    const BcMarks former = std::exchange(m_knownMarks, GetMarks());
    const bool isChanged = !(m_knownMarks == former);
    if (isFilterNew || isChanged)
        m_filteredMarks = m_knownMarks;
    if (isFilterNew || isOrderNew || isChanged)
        m_sortedMarks = m_knownMarks;
}

bool BcThumbnailItem::AreMarksArranged() const
{
    const std::lock_guard lock(m_arrangementMutex);
    return m_knownMarks == GetMarks();
}

bool BcThumbnailItem::CanRotate() const
{
    XpImageProperty file;
    if (m_bBroken || !file.Open(m_path))
        return false;
    // Raw files of the first generation are never changed.
    const bool isChangeable = file.GetFileType() != XpFileTypePNX && file.GetFileType() != XpFileTypeKTF;
    const xpint32 orientation = file.GetOrientation();
    return isChangeable && orientation >= 1 && orientation <= 8;
}

bool BcThumbnailItem::Rotate(int quarterTurns)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(m_path);
    if (!codec || !CanRotate())
        return false;
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    labels.Recognize(m_path);
    if (codec->SetOrientation(m_path, quarterTurns) != XpOK)
        return false;
    labels.Confirm(m_path);
    DropThumbnail();
    BcLbViewController* lightbox = BfGetLightboxViewController();
    if (!lightbox || !m_bCurrent || BfGetViewMode() != BF_VIEW_MODE_LIGHTBOX)
        return true;
    if (quarterTurns == 1)
        lightbox->RotateLeft();
    else
        lightbox->RotateRight();
    return true;
}

bool BcThumbnailItem::IsOpenInDocument() const
{
    const BfDocumentManager* manager = BfGetDocumentManager();
    return manager && manager->FindSummary(m_path);
}

XpSharedPtr<const BcPreview> BcThumbnailItem::LoadThumbnail(const std::stop_token& stop)
{
    BcPreviewCache* cache = BfGetPreviewCache();
    XpSharedPtr<const BcPreview> shown = GetPreview(); // held, to be shown until the new one is there
    if (!cache || !LacksThumbnail(true))
        return shown;
    {
        const std::lock_guard lock(m_mutex);
        m_isPreviewOutdated = false;
    }
    bool isDamaged = false;
    XpSharedPtr<const BcPreview> preview = cache->GetPreview(m_path, stop, &isDamaged);
    const bool isThere = XpIsFile(m_path) || XpIsLink(m_path); // false when its memory card was pulled out
    const bool isBroken = !preview && !stop.stop_requested() && isThere;
    {
        const std::lock_guard lock(m_mutex);
        m_preview = preview;
        if (!m_isPreviewOutdated && !stop.stop_requested()) {
            m_bBroken = isBroken;
            m_isDamaged = isDamaged;
        }
    }
    if (isBroken || preview != shown)
        BfPostNotification(std::make_shared<BfThumbnailNotification>(
            nullptr, BF_NOTIFY_BROWSER_THUMBNAIL_LOADED, BfMakeData(shared_from_this()), false, true));
    return preview;
}

bool BcThumbnailItem::LacksThumbnail(bool isSharp) const
{
    if (!m_bListed)
        return false;
    const std::lock_guard lock(m_mutex);
    if (m_bBroken && m_isDamaged)
        return false;
    const XpSharedPtr<const BcPreview> preview = m_preview.lock();
    return !preview || m_isPreviewOutdated || (isSharp && !preview->isSharp);
}

void BcThumbnailItem::DropThumbnail()
{
    if (BcPreviewCache* cache = BfGetPreviewCache())
        cache->Outdate(m_path);
    {
        const std::lock_guard lock(m_mutex);
        m_isPreviewOutdated = true;
        m_bBroken = false;
    }
    if (CBcThumbnailImageLoader* loader = CBcThumbnailImageLoader::GetInstance())
        loader->Restart();
}

void BcThumbnailItem::Forget()
{
    SetProperties(std::make_shared<BcProperties>());
    const std::lock_guard lock(m_mutex);
    m_preview.reset();
}

XpSharedPtr<const BcPreview> BcThumbnailItem::GetPreview() const
{
    const std::lock_guard lock(m_mutex);
    return m_preview.lock();
}

XpRect BcThumbnailItem::GetImageRect() const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const XpRect place(m_cellOrigin, {layout.imageWidth, layout.imageHeight});
    const XpSharedPtr<const BcPreview> preview = GetPreview();
    if (!preview)
        return place;
    XpRect image(0, 0, preview->pixmap->width, preview->pixmap->height);
    image.FitInto(place);
    return image;
}

bool BcThumbnailItem::HitTest(const XpPoint& point) const
{
    const XpRect image = GetImageRect();
    return point.x >= image.left && point.x <= image.right && point.y >= image.top && point.y <= image.bottom;
}

bool BcThumbnailItem::ClickButtonAt(const XpPoint& point)
{
    const auto isHit = [&](const CBcPixmapButton& button) { return button.HitTest(point); };
    const auto label = std::ranges::find_if(m_labelButtons, isHit);
    const auto star = std::ranges::find_if(m_rateButtons, isHit);
    if (label != m_labelButtons.end())
        ClickLabel(xpint32(label - m_labelButtons.begin()));
    else if (star != m_rateButtons.end())
        ClickStar(xpint32(star - m_rateButtons.begin()));
    else
        return false;
    return true;
}

void BcThumbnailItem::ClickStar(xpint32 index)
{
    SetRating(index + 1 == GetRating() ? index : index + 1);
}

void BcThumbnailItem::ClickLabel(xpint32 label)
{
    SetLabels(GetLabels() ^ BcGetLabelBit(label));
}
