#include "XpFileRevision.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

// As raw files that were copied together, of which some get stars.
TEST(XpFileRevision, TellsOwnChangesAmongFilesThatWereWrittenInOneMoment)
{
    const ScratchFolder folder;
    std::vector<std::string> names;
    for (int i = 0; i < 20; ++i)
        folder.Write(names.emplace_back(std::to_string(i) + ".KT2").c_str(), "");
    for (const std::string& name : names) // some systems count finer while a folder gets new files
        folder.Write(name.c_str(), "0 stars");
    std::vector<XpString> before;
    for (const std::string& name : names)
        before.push_back(XpGetFileRevision(folder / name.c_str()));
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // and others slower
    for (size_t i = 0; i < names.size(); i += 2) {
        const XpOwnChange change(folder / names[i].c_str());
        folder.Write(names[i].c_str(), "3 stars");
    }
    for (size_t i = 0; i < names.size(); ++i)
        EXPECT_TRUE(XpIsOwnChange(before[i], XpGetFileRevision(folder / names[i].c_str()))) << names[i];
    folder.Write("0.KT2", "3 stars and a caption");
    EXPECT_FALSE(XpIsOwnChange(before[0], XpGetFileRevision(folder / "0.KT2")));
}
