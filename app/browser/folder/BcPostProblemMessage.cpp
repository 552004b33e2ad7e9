#include "BcPostProblemMessage.h"

#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "XpPathText.h"

#include <iterator>

XpString BcJoinNames(const std::vector<XpString>& paths)
{
    constexpr size_t mostNames = 4;
    XpString names;
    for (size_t i = 0; i < paths.size() && i <= mostNames; ++i)
        names += XpString(i > 0 ? ", " : "") + (i < mostNames ? XpGetFileName(paths[i]) : XpString("…"));
    return names;
}

void BcPostProblemMessage(int problem, const std::vector<XpString>& leftOut)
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
    };
    if (problem <= BC_PROBLEM_NONE || problem >= int(std::size(keys)))
        return;
    const XpString one = BfGetString((XpString(keys[problem]) + "/One").c_str());
    const bool isNamed = leftOut.size() == 1 && !one.IsEmpty();
    XpString message =
        isNamed ? XpFormatText(one, XpGetFileName(leftOut.front())) : BfGetString(keys[problem]);
    if (!leftOut.empty() && !isNamed)
        message += " " + BfFormatString("Errors/File/LeftOut", BcJoinNames(leftOut));
    BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE, BfMakeData(message));
}
