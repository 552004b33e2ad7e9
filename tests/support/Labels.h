#pragma once

#include "BcLabelInfo.h"
#include "ListFolderFiles.h"
#include "XpPathText.h"

// The stars and colour labels of pictures, as the user gives and sees them.

inline void GiveLabel(const XpString& path, int rate, int color)
{
    BcLabelInfo::GetInstance().SetRate(path, xpint8u(rate));
    BcLabelInfo::GetInstance().SetColors(path, xpint8u(color), 7);
}

// Returns 10 * stars + colours, or -1 for a picture without an entry.
inline int GetLabel(const XpString& path)
{
    xpint8u rate = 0;
    xpint8u color = 0;
    const XpResult result = BcLabelInfo::GetInstance().GetRateAndColor(path, &rate, &color);
    return result == XpOK ? rate * 10 + color : -1;
}

// The same number as the next run of the program reads it from the disk.
inline int ReadLabel(const XpString& path)
{
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    labels.Close();
    std::set<XpString> names;
    for (const XpString& picture : ListFolderFiles(XpGetDirectory(path)).value_or(std::vector<XpString>()))
        names.insert(XpGetFileName(picture));
    labels.Follow(XpGetDirectory(path), names);
    return GetLabel(path);
}
