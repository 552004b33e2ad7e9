#pragma once

#include "XpDateTime.h"
#include "bfBatchParameters.h"

#include <optional>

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

// The files of a job and the names for its new files. The number in a name is the place of the file among all
// sources, from 1 on. Date and time are those of the picture, or those of the file when the camera gave none:
// each file is read once, when a name asks for them.
class BfBatchNames
{
public:
    explicit BfBatchNames(const std::vector<XpChosenFile>& sources);

    std::vector<bfBatchFileName> Make(bfBatchNaming naming, const XpString& text);
    // Only the first one; empty when there is no source.
    bfBatchFileName MakeFirst(bfBatchNaming naming, const XpString& text);

private:
    struct Source
    {
        XpChosenFile path;
        std::optional<XpDateTime> taken;
    };

    static XpString MakeDate(Source& source, bool withTime);
    static XpString MakeName(Source& source, int number, bfBatchNaming naming, const XpString& text);

    std::vector<Source> m_sources;
};
