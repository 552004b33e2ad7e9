#pragma once

#include "XpString.h"

// Tells whether two paths lead to one file: by a link, by another mount of its disk, or, on memory cards and
// other volumes that make no difference between them, by other letter cases. Hard links are files of their
// own: a save puts a new file into the place of one of them.

// A path without any link in it; the path itself when there is nothing.
XpString XpGetFilePlace(const XpString& path);
// Of two such places. The disk is only asked about those that differ in nothing but letter case.
bool XpIsSamePlace(const XpString& a, const XpString& b);
