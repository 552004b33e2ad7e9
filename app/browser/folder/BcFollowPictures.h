#pragma once

#include "BcFolderFiles.h"
#include "BcPictureContent.h"

#include <functional>
#include <tuple>
#include <vector>

// How a picture was when it was last found. What isn't known is empty.
struct BcKnownPicture
{
    XpString name;
    XpFileFacts file{};
    BcPictureContent content{};
    int64_t seen = 0;        // other files that came up to this arrival hold other pictures
    int64_t missing = 0;     // since when, in seconds; 0 while it is there
    bool isRateDue = false;  // its stars may still have to go into its file
    bool isNameFree = false; // it is missing, and no other file has had its name since

    bool operator==(const BcKnownPicture&) const = default;
    // For the label file: without what is only true on this computer, such as the number of the file.
    BcKnownPicture ForOthers() const
    {
        return {name, {.size = file.size, .written = file.written}, content, 0, missing, isRateDue};
    }
    // Takes over what only this computer knows of the file, if `here` has the same name and content. One of
    // the two may be missing: another program may have found out since that it has gone or come back.
    void KnowFileFrom(const BcKnownPicture& here)
    {
        const bool hasOnlyName = file == XpFileFacts(); // another picture may have the name by now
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

// Where a picture is now.
struct BcWhereabouts
{
    enum State
    {
        Found,
        Gone,
        Open, // not known until more files are looked at, or read
    };
    State state = Gone;
    XpString name;    // of its file; while Open, of the one that may still hold it, if any
    int64_t seen = 0; // for BcKnownPicture, from now on
};

// Whether both are certainly facts of one file, which may have been renamed in between. False where the
// volume doesn't keep births.
bool BcIsSameFile(const XpFileFacts& then, const XpFileFacts& now);

// Returns what a file holds; null when it must be read first.
using BcAskForContent = std::function<const BcPictureContent*(const XpString& name)>;

// Finds out which file of a folder holds each of the known pictures. Works without a disk, and asks for the
// content of files only where their names, numbers, sizes and dates leave a question. No file gets two
// pictures. BcFolderLabels.h explains the words.
//
// In doubt, a picture mostly stays with its name.
//
// A file that was in the folder beside the picture, under another name, isn't taken for it: when a picture is
// deleted, its copy doesn't get the marks. The exception is an edited picture that a script has written
// beside the old one, and then given the old name.
std::vector<BcWhereabouts> BcFollowPictures(const std::vector<BcKnownPicture>& pictures,
                                            const BcFolderFiles& folder, const BcAskForContent& ask);
