#include "BcPostProblemMessage.h"

#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "XpPathText.h"

#include <iterator>

namespace {

XpString Describe(const char* key, const std::vector<XpString>& leftOut)
{
    const XpString one = BfGetString((XpString(key) + "/One").c_str());
    if (leftOut.size() == 1 && !one.IsEmpty())
        return XpFormatText(one, XpGetFileName(leftOut.front()));
    const XpString several = BfGetString(key);
    return leftOut.empty() ? several
                           : several + " " + BfFormatString("Errors/File/LeftOut", BcJoinNames(leftOut));
}

} // namespace

XpString BcJoinNames(const std::vector<XpString>& paths)
{
    constexpr size_t mostNames = 4;
    XpString names;
    for (size_t i = 0; i < paths.size() && i < mostNames; ++i)
        names += XpString(i > 0 ? ", " : "") + XpGetFileName(paths[i]);
    if (paths.size() > mostNames)
        names.AppendFormat(", … (%d)", int(paths.size()));
    return names;
}

bcProblem BcFindReadingProblem(const XpChosenFile& file, XpResult error)
{
    if (!file.IsThere())
        return BC_PROBLEM_MISSING;
    switch (error) {
    case XpErrNoMemory:
        return BC_PROBLEM_NO_MEMORY;
    case XpErrFileAccessDenied:
    case XpErrFileOpenFailed:
    case XpErrFileRead:
        return BC_PROBLEM_NOT_READABLE;
    default:
        return BC_PROBLEM_NOT_SUPPORTED;
    }
}

std::optional<XpString> BcDescribeProblems(const BcProblems& problems)
{
    static constexpr const char* keys[] = {
        nullptr,
        "Warnings/FileBrowser/CantOperateOnReadOnly",
        "Warnings/FileBrowser/CantOperateOnNotAccess",
        "Warnings/FileBrowser/BatchUnsupportedFile",
        "Errors/DeleteFile/NotExist",
        "Errors/File/FilesOpenInEdit",
        "Errors/File/CopyFiles",
        "Errors/File/CopyFiles",
        "Errors/File/SaveFiles",
        "Errors/File/NameTaken",
        "Errors/File/DiskFull",
        "Errors/File/SaveLabels",
        "Errors/File/TooManyVersions",
        "Errors/Memory/Other",
        "Warnings/FileBrowser/NotRaw",
        "Warnings/FileBrowser/FirstGeneration",
        "Errors/File/LeadsToOther",
        "Warnings/FileBrowser/BatchUnsupportedFile/Rotation",
        "Errors/DeleteFile/NotMoved",
        "Errors/File/FolderReadOnly",
        "Errors/File/OnlyCopies",
        "Errors/File/NameRefused",
        "Errors/File/BeingWritten",
    };
    static_assert(std::size(keys) == BC_PROBLEM_COUNT);
    std::optional<XpString> message;
    for (const auto& [problem, leftOut] : problems)
        if (problem > BC_PROBLEM_NONE && problem < BC_PROBLEM_COUNT)
            message = (message ? *message + "\n" : "") + Describe(keys[problem], leftOut);
    return message;
}

void BcPostProblemMessage(const BcProblems& problems)
{
    if (const std::optional<XpString> message = BcDescribeProblems(problems))
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE, BfMakeData(*message));
}
