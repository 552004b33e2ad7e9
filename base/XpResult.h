#pragma once

#include <cstdint>

// What an operation answers: 0 for success, else the domain in the high byte and the reason in the low one.
// "Strings.xml" keeps the messages for the user under these numbers.
enum [[nodiscard]] XpResult : uint16_t{
    XpOK = 0,

    XpErrGeneric = 0x8000,

    // Files and folders
    XpErrFile = 0x8100,
    XpErrFileNotOpen = 0x8101,
    XpErrFileInvalidArg = 0x8102,
    XpErrFileEndOfFile = 0x8103,
    XpErrFileNotFound = 0x8105,
    XpErrFilePathNotFound = 0x8106,
    XpErrFileAlreadyOpen = 0x8107,
    XpErrFileAccessDenied = 0x8108,
    XpErrFileDiskFull = 0x8109,
    XpErrFileExists = 0x810a,
    XpErrFileTooManyOpen = 0x810b,
    XpErrFileOpenFailed = 0x810d,
    XpErrFileNotOpenOnClose = 0x810e,
    XpErrFileDeleteFailed = 0x810f,
    XpErrFileRead = 0x8110,
    XpErrFileWrite = 0x8111,
    XpErrFileMakeDir = 0x8112,
    XpErrFileCopyMove = 0x8113,
    XpErrFileFinderMove = 0x8114,
    XpErrFileNotSupported = 0x8116,
    XpErrFileDirNotEmpty = 0x8117,

    // Locks and threads
    XpErrSync = 0x8200,
    XpErrSyncBusy = 0x8201, // not free at once, or the wait timed out
    XpErrSyncNotOwner = 0x8202,
    XpErrSyncNotSupported = 0x8203,
    XpErrSyncSemaphoreGone = 0x8204, // a named lock without its lock file
    XpErrSyncDeadlock = 0x8205,      // threads join themselves or each other
    XpErrSyncInvalidArg = 0x8206,
    XpErrSyncBadPriority = 0x8207,

    // Objects and memory
    XpErrNoMemory = 0x8401,
    XpErrNoObject = 0x8402,

    // Settings. A file that is there but could not be read has the code of its read error instead (0x81..):
    // it may be whole, so nothing may take its place.
    XpErrIni = 0x8500, // not written, although the path can be written
    XpErrIniWrongType = 0x8501,
    XpErrIniNotFound = 0x8502,
    XpErrIniLoad = 0x8504, // damaged: read, and not a property list with a dictionary
    XpErrIniBadNodeType = 0x8507,
    XpErrIniKeyExists = 0x8508,
    XpErrIniOverflow = 0x8509,

    // Pictures and their tags
    XpErrImageCodec = 0x8600,
    XpErrImageTagMissing = 0x8601,
    XpErrImageUnsupported = 0x8602,
    XpErrImageLayout = 0x8603,
    XpErrImageBadParameter = 0x8604,
    XpErrImageNotImplemented = 0x8605,
    XpErrImageNoSoftwareName = 0x8606,
    XpErrCancelled = 0x8607,     // by the user or by the program itself
    XpErrImageReplaced = 0x8608, // the file holds another picture than before

    // Colour profiles
    XpErrIccWrongType = 0x8801,
};
