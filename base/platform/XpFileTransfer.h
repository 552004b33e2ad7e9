#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <future>
#include <stop_token>
#include <vector>

// Copying, moving and replacing files and folders. When something fails or is interrupted, the files that
// were there before are still there, complete, at their old or new paths. Only some servers may lose one: see
// XpReplaceFile.

// The way for a finished file to take the place of its target: the file is flushed to the disk, gets the
// target's permissions (or those of a new file) and then the target's name in one step. A target that is a
// link stays one, and what it points to is replaced. After a failure the file still lies at its temporary
// path, and the target is as before, with two exceptions: a server may have lost the target (see
// XpTempFile::Replace), and if only the last flush has failed, the file has taken the target's place. Phones,
// cameras and some servers need two steps. In between, the old file has a name like "IMG(1).JPG".
XpResult XpReplaceFile(const XpString& temporary, const XpString& target);
// Gives a finished file that was already flushed to the disk a new name in its folder. After a failure, also
// when the name is taken, the file is gone.
XpResult XpPlaceFile(const XpString& temporary, const XpString& target);

// These never replace anything: an existing destination gives XpErrFileCopyMove. Folders go with their
// content. Times and permissions are kept where possible, but a folder with an access list hands that on to
// copies, and a file from a volume without permissions gets those of a new file. When these functions
// succeed, the disk has everything. Only what was moved within a volume may have its old name again after a
// power cut.
XpResult XpCopyPath(const XpString& source, const XpString& destination);
// Returns XpErrFileAlreadyOpen for a file that would go to another volume while another program still writes
// it, as far as the system tells: for cameras and most servers, it doesn't.
XpResult XpMovePath(const XpString& source, const XpString& destination);
// Whether another program writes the file, as far as the system tells. Some servers give no lease for any
// file, and a camera sends all of it to whoever opens it: these aren't asked.
bool XpIsOpenForWriting(const XpString& path);
// As XpCopyPath, for several files to the same disk: returns when this one is written or has failed, so that
// the next can be copied while the disk still takes it. When the user cancels, the copy no longer waits for
// the disk, and stays only if its content is already there.
std::future<XpResult> XpBeginCopy(const XpString& source, const XpString& destination,
                                  const std::stop_token& cancel);

// With viaFinder, an existing destination is replaced if it has the name of the source.
XpResult XpCopyFile(const XpString& source, const XpString& destination, bool viaFinder);

// Move or copy into a folder; items of the same name are replaced.
XpResult XpFinderMoveFiles(const std::vector<XpString>& sources, const XpString& folder);
XpResult XpFinderCopyFiles(const std::vector<XpString>& sources, const XpString& folder);
XpResult XpFinderTransfer(const std::vector<XpString>& sources, const XpString& folder, bool duplicate);
