#pragma once

#include "BcFingerprint.h"
#include "XpIniDict.h"

#include <map>
#include <optional>
#include <set>
#include <stop_token>
#include <vector>

// What a label file tells of a picture, under the picture's name.
struct BcLabelEntry
{
    std::optional<xpint32> rate;
    std::optional<xpint32> color;
    BcFingerprint picture; // empty when another program has made the entry

    static BcLabelEntry Read(const XpIniDict& labels, const XpString& name);
};

// A change to one entry: what the user does, or that it follows its picture to another name.
struct BcLabelEdit
{
    XpString name;
    std::optional<xpint8u> rate;
    xpint8u color = 0;
    xpint8u changedColors = 0;            // only these bits
    std::optional<BcFingerprint> picture; // that has the name; nothing while it isn't known
    XpString formerName;                  // of its entry

    bool IsOfUser() const { return rate || changedColors; }
    // Other programs may have changed the labels since the edit was made. Entries of other pictures, and what
    // else these programs keep there, stay.
    void Apply(XpIniDict* labels) const;
};

// The name of the entry that a picture has had before it got this name; empty when there is none.
XpString BcFindFormerName(const XpString& folder, const std::map<XpString, BcFingerprint>& entries,
                          const XpString& name, const BcFingerprint& picture);

// The edits that bring all entries back to their pictures, when some of these names may belong to others than
// before. Works on files, but compares them only where names, sizes and times don't agree.
std::vector<BcLabelEdit> BcFollowPictures(const XpString& folder,
                                          const std::map<XpString, BcFingerprint>& entries,
                                          const std::set<XpString>& names, const std::stop_token& stop);
