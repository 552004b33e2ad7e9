#pragma once

#include "BcFolderFiles.h"
#include "BcPictureContent.h"

#include <functional>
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
    bool isRateDue = false;  // its file may have a place for its stars, and not hold them yet
    bool isNameFree = false; // while it is missing: no other file has had its name since

    bool operator==(const BcKnownPicture&) const = default;
    // On other computers, files have other numbers and times.
    BcKnownPicture ForOthers() const
    {
        return {name, {.size = file.size, .written = file.written}, content, 0, missing, isRateDue};
    }
    // Takes what only this computer knows of the same picture. Another program may have written since that it
    // has gone or come back.
    void KnowFileFrom(const BcKnownPicture& here)
    {
        const bool hasOnlyName = file == XpFileFacts(); // which may be that of another one by now
        if (hasOnlyName || !(std::tie(name, content) == std::tie(here.name, here.content)))
            return;
        file = here.file;
        seen = here.seen;
    }
    bool SaysTheSameAs(const BcKnownPicture& other) const
    {
        return std::tie(name, content, missing, isRateDue) ==
               std::tie(other.name, other.content, other.missing, other.isRateDue);
    }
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
    XpString name;    // of the file; while Open, of the one that has its name, and may still be it
    int64_t seen = 0; // as above, from now on
};

// Whether both are one file, whatever its name was and is.
bool BcIsSameFile(const XpFileFacts& then, const XpFileFacts& now);

// Null while it isn't known.
using BcAskForContent = std::function<const BcPictureContent*(const XpString& name)>;

// Finds out which file of a folder holds each of the known pictures. Works without a disk, and asks for the
// content of files only where their names, numbers, sizes and dates leave a question. No file gets two
// pictures.
//
// In doubt, a picture stays with its name: it leaves that only when it is proven that another one has it now.
//
// Nothing is ever handed to a picture that was there all along under another name: the copy beside a picture
// that is deleted isn't that picture. But scripts write the edited picture there, and then give it the name.
std::vector<BcWhereabouts> BcFollowPictures(const std::vector<BcKnownPicture>& pictures,
                                            const BcFolderFiles& folder, const BcAskForContent& ask);
