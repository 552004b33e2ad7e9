#pragma once

#include "BcColorLabels.h"
#include "BcFollowPictures.h"
#include "XpIniDict.h"

#include <optional>

class XpFile;

// Stars and colour labels that the user has given to a picture. What wasn't clicked stays as it is.
struct BcClicks
{
    std::optional<xpint32> rate{};
    xpint32 color = 0;         // label bits
    xpint32 changedColors = 0; // the bits of `color` that were clicked
    bool isSaved = false;      // the label file has them as doubtful ones, or their picture didn't come

    bool operator==(const BcClicks&) const = default;
    bool IsEmpty() const { return !rate && !changedColors; }
    void Add(const BcClicks& later);
    void PutInto(xpint32* oldRate, xpint32* oldColor) const;
};

// The marks of a picture, with all else that its entry in the label file says.
struct BcLabel
{
    BcKnownPicture picture;
    xpint32 rate = 0;
    xpint32 color = 0; // label bits
    // Clicks on the file with the picture's name, while it isn't known whether that still holds the picture.
    BcClicks doubtful{};
    bool isAside = false; // another picture has its name now

    XpString key{};          // of its entry in the label file; empty for a new one
    BcKnownPicture stored{}; // `picture`, as it was when the label file was last read or written
    int64_t saving = 0;      // another number each time that a label is given out for writing
};

// "QMXLabelInfo.xml" in a folder of pictures. Each picture with marks has an entry with its stars ("Rate")
// and colours ("Color") under its file name, which is all that some programs read and write. The rest of the
// entry tells this program which picture it belongs to. When a picture is missing, or another one has its
// name, its entry waits under a key with a "/", which no file can have in its name.
//
// Other people may have the folder, too, on a server, through a cloud, or as a copy. So what is only true on
// this computer, such as the numbers of files, isn't in the label file, but in the browser's cache. It is
// used for each picture of which the label file still says the same.
class BcLabelFile
{
public:
    // `place` tells the folder from all others in the browser's cache; without it, nothing is remembered
    // there. When the label file exceeds `comfortableSize` bytes, entries of missing pictures may make room.
    explicit BcLabelFile(const XpString& folder, const XpString& place = "",
                         size_t comfortableSize = 32 << 20);

    const XpString& GetPath() const { return m_path; }
    // Returns another text as soon as anybody has written the file.
    XpString GetState() const;
    // Returns XpErrFileNotFound without a file; XpErrIniLoad when it is damaged, and the next Write keeps it
    // beside the new one. After other errors there may be labels that can't be read now: nothing must be
    // written. A file that `wasThere` before gets three seconds to come back while somebody replaces it.
    XpResult Read(bool wasThere = false);
    std::vector<BcLabel> GetLabels() const;
    // Whether nobody has changed the file since this computer last remembered it.
    bool IsAsRemembered() const;
    // Returns the `look` that was remembered, for BcFolderFiles::Remember.
    XpString GetLastLook() const;
    // Whether this computer has written what the file says.
    bool IsFromHere() const;
    // Remembers what is only true on this computer, in the browser's cache, which forgets old folders when it
    // gets too large. `look` is from BcFolderFiles::Describe.
    void Remember(const std::vector<BcLabel>& labels, const XpString& look, bool isFromHere = false) const;
    // Writes these labels in the place of those that were read, and remembers them, too. What other programs
    // keep in the file stays. When it gets too large and half of the pictures are missing, the entries of
    // those missing longest go into a file beside it, and their labels lose their keys; the user is told.
    XpResult Write(std::vector<BcLabel>* labels, const XpString& look = "");

private:
    // Returns the path of the label file. On phones and some servers, the old one gets another name before
    // the new one takes its place, and keeps it if the connection breaks in between.
    XpString Find() const;
    static XpResult Open(const XpString& path, XpFile& file);
    void PutInPlace(BcLabel* label);
    XpResult MakeRoom(std::vector<BcLabel>* labels);
    XpString GetMemoryPath() const;

    const XpString m_path;
    const XpString m_place;
    const size_t m_comfortableSize;
    XpIniDict m_entries;
    XpString m_hash;    // of the text of m_entries
    XpIniDict m_memory; // what this computer remembers, by the keys of the entries
    bool m_isDamaged = false;
};
