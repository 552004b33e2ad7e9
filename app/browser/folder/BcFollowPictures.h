#pragma once

#include "BcPictureContent.h"
#include "XpFileQueries.h"

#include <functional>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

// How a picture was when its marks were last seen to be in place. What isn't known is empty.
struct BcKnownPicture
{
    XpString name;
    XpFileFacts file{};
    BcPictureContent content{};
    int64_t seen = 0;    // the arrival of the last picture that lay beside it then, or was compared with it
    int64_t missing = 0; // the second in which it was found missing, until it is there again
    bool isRateDue = false; // its file may have a place for its stars, and not hold them yet

    bool operator==(const BcKnownPicture&) const = default;
};

// The files of a folder that are pictures.
struct BcFolderFiles
{
    std::map<XpString, XpFileFacts> files; // by name
    bool ignoresCase = false;              // IMG_1.JPG and img_1.jpg are one name
    bool isComplete = true;                // otherwise only what lies untouched under its name is found
    int64_t lastArrival = 0;

    // What wasn't there in the look before has come since, whatever the volume tells.
    void Add(const XpString& name, XpFileFacts file, const BcFolderFiles* before);

private:
    // Under whatever name: number and birth, or number, date and size. The numbers of deleted files are given
    // to new ones.
    using Identity = std::tuple<uint64_t, int64_t, int64_t>;

    static Identity GetIdentity(const XpFileFacts& file);
    // Nothing for a file that wasn't there.
    std::optional<int64_t> FindArrival(const XpString& name, const XpFileFacts& file) const;

    std::map<Identity, int64_t> m_arrivals;
};

struct BcWhereabouts
{
    enum State
    {
        Found,
        Gone,
        Open, // until more is known of some files
    };
    State state = Gone;
    XpString name;    // of the file
    int64_t seen = 0; // as above, from now on
};

// Null while it isn't known.
using BcAskForContent = std::function<const BcPictureContent*(const XpString& name)>;

// Finds out which file of a folder holds each of the known pictures. Works without a disk, and asks for the
// content of files only where their names, numbers, sizes and dates leave a question. No file gets two
// pictures.
//
// Nothing is ever handed to a picture that was there all along: the copy beside a picture that is deleted
// isn't that picture.
std::vector<BcWhereabouts> BcFollowPictures(const std::vector<BcKnownPicture>& pictures,
                                            const BcFolderFiles& folder, const BcAskForContent& ask);
