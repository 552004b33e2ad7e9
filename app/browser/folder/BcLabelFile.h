#pragma once

#include "BcColorLabels.h"
#include "BcFollowPictures.h"
#include "XpIniDict.h"

#include <optional>

class XpFile;

// Stars and colour labels that were given: all others stay.
struct BcClicks
{
    std::optional<xpint32> rate{};
    xpint32 color = 0;
    xpint32 changedColors = 0; // only these bits
    bool isSaved = false;      // in the label file, as doubtful ones; or nobody would miss them

    bool operator==(const BcClicks&) const = default;
    bool IsEmpty() const { return !rate && !changedColors; }
    void Add(const BcClicks& later);
    void PutInto(xpint32* oldRate, xpint32* oldColor) const;
};

// The stars and the colour labels of a picture.
struct BcLabel
{
    BcKnownPicture picture;
    xpint32 rate = 0;
    xpint32 color = 0; // label bits
    // Given to the file with its name, while it isn't known whether that still holds the picture.
    BcClicks doubtful{};
    bool isAside = false; // something else has its name now

    XpString key{};          // of its entry in the label file; empty for a new one
    BcKnownPicture stored{}; // as it was when that was read or written
    int64_t saving = 0;      // tells it from all others that were ever given out for writing
};

// "QMXLabelInfo.xml" in a folder of pictures. Each has an entry with its stars ("Rate") and colours ("Color")
// under its file name, which is all that some programs read and write. The rest of the entry tells this
// program which picture it belongs to. That of a missing picture, or of one that has lost its name, waits
// under a name that no file can have, with a "/".
//
// Others may have the folder, too, on a server, through a cloud, or as a copy. So the numbers and times of
// files, which are only true here, aren't in it: this computer remembers them in its settings, for the folder
// at this place, and for each picture of which the label file says the same.
class BcLabelFile
{
public:
    // Above the comfortable size, those that are missing make room. Without a place, nothing is remembered.
    explicit BcLabelFile(const XpString& folder, const XpString& place = "",
                         size_t comfortableSize = 32 << 20);

    const XpString& GetPath() const { return m_path; }
    // Another text when anybody has written the labels.
    XpString GetState() const;
    // XpErrFileNotFound without a file; XpErrIniLoad when it is damaged, and the next Write keeps it beside
    // the new one. After other errors there may be labels that can't be read now: nothing must be written.
    // One that was there before is given three seconds to come back while somebody replaces it.
    XpResult Read(bool wasThere = false);
    std::vector<BcLabel> GetLabels() const;
    // Whether nobody has changed the file since.
    bool IsAsRemembered() const;
    // What a look at the folder needs to know of the last one.
    XpString GetLastLook() const;
    // Whether this computer has written what the file says.
    bool IsFromHere() const;
    // Remembers what is only true here.
    void Remember(const std::vector<BcLabel>& labels, const XpString& look, bool isFromHere = false) const;
    // So does this, and puts these labels in place of those that were read. What other programs keep in the
    // file stays. When it gets too large, the entries that have waited longest go into a file beside it, and
    // lose their keys; the user is told.
    XpResult Write(std::vector<BcLabel>* labels, const XpString& look = "");

private:
    // Where the labels are now. On phones and some servers, a file gets another name before the new one takes
    // its place, and keeps that name when the cable comes out in between.
    XpString Find() const;
    static XpResult Open(const XpString& path, XpFile& file);
    void PutInPlace(BcLabel* label);
    XpResult MakeRoom(std::vector<BcLabel>* labels);
    XpString GetMemoryPath() const;

    const XpString m_path;
    const XpString m_place;
    const size_t m_comfortableSize;
    XpIniDict m_entries;
    XpString m_hash;    // of their text in the file
    XpIniDict m_memory; // by the keys of the entries
    bool m_isDamaged = false;
};
