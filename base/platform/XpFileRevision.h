#pragma once

#include "XpString.h"

#include <ctime>

// Tells what others write into a file from what this program does. Any thread may call all of this.

// Another text as soon as anybody has written into the file, or has put another one into its place, also when
// size and date are kept. Empty for what is missing.
XpString XpGetFileRevision(const XpString& path);
// For each file that this program has written: in Plasma's places, its new date comes only later, and would
// pass for a change by others.
void XpNoteWrittenFile(const XpString& path);
// Whether that was at this time or later. Only known of files in Plasma's places: others tell it themselves.
bool XpIsWrittenSince(const XpString& path, time_t time);

// Lives while this program changes something in a file that others may have open, such as its stars.
class [[nodiscard]] XpOwnChange
{
public:
    explicit XpOwnChange(const XpString& path);
    ~XpOwnChange() { Note(); }
    XpOwnChange(const XpOwnChange&) = delete;
    XpOwnChange& operator=(const XpOwnChange&) = delete;

    // What has been written so far. For whoever still waits for the disk: others may look meanwhile.
    void Note();

private:
    const XpString m_path;
    XpString m_before;
};

// Whether own changes alone, or none, lead from one revision of a file to the other.
bool XpIsOwnChange(const XpString& from, const XpString& to);
