#pragma once

#include "XpString.h"

#include <ctime>

// Tells changes that other programs make to a file from those that this one makes. Any thread may call all of
// this.

// A text that changes when anybody writes into the file or replaces it: on most volumes, even if size and
// date are kept. Empty for what is missing.
XpString XpGetFileRevision(const XpString& path);
// To be called for each file that this program has written. In Plasma's places (XpIsInPlasmasPlaces), the new
// date comes only later, and would be taken for a change by others.
void XpNoteWrittenFile(const XpString& path);
// Whether this program has written the file at this time or later. False for all files outside of Plasma's
// places, because their date tells it.
bool XpIsWrittenSince(const XpString& path, time_t time);

// Lives while this program changes something in a file, such as its stars. If the file is also open in a tab,
// XpIsOwnChange then tells that no other program has changed it.
class [[nodiscard]] XpOwnChange
{
public:
    explicit XpOwnChange(const XpString& path);
    ~XpOwnChange() { Note(); }
    XpOwnChange(const XpOwnChange&) = delete;
    XpOwnChange& operator=(const XpOwnChange&) = delete;

    // Notes what was written so far. Call it before waiting for the disk, because others may look at the file
    // meanwhile.
    void Note();

private:
    const XpString m_path;
    XpString m_before;
};

// Whether a file got from one revision to the other by changes of this program alone, or by none at all.
bool XpIsOwnChange(const XpString& from, const XpString& to);
