#include "BcPostProblemMessage.h"

#include "BfNotificationManager.h"
#include "BfStringsManager.h"

#include <iterator>

void BcPostProblemMessage(int problem)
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
    };
    if (problem > BC_PROBLEM_NONE && problem < int(std::size(keys)))
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE, BfMakeData(BfGetString(keys[problem])));
}
