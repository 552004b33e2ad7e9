#pragma once

#include "bfBatchParameters.h"

// What the names of a batch's new files are made of.
enum bfBatchNaming : int
{
    BF_BATCH_NAME_OF_ORIGINAL = 0,
    BF_BATCH_DATE_NUMBER = 1,
    BF_BATCH_DATE_TIME = 2,
    BF_BATCH_TEXT_NUMBER = 3,
    BF_BATCH_TEXT_DATE_NUMBER = 4,
    BF_BATCH_TEXT_DATE_TIME = 5,
};

// The files of a job, each with the name for its new file. The number is the place of a file among all
// sources, from 1 on. Date and time are those of the picture, or those of the file when the camera gave none:
// they are read from the files.
std::vector<bfBatchFileName> BfMakeBatchNames(const std::vector<XpString>& sources, bfBatchNaming naming,
                                              const XpString& text);
