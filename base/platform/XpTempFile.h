#pragma once

#include "XpResult.h"
#include "XpString.h"

// Creates an empty temporary file that only this user can read, and stores its path. The caller deletes
// it, best with an XpTempFile. Without a folder it lies in the user's temporary one; to take the place of
// another file later, it is best made in the folder of that file.
XpResult XpMakeTempFile(const XpString& folder, XpString* path);

// The same under the first free name of a numbered row. `start` is a folder with its "/" or the path of a
// file, `name` what follows it, with a place for the number as printf has them: "tmp_%d.tmp". Whatever lies
// under a name, a link too, counts as taken.
XpResult XpMakeNumberedFile(const XpString& start, const char* name, XpString* path, int32_t first = 0);

// A path in the folder that nobody can guess, for entries that are only created if nothing is there.
XpString MakeTempPath(const XpString& folder);

// Deletes a temporary file at the end of a scope, unless it has taken the place of another file by then.
class XpTempFile
{
public:
    explicit XpTempFile(const XpString& path) : m_path(path) {}
    ~XpTempFile();
    XpTempFile(const XpTempFile&) = delete;
    XpTempFile& operator=(const XpTempFile&) = delete;

    const XpString& GetPath() const { return m_path; }
    // As XpReplaceFile. Whoever has written the file has closed it, and looked at the result.
    XpResult Replace(const XpString& target);

private:
    XpString m_path; // empty from the moment on when the name is free for others
};
