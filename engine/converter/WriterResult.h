#pragma once

namespace quor_velmic {

// What writing a raw file answers, also when it is first converted.
enum WriterResult : int
{
    WriterDone = 0,
    WriterFailed = 1,
    WriterBadArgument = 2,
    WriterNoMemory = 3,
    WriterUnreadable = 4, // not a first-generation file, or one on a failing card
    WriterAlreadyOpen = 6,
    WriterNotWritten = 7,
    WriterDiskFull = 8,
    WriterNotDeveloped = 11, // or cancelled
    WriterEndOfFile = 12,
    WriterOtherPicture = 13, // the source no longer holds the samples of the image
};

} // namespace quor_velmic
