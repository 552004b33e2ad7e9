#pragma once

#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"
#include "XpChosenFile.h"

#include <vector>

struct bfBatchFileName
{
    XpChosenFile sourcePath;
    XpString outputName; // as the user wants it, without extension
    // For JPEG and TIFF files, unless the job has settings of its own: when negative, the picture is
    // developed as it was shot, else with the settings that were current when the raw file was saved.
    xpint32 version = 1;
    XpString targetName{}; // of the new file; BfViewBatch::BuildTargetPaths finds it
    // Whether nothing had the target's name when the user was asked what to replace. A file that has come
    // since isn't replaced.
    bool isNameFree = false;
};

// Many raw files that are to become new files in one folder.
struct bfBatchParameters
{
    std::vector<bfBatchFileName> fileNameList;
    XpString targetFolder;
    // From XpGetFolderMark and XpGetVolumeMark, when BfViewBatch::BuildTargetPaths looked at the names.
    XpString targetFolderMark;
    XpString targetVolumeMark;
    BfExportParameters exportParams;
    bool useDevelopParams = false; // otherwise each file is developed with its own settings
    BfDevelopmentParameters developParams;
};
