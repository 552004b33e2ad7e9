#pragma once

#include "BcPostProblemMessage.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <functional>
#include <stop_token>
#include <vector>

class BfDocument;

// What became of one file of a job.
struct bfFileResult
{
    size_t index = 0;                 // among the files
    XpSharedPtr<BfDocument> document; // stands for the file in notifications
    bool isWritten = false;
    int problem = BC_PROBLEM_NONE; // why not
};

// Does the same work for many files, several of them at once: while the engine develops one, the next is read
// and those before are encoded and written. It is told as if they were done one after the other: on the
// caller's thread, each file has its BF_NOTIFY_DOCUMENT_LOADED and then its `tell`, in the order of the
// files.
//
// `work` runs on threads of its own, and fills in the last two. Once the job is cancelled, no further file is
// begun. Returns the number of those that were.
size_t BfWorkOnFiles(const std::vector<XpString>& files, const std::stop_token& cancel,
                     const std::function<void(bfFileResult&)>& work,
                     const std::function<void(const bfFileResult&)>& tell);
