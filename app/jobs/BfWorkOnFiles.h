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
    int problem = BC_PROBLEM_NONE; // why it wasn't written
};

// Does the same work for many files, several of them at once: while the engine develops one, the next is read
// and those before are encoded and written. For the caller, it looks as if they were done one after the
// other: on its thread, each file has its BF_NOTIFY_DOCUMENT_LOADED and then its `tell`, in the order of the
// files.
//
// `work` runs on other threads, or on the caller's when none can be started. It fills in `isWritten` and
// `problem`. Once the job is cancelled, no further file is begun. Returns how many files were begun.
size_t BfWorkOnFiles(const std::vector<XpString>& files, const std::stop_token& cancel,
                     const std::function<void(bfFileResult&)>& work,
                     const std::function<void(const bfFileResult&)>& tell);
