#include "BfBatchNames.h"

#include "RawFile.h"
#include "ScratchFolder.h"
#include "XpDateTime.h"

#include <gtest/gtest.h>

#include <utime.h>

TEST(BfBatchNames, AreMadeOfWhatTheUserHasChosen)
{
    const ScratchFolder folder;
    RawFile raw({});
    raw.exif.SetText(36867, "2006:12:31 23:59:59");
    ASSERT_TRUE(raw.Save((folder / "IMG.1.PNX").c_str()));
    raw.exif.Remove(36867);
    ASSERT_TRUE(raw.Save((folder / "b.PNX").c_str()));
    XpDateTime changed; // in an even second: some cards keep no others
    ASSERT_TRUE(changed.Parse("2011:01:02 03:04:06", "%d:%d:%d %d:%d:%d"));
    const utimbuf times{changed.ToTime_t(), changed.ToTime_t()};
    ASSERT_EQ(utime((folder / "b.PNX").c_str(), &times), 0);

    struct Case
    {
        bfBatchNaming naming;
        const char* first;
        const char* second; // without a date of its own
        const char* text = "Trip";
    };
    const Case cases[] = {
        {BF_BATCH_NAME_OF_ORIGINAL, "IMG.1", "b"},
        {BF_BATCH_DATE_NUMBER, "20061231-00001", "20110102-00002"},
        {BF_BATCH_DATE_TIME, "20061231-235959", "20110102-030406"},
        {BF_BATCH_TEXT_NUMBER, "Trip00001", "Trip00002"},
        {BF_BATCH_TEXT_DATE_NUMBER, "Trip-20061231-00001", "Trip-20110102-00002"},
        {BF_BATCH_TEXT_DATE_TIME, "Trip-20061231-235959", "Trip-20110102-030406"},
        {BF_BATCH_TEXT_DATE_NUMBER, "20061231-00001", "20110102-00002", ""},
        {BF_BATCH_TEXT_DATE_TIME, "20061231-235959", "20110102-030406", ""},
    };
    for (const Case& c : cases) {
        const auto files = BfBatchNames({folder / "IMG.1.PNX", folder / "b.PNX"}).Make(c.naming, c.text);
        ASSERT_EQ(files.size(), 2u);
        EXPECT_EQ(files[0].sourcePath, folder / "IMG.1.PNX");
        EXPECT_EQ(files[0].outputName, c.first);
        EXPECT_EQ(files[1].outputName, c.second);
    }
    raw.header.SetText(306, "2008:07:06 05:04:03"); // all that a file knows whose camera had no clock
    ASSERT_TRUE(raw.Save((folder / "b.PNX").c_str()));
    EXPECT_EQ(BfBatchNames({folder / "b.PNX"}).MakeFirst(BF_BATCH_DATE_TIME, "").outputName,
              "20080706-050403");
}
