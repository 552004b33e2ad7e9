#include "XpRegistry.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpUserDefaults.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <tuple>
#include <unistd.h>

namespace {

// Does the work in a new process with its settings in this folder, since a process reads them only once.
template <typename Work>
int RunProgram(const ScratchFolder& folder, const Work& work)
{
    return ChildProcess([&] {
               setenv("XDG_CONFIG_HOME", folder.GetPath(), 1);
               return int(work());
           })
        .Wait();
}

void ExpectOnlyTheAccessAskedFor()
{
    for (const auto& [path, hive, flags] :
         {std::tuple("", 0, 3), std::tuple("4.0", 2, 3), std::tuple("4.0", -1, 3), std::tuple("4.0", 0, 4)})
        EXPECT_EQ(XpRegistry::Open(path, hive, flags), nullptr) << path << hive << flags;

    const auto both = XpRegistry::Open("4.0/Access", 0, 3);
    EXPECT_EQ(both->SetInt("value", 5), XpOK);
    const auto writable = XpRegistry::OpenSubKey(both.get(), "sub", XpRegistryWrite);
    EXPECT_EQ(writable->SetInt("value", 6), XpOK);
    EXPECT_TRUE(writable->Exists("value"));
    EXPECT_EQ(writable->GetInt("value", 1), 1);
    const auto readable = XpRegistry::OpenSubKey(both.get(), "sub", XpRegistryRead);
    EXPECT_EQ(readable->SetInt("value", 7), XpErrGeneric);
    EXPECT_EQ(readable->GetInt("value", 1), 6);
    EXPECT_EQ(both->Close(), XpOK);
    EXPECT_EQ(both->Close(), XpErrGeneric);
    EXPECT_EQ(both->GetInt("value", 1), 1);
    EXPECT_EQ(XpRegistry::OpenSubKey(both.get(), "sub", 3), nullptr);
}

} // namespace

TEST(XpRegistry, RemembersValuesBetweenRuns)
{
    const ScratchFolder folder;
    EXPECT_EQ(RunProgram(folder,
                         [] {
                             const auto root = XpRegistry::Open("4.0", 0, XpRegistryRead | XpRegistryWrite);
                             const auto print = XpRegistry::OpenSubKey(root.get(), "Print", 0);
                             return print->SetInt("/PrintType", 5) || print->SetBool("Frame", true) ||
                                    print->SetString("Printer", "a/b") || print->Close();
                         }),
              0);
    EXPECT_EQ(RunProgram(folder,
                         [] {
                             const auto print = XpRegistry::Open("4.0/Print", 0, XpRegistryRead);
                             return print->GetInt("PrintType", 0) == 5 &&
                                            print->GetBool("PrintType", false) &&
                                            print->GetInt("Frame", 0) == 1 &&
                                            print->GetString("Printer", "") == "a/b" &&
                                            print->GetString("PrintType", "none") == "none" &&
                                            !print->Exists("Other") && print->GetInt("Other", 3) == 3
                                        ? 0
                                        : 1;
                         }),
              0);
}

TEST(XpRegistry, GrantsOnlyTheAccessAskedFor)
{
    EXPECT_EQ(RunProgram(ScratchFolder(),
                         [] {
                             ExpectOnlyTheAccessAskedFor();
                             return HasFailure();
                         }),
              0);
}

TEST(XpUserDefaults, RunningCopiesKeepEachOthersChanges)
{
    const ScratchFolder folder;
    const XpString path = folder / "Defaults.xml";
    XpUserDefaults first(path);
    XpUserDefaults second(path);
    first.SetInt("4.0/a", 1);
    first.SetInt("4.0/both", 1);
    second.SetInt("4.0/b", 2);
    second.SetInt("4.0/both", 2);
    EXPECT_EQ(first.Synchronize(), XpOK);
    EXPECT_EQ(second.Synchronize(), XpOK);
    first.SetInt("4.0/c", 3);
    EXPECT_EQ(first.Synchronize(), XpOK);
    for (const auto& [key, expected] :
         {std::pair("4.0/a", 1), std::pair("4.0/b", 2), std::pair("4.0/both", 2), std::pair("4.0/c", 3)}) {
        int value = 0;
        EXPECT_TRUE(first.Get(key, &value));
        EXPECT_EQ(value, expected) << key;
        EXPECT_TRUE(XpUserDefaults(path).Get(key, &value));
        EXPECT_EQ(value, expected) << key;
    }
}

TEST(XpUserDefaults, DamagedFileGetsBackWhatIsKnown)
{
    const ScratchFolder folder;
    const XpString path = folder / "Defaults.xml";
    XpUserDefaults defaults(path);
    defaults.SetInt("4.0/a", 1);
    ASSERT_EQ(defaults.Synchronize(), XpOK);
    for (const char* damage : {"half a fi", "half"}) {
        folder.Write("Defaults.xml", damage);
        defaults.SetInt("4.0/b", 2);
        ASSERT_EQ(defaults.Synchronize(), XpOK);
    }
    int value = 0;
    EXPECT_TRUE(XpUserDefaults(path).Get("4.0/a", &value));
    EXPECT_EQ(value, 1);
    // Damaged files are kept: somebody may still find something in them.
    EXPECT_EQ(ReadWholeFile(folder / "Defaults.xml.damaged"), "half a fi");
    EXPECT_EQ(ReadWholeFile(folder / "Defaults.xml.damaged2"), "half");
}

TEST(XpUserDefaults, FileThatCannotBeReadNowKeepsItsValues)
{
    const ScratchFolder folder;
    const XpString path = folder / "Defaults.xml";
    XpUserDefaults before(path);
    before.SetInt("4.0/a", 1);
    ASSERT_EQ(before.Synchronize(), XpOK);

    // As a failing disk: this file can be opened and not read.
    ASSERT_EQ(rename(path, folder / "good"), 0);
    ASSERT_EQ(symlink("/proc/self/mem", path), 0);
    XpUserDefaults defaults(path);
    defaults.SetInt("4.0/b", 2);
    EXPECT_EQ(defaults.Synchronize(), XpErrFileRead);

    ASSERT_EQ(rename(folder / "good", path), 0);
    EXPECT_EQ(defaults.Synchronize(), XpOK);
    for (const auto& [key, expected] : {std::pair("4.0/a", 1), std::pair("4.0/b", 2)}) {
        int value = 0;
        EXPECT_TRUE(XpUserDefaults(path).Get(key, &value));
        EXPECT_EQ(value, expected);
    }
    EXPECT_EQ(folder.List(), "Defaults.xml ");
}
