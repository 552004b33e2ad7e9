#include "XpLocale.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(XpLocale, FollowsTheUsersSystem)
{
    const std::pair<const char*, const char*> dates[] = {
        {"%d.%m.%y", "%d.%m.%Y %H:%M"},
        {"%d.%m.%Ey", "%d.%m.%Y %H:%M"},
        {"%OC%Oy %b %Od", "%Y %b %d %H:%M"},
    };
    for (const auto& [date, expected] : dates) {
        const ScratchFolder folder;
        const XpString source = folder.Write(
            "source", std::string("LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \".\"\ngrouping 3;3\n"
                                  "END LC_NUMERIC\nLC_TIME\nd_fmt \"") +
                          date + "\"\nEND LC_TIME\n");
        // localedef warns about what the source leaves out, also in its exit status.
        (void)!std::system("localedef -c -i " + source + " " + (folder / "fr_XX") + " >/dev/null 2>&1");
        ChildProcess child([&, expected = expected] {
            unsetenv("LANGUAGE");
            setenv("LOCPATH", folder.GetPath(), 1);
            setenv("LC_ALL", "fr_XX", 1);
            const XpLocale locale = XpReadSystemLocale();
            EXPECT_STREQ(locale.decimalSeparator, ",");
            EXPECT_STREQ(locale.dateTimeFormat, expected);
            EXPECT_STREQ(locale.language, "fr");
            // A category whose locale this machine doesn't have leaves the others alone.
            unsetenv("LC_ALL");
            setenv("LANG", "fr_XX", 1);
            setenv("LC_NUMERIC", "missing", 1);
            EXPECT_STREQ(XpReadSystemLocale().decimalSeparator, ".");
            EXPECT_STREQ(XpReadSystemLocale().dateTimeFormat, expected);
            return int(testing::Test::HasFailure());
        });
        EXPECT_EQ(child.Wait(), 0) << date;
    }
}

TEST(XpLocale, SpeaksEnglishWhereNothingIsSet)
{
    for (const char* language : {"", "C", "C.UTF-8", "POSIX"}) {
        ChildProcess child([&] {
            unsetenv("LANGUAGE");
            setenv("LC_ALL", language, 1);
            setenv("LC_MESSAGES", language, 1);
            setenv("LANG", language, 1);
            return XpReadSystemLocale().language == "en" && XpReadSystemLocale().decimalSeparator == "." ? 0
                                                                                                         : 1;
        });
        EXPECT_EQ(child.Wait(), 0) << language;
    }
}
