#pragma once

#include "XpChosenFile.h"
#include "XpResult.h"

#include <map>
#include <optional>
#include <vector>

// Why a job on many files left some of them out.
enum bcProblem : int
{
    BC_PROBLEM_NONE = 0,
    BC_PROBLEM_READ_ONLY = 1,
    BC_PROBLEM_NOT_READABLE = 2,
    BC_PROBLEM_NOT_SUPPORTED = 3,
    BC_PROBLEM_MISSING = 4,
    BC_PROBLEM_OPEN_IN_EDIT = 5,
    BC_PROBLEM_NOT_COPIED = 6,
    BC_PROBLEM_NOT_MOVED = 7,
    BC_PROBLEM_NOT_SAVED = 8,
    BC_PROBLEM_NAME_TAKEN = 9, // in the folder to which they go
    BC_PROBLEM_DISK_FULL = 10,
    BC_PROBLEM_LABELS_NOT_SAVED = 11,
    BC_PROBLEM_TOO_MANY_VERSIONS = 12,
    BC_PROBLEM_NO_MEMORY = 13,
    BC_PROBLEM_NOT_RAW = 14,
    BC_PROBLEM_FIRST_GENERATION = 15, // the oldest raw files, which jobs don't replace
    BC_PROBLEM_LEADS_TO_OTHER = 16,   // the new file's name is a link to a file of another kind
    BC_PROBLEM_NO_ORIENTATION = 17,   // the file has no place for it
    BC_PROBLEM_NOT_TRASHED = 18,
    // These two, and BC_PROBLEM_LABELS_NOT_SAVED, name the folder instead of its files.
    BC_PROBLEM_FOLDER_READ_ONLY = 19, // nothing can be copied or moved into it
    BC_PROBLEM_ONLY_COPIES = 20,      // nothing can be moved out of it
    // These name files again.
    BC_PROBLEM_NAME_REFUSED = 21,  // by the disk to which they go
    BC_PROBLEM_BEING_WRITTEN = 22, // by another program
    BC_PROBLEM_COUNT
};

// Returns the files' names for a message. A long list is cut short, and says how many there are.
XpString BcJoinNames(const std::vector<XpString>& paths);

// The files that have each problem. The list may be empty: then the message names none.
using BcProblems = std::map<int, std::vector<XpString>>;

// Returns the problem of a picture whose reading has ended with this error.
bcProblem BcFindReadingProblem(const XpChosenFile& file, XpResult error);

// All problems in one message; nothing when there is none. 0 and unknown numbers say nothing.
std::optional<XpString> BcDescribeProblems(const BcProblems& problems);
// Shows that message to the user, and doesn't wait for an answer. Any thread may call this.
void BcPostProblemMessage(const BcProblems& problems);
