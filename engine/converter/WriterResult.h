#pragma once

namespace quor_velmic {

// The results of writing a raw file, and of converting one.
enum WriterResult : int
{
    WriterDone = 0,
    WriterFailed = 1,
    WriterBadArgument = 2,
    WriterNoMemory = 3,
    WriterUnreadable = 4, // the source can't be read, or a conversion gets another kind of file
    WriterAlreadyOpen = 6,
    WriterNotWritten = 7,
    WriterDiskFull = 8,
    WriterNotDeveloped = 11, // or cancelled
    WriterEndOfFile = 12,
    WriterOtherPicture = 13, // the source no longer holds the samples of the image
};

} // namespace quor_velmic
