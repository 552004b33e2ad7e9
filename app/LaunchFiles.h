#pragma once

#include "XpString.h"

#include <set>

// Other programs open a picture here with a launch file (".lbx"), which names the picture and perhaps a
// version of it, and learn through a pipe when it has been saved. For the main thread.
class LaunchFiles
{
public:
    // Returns the picture that a launch file names, which then opens in the version that was asked for.
    // Returns all other paths as they are, also that of a launch file that names no picture: the user is told
    // when it is opened.
    XpString Resolve(const XpString& path);

    // To be called after each save of a document into its file. Does nothing for pictures that came in
    // another way, or when nobody listens.
    void ReportSaved(const XpString& path) const;

private:
    std::set<XpString> m_pictures; // that came by launch files
};
