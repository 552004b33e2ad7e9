#pragma once

#include "BcThumbnailItem.h"

// What the menus and the filter bar ask for.
enum bcFilterCode : xpint32
{
    FILTER_NONE = -16, // ends all filters but FILTER_RAW_ONLY

    // Pictures with any of the chosen colours.
    FILTER_LABEL_RED = BC_LABEL_RED,
    FILTER_LABEL_GREEN = BC_LABEL_GREEN,
    FILTER_LABEL_BLUE = BC_LABEL_BLUE,
    FILTER_LABEL_RED_OFF = -1,
    FILTER_LABEL_GREEN_OFF = -2,
    FILTER_LABEL_BLUE_OFF = -3,

    // One of these at a time.
    FILTER_RATING_ANY = 3,
    FILTER_UNRATED = 4,
    FILTER_RATING_EXACT_1 = 5,
    FILTER_RATING_EXACT_5 = 9,
    FILTER_RATING_AT_LEAST_1 = 16,
    FILTER_RATING_AT_LEAST_4 = 19,
    FILTER_MODEL_NAME = 21,
    FILTER_LENS_NAME = 23,

    FILTER_RAW_ONLY = 24,
    FILTER_RAW_OFF = -25,
};

enum bcSortKey : xpint32
{
    SORT_BY_FOLDER = 0, // always ascending
    SORT_BY_NAME = 1,
    SORT_BY_SIZE = 2,
    SORT_BY_DATE_TAKEN = 3,
    SORT_BY_DATE_MODIFIED = 4,
    SORT_BY_LENS = 5,
    SORT_BY_MODEL = 6,
    SORT_BY_RATING = 7,
};

// Which pictures are shown. A value type.
class BcThumbnailFilter
{
public:
    // Applies one bcFilterCode, on top of those before. `name` is the camera for FILTER_MODEL_NAME and the
    // lens for FILTER_LENS_NAME. If it is empty, or the menu's text for "none", pictures without one pass.
    void Apply(xpint32 code, const XpString& name);
    bool Passes(const BcThumbnailItem& item) const;

private:
    bool PassesRating(const BcThumbnailItem& item) const;

    xpint32 m_rating = FILTER_RATING_ANY; // the one of FILTER_RATING_ANY to FILTER_LENS_NAME that is in force
    xpint32 m_labels = 0;
    bool m_isRawOnly = false;
    XpString m_name;
};

// Equal pictures keep their order.
void SortThumbnailItems(BcThumbnailItems& items, xpint32 sortKey, bool isAscending);
