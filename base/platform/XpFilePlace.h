#pragma once

#include "XpString.h"

// Whether two paths, from XpFollowLinks, lead to one file: memory cards and other volumes make no difference
// between letter cases. Hard links are files of their own: a save puts a new file into the place of one of
// them. The disk is only asked about paths that differ in nothing but letter case.
bool XpIsSamePlace(const XpString& a, const XpString& b);
