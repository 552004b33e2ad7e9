#pragma once

#include "XpString.h"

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
};

// For messages. A long list is cut short.
XpString BcJoinNames(const std::vector<XpString>& paths);

// Has the problem shown to the user, who doesn't need to answer, with the names of the files that were left
// out. From any thread; 0 and unknown numbers show nothing.
void BcPostProblemMessage(int problem, const std::vector<XpString>& leftOut = {});
