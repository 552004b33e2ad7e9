#include "BcThumbnailFilter.h"

#include "BfStringsManager.h"
#include "XpFileType.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace {

// Takes each key only once, because other threads may change the items meanwhile.
template <class GetKey, class Less>
void SortBy(BcThumbnailItems& items, bool isAscending, const GetKey& getKey, const Less& less)
{
    using Key = std::decay_t<std::invoke_result_t<GetKey, const BcThumbnailItem&>>;
    std::vector<std::pair<Key, XpSharedPtr<BcThumbnailItem>>> keyed;
    keyed.reserve(items.size());
    for (XpSharedPtr<BcThumbnailItem>& item : items) {
        Key key = getKey(*item);
        keyed.emplace_back(std::move(key), std::move(item));
    }
    std::ranges::stable_sort(keyed, [&](const auto& a, const auto& b) {
        return isAscending ? less(a.first, b.first) : less(b.first, a.first);
    });
    for (size_t i = 0; i < items.size(); ++i)
        items[i] = std::move(keyed[i].second);
}

bool ComesFirst(const XpString& a, const XpString& b)
{
    return a.CompareNoCase(b) < 0;
}

} // namespace

void BcThumbnailFilter::Apply(xpint32 code, const XpString& name)
{
    if (code == FILTER_NONE) {
        m_rating = FILTER_RATING_ANY;
        m_labels = 0;
    } else if (code >= FILTER_LABEL_RED && code <= FILTER_LABEL_BLUE) {
        m_labels |= BcGetLabelBit(code);
    } else if (code <= FILTER_LABEL_RED_OFF && code >= FILTER_LABEL_BLUE_OFF) {
        m_labels &= ~BcGetLabelBit(FILTER_LABEL_RED_OFF - code);
    } else if (code >= FILTER_RATING_ANY && code <= FILTER_LENS_NAME) {
        m_rating = code;
        m_name = name;
    } else if (code == FILTER_RAW_ONLY || code == FILTER_RAW_OFF) {
        m_isRawOnly = code == FILTER_RAW_ONLY;
    }
}

bool BcThumbnailFilter::Passes(const BcThumbnailItem& item) const
{
    return PassesRating(item) && (m_labels == 0 || (item.GetFilteredMarks().labels & m_labels)) &&
           (!m_isRawOnly || XpGetPictureKind(item.GetPath()) == XpPictureKind::Raw);
}

bool BcThumbnailFilter::PassesRating(const BcThumbnailItem& item) const
{
    if (m_rating == FILTER_RATING_ANY)
        return true;
    if (m_rating >= FILTER_UNRATED && m_rating <= FILTER_RATING_EXACT_5)
        return item.GetFilteredMarks().rating == m_rating - FILTER_UNRATED;
    if (m_rating >= FILTER_RATING_AT_LEAST_1 && m_rating <= FILTER_RATING_AT_LEAST_4)
        return item.GetFilteredMarks().rating > m_rating - FILTER_RATING_AT_LEAST_1;
    if (m_rating != FILTER_MODEL_NAME && m_rating != FILTER_LENS_NAME)
        return false;
    const bool isModel = m_rating == FILTER_MODEL_NAME;
    const XpString name = item.GetProperty(isModel ? "Model Name" : "Lens Name");
    const char* noName = isModel ? "MenuThumbnail/Tool/FindNoModelName" : "MenuThumbnail/Tool/FindNoLensName";
    return name == m_name || (name.IsEmpty() && m_name.CompareNoCase(BfGetString(noName)) == 0);
}

void SortThumbnailItems(BcThumbnailItems& items, xpint32 sortKey, bool isAscending)
{
    const auto sortByText = [&](const char* property) {
        SortBy(
            items, isAscending, [=](const BcThumbnailItem& item) { return item.GetProperty(property); },
            ComesFirst);
    };
    switch (sortKey) {
    case SORT_BY_FOLDER:
        return SortBy(
            items, true, [](const BcThumbnailItem& item) { return &item; },
            [](const BcThumbnailItem* a, const BcThumbnailItem* b) {
                // Files that were added later share the number of the one before them.
                return a->GetFolderIndex() != b->GetFolderIndex()
                           ? a->GetFolderIndex() < b->GetFolderIndex()
                           : ComesFirst(a->GetFileName(), b->GetFileName());
            });
    case SORT_BY_NAME:
        return SortBy(items, isAscending, std::mem_fn(&BcThumbnailItem::GetFileName), ComesFirst);
    case SORT_BY_SIZE:
        return SortBy(
            items, isAscending, [](const BcThumbnailItem& item) { return item.m_fileSize.load(); },
            std::less());
    case SORT_BY_DATE_TAKEN:
        return SortBy(items, isAscending, std::mem_fn(&BcThumbnailItem::GetDateTaken), std::less());
    case SORT_BY_DATE_MODIFIED:
        return sortByText("Date modified");
    case SORT_BY_LENS:
        return sortByText("Lens Name");
    case SORT_BY_MODEL:
        return sortByText("Model Name");
    case SORT_BY_RATING:
        return SortBy(
            items, isAscending, [](const BcThumbnailItem& item) { return item.GetSortedMarks().rating; },
            std::less());
    }
}
