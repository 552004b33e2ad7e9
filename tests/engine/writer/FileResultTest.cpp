#include "FileResult.h"

#include "ScratchFolder.h"
#include "XpFile.h"

#include <gtest/gtest.h>

using namespace quor_velmic;

// The user reads these numbers in the message about a failed save.
TEST(FileResult, TellsWhatWentWrongWithAFile)
{
    const ScratchFolder folder;
    const XpString tenBytes = folder.Write("ten", "0123456789");
    char bytes[20] = {};

    XpFile source(tenBytes);
    EXPECT_EQ(PNXWriter::FileResult(source.Read(bytes, 1)), WriterBadArgument);
    EXPECT_EQ(PNXWriter::FileResult(source.Close()), WriterFailed);
    ASSERT_EQ(PNXWriter::FileResult(source.Open(XpOpenRead)), WriterDone);
    EXPECT_EQ(PNXWriter::FileResult(source.Open(XpOpenRead)), WriterAlreadyOpen);
    EXPECT_EQ(PNXWriter::FileResult(source.ReadExact(bytes, sizeof(bytes))), WriterEndOfFile);

    XpFile missing(folder / "missing");
    EXPECT_EQ(PNXWriter::FileResult(missing.Open(XpOpenRead)), WriterFailed);

    XpFile fullDisk("/dev/full");
    ASSERT_EQ(PNXWriter::FileResult(fullDisk.Open(XpOpenWrite)), WriterDone);
    const std::string picture(1 << 20, 'x');
    EXPECT_EQ(PNXWriter::FileResult(fullDisk.Write(picture.data(), 1 << 20)), WriterDiskFull);
}
