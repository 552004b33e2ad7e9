#include "XpFileRevision.h"

#include "ScratchFolder.h"
#include "XpTempFile.h"

#include <gtest/gtest.h>

#include <chrono>
#include <ctime>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>

// The user copies many raw files at once, and gives stars to some of them.
TEST(XpFileRevision, TellsOwnChangesAmongFilesThatWereWrittenInOneMoment)
{
    const ScratchFolder folder;
    std::vector<std::string> names;
    for (int i = 0; i < 20; ++i)
        folder.Write(names.emplace_back(std::to_string(i) + ".KT2").c_str(), "");
    for (const std::string& name : names) // some systems have finer times while a folder gets new files
        folder.Write(name.c_str(), "0 stars");
    std::vector<XpString> before;
    for (const std::string& name : names)
        before.push_back(XpGetFileRevision(folder / name.c_str()));
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // file times may change only every few ms
    for (size_t i = 0; i < names.size(); i += 2) {
        const XpOwnChange change(folder / names[i].c_str());
        folder.Write(names[i].c_str(), "3 stars");
    }
    for (size_t i = 0; i < names.size(); ++i)
        EXPECT_TRUE(XpIsOwnChange(before[i], XpGetFileRevision(folder / names[i].c_str()))) << names[i];
    folder.Write("0.KT2", "3 stars and a caption");
    EXPECT_FALSE(XpIsOwnChange(before[0], XpGetFileRevision(folder / "0.KT2")));
}

// In places that Plasma's file manager has opened, a file's time of change is when the server was last asked,
// and its date follows only some time after it was written.
TEST(XpFileRevision, TellsInPlasmasPlacesWhetherAnotherProgramHasWritten)
{
    const ScratchFolder folder;
    const XpString path = folder.Write("kio-fuse-AbCdEf/smb/server/a.tif", "picture");
    const auto setDate = [&](int secondsFromNow) {
        const timespec date{std::time(nullptr) + secondsFromNow, 0};
        const timespec dates[] = {date, date};
        ASSERT_EQ(utimensat(AT_FDCWD, path, dates, 0), 0);
    };
    setDate(-500);
    const XpString opened = XpGetFileRevision(path);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    ASSERT_EQ(chmod(path, 0600), 0);
    EXPECT_EQ(XpGetFileRevision(path), opened) << "nobody has written";

    ASSERT_EQ(XpWriteWholeFile(path, "PICTURE"), XpOK);
    setDate(-500);
    EXPECT_TRUE(XpIsWrittenSince(path, std::time(nullptr) - 5)) << "its date doesn't tell yet";
    EXPECT_FALSE(XpIsWrittenSince(path, std::time(nullptr) + 5));
    const XpString saved = XpGetFileRevision(path);
    {
        const XpOwnChange stars(path);
        folder.Write("kio-fuse-AbCdEf/smb/server/a.tif", "Picture");
        setDate(-500);
    }
    setDate(-1);
    const XpString rated = XpGetFileRevision(path);
    EXPECT_TRUE(XpIsOwnChange(saved, rated));
    setDate(60);
    EXPECT_FALSE(XpIsOwnChange(rated, XpGetFileRevision(path)));
}
