#pragma once

#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"
#include "XpChosenFile.h"

#include <vector>

struct bfBatchFileName
{
    XpChosenFile sourcePath;
    XpString outputName; // as the user wants it, without extension
    // Of a raw file that becomes a JPEG or TIFF file: the picture as it was shot when negative, else with the
    // settings that were current when the file was saved.
    xpint32 version = 1;
    XpString targetName{}; // of the new file; BfViewBatch::BuildTargetPaths finds it
    // Nothing had this name when the user was asked what to replace. A file that has come since stays.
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
    // Develops all files with the same settings, and not each with its own.
    bool useDevelopParams = false;
    BfDevelopmentParameters developParams;
};
