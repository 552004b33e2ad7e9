#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <future>
#include <stop_token>
#include <vector>

// Copying, moving and replacing files and folders. Whatever fails or is interrupted, every file that was
// there before is still there, complete, at its old or its new path.

// The one way for a finished file to take the place of its target: the file is flushed to the disk, gets
// the target's permissions (or those of a new file) and then the target's name in one step. A target that
// is a link stays one, and what it points to is replaced. After a failure the file still lies at its
// temporary path, and the target is as before, unless a server has lost it: see XpTempFile::Replace.
// Phones, cameras and some servers need two steps. In between, the target is called like "IMG(1).JPG".
XpResult XpReplaceFile(const XpString& temporary, const XpString& target);
// The same for a file that the disk has, and a name in its folder that must be free. After a failure, it is
// gone.
XpResult XpPlaceFile(const XpString& temporary, const XpString& target);

// These never replace anything: an existing destination gives XpErrFileCopyMove. Folders go with their
// content; times and permissions are kept, but a folder that is shared by a list of rights gives its own to
// copies, and a file from a volume that knows no permissions gets those of a new one. When they return, the
// disk has all. Only what was moved within a volume may have its old name again after a power cut.
XpResult XpCopyPath(const XpString& source, const XpString& destination);
// A file that another program still writes doesn't go to another volume: XpErrFileAlreadyOpen.
XpResult XpMovePath(const XpString& source, const XpString& destination);
// As XpCopyPath, for several files to the same disk: returns when this one is written or has failed, so that
// the next can be copied while the disk still takes it. When the user stops, nobody waits for the disk: a
// copy stays if the disk has its content by then.
std::future<XpResult> XpBeginCopy(const XpString& source, const XpString& destination,
                                  const std::stop_token& cancel);

// With viaFinder, an item that has the name of the source in the destination's folder is replaced.
XpResult XpCopyFile(const XpString& source, const XpString& destination, bool viaFinder);

// Move or copy into a folder; items of the same name are replaced.
XpResult XpFinderMoveFiles(const std::vector<XpString>& sources, const XpString& folder);
XpResult XpFinderCopyFiles(const std::vector<XpString>& sources, const XpString& folder);
XpResult XpFinderTransfer(const std::vector<XpString>& sources, const XpString& folder, bool duplicate);
