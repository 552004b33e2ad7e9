#pragma once

#include "XpResult.h"
#include "XpString.h"

// Creates an empty temporary file that only this user can read, and stores its path. It is the one way
// to such a file, and the caller deletes it. Without a folder it lies in the user's temporary one; to
// take the place of another file later (XpReplaceFile), it is best made in the folder of that file.
XpResult XpMakeTempFile(const XpString& folder, XpString* path);

// A path in the folder that nobody can guess, for entries that are only created if nothing is there.
XpString MakeTempPath(const XpString& folder);
