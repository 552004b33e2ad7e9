#include "XpIccProfile.h"
#include "ScratchFolder.h"
#include "XpColorProfile.h"
#include "XpLocale.h"
#include "XpMemoryFile.h"

#include <gtest/gtest.h>

#include <lcms2.h>
#include <string>
#include <sys/stat.h>

namespace {

std::string Number(uint32_t value)
{
    return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

// A header and one 'desc' tag with the given content.
std::string Profile(const std::string& description, const char* signature = "desc")
{
    std::string header(128, '\0');
    header.replace(12, 4, "mntr");
    return header + Number(1) + signature + Number(144) + Number(uint32_t(description.size())) + description;
}

XpResult Read(std::string bytes, icc_profile& profile)
{
    XpMemoryFile file(bytes.data(), int64_t(bytes.size()), false);
    return profile.Read(&file);
}

std::string Localized(uint32_t length = 4)
{
    return "mluc" + Number(0) + Number(2) + Number(12) + "enUS" + Number(length) + Number(40) + "jaJP" +
           Number(4) + Number(44) + std::string("\0A\0B", 4) + std::string("\x65\xE5\x67\x2C", 4);
}

} // namespace

TEST(icc_profile, TellsItsName)
{
    struct Case
    {
        const char* name;
        std::string bytes;
        const char* language;
        XpResult result;
        const char* description;
    };
    const std::string name = "desc" + Number(0) + Number(5) + "Name" + '\0';
    const Case cases[] = {
        {"version 2", Profile(name), "en", XpOK, "Name"},
        {"version 4, by language", Profile(Localized()), "ja", XpOK, "日本"},
        {"version 4, other language", Profile(Localized()), "de", XpOK, "AB"},
        {"no description", Profile("", "wtpt"), "en", XpOK, ""},
        {"no records", Profile("mluc" + Number(0) + Number(0) + Number(12)), "en", XpErrIccWrongType, ""},
        {"another type", Profile("text" + Number(0) + "Name"), "en", XpErrIccWrongType, ""},
        {"absurd length", Profile("desc" + Number(0) + Number(0xFFFFFFFF) + "Name"), "en", XpErrFileEndOfFile,
         ""},
        {"absurd localized length", Profile(Localized(0xFFFFFFF0)), "en", XpErrFileEndOfFile, ""},
        {"sizes that are wrong", Profile(name).replace(140, 4, Number(0)), "en", XpOK, "Name"},
        {"more tags than there are", Profile(name).replace(128, 4, Number(9999)), "en", XpErrFileEndOfFile,
         "Name"},
        {"cut", Profile("desc").substr(0, 100), "en", XpErrFileEndOfFile, ""},
    };
    const XpLocale usual = XpGetLocale();
    for (const Case& c : cases) {
        XpLocale locale = usual;
        locale.language = c.language;
        XpSetLocale(locale);
        icc_profile profile;
        EXPECT_EQ(Read(c.bytes, profile), c.result) << c.name;
        EXPECT_STREQ(profile.GetDescription(), c.description) << c.name;
    }
    XpSetLocale(usual);
}

TEST(icc_tools, PacksSignatures)
{
    EXPECT_STREQ(icc_tools::SignatureToString(icc_tools::StringToSignature("desc")), "desc");
    EXPECT_EQ(icc_tools::StringToSignature("des"), -1);
    EXPECT_EQ(s15Fixed16Number(2.2).value, 2 << 16 | 13107);
    EXPECT_EQ(s15Fixed16Number(-1.0).value, -65536);
    EXPECT_EQ(s15Fixed16Number(40000.0).value, 0);
}

TEST(icc_profile, WaitsForNoPipe)
{
    const ScratchFolder folder;
    const XpString pipe = folder / "screen.icc";
    ASSERT_EQ(mkfifo(pipe, 0600), 0); // nobody ever writes into it
    icc_profile profile;
    EXPECT_EQ(profile.Read(pipe), XpErrFileOpenFailed);
    EXPECT_FALSE(XpColorProfile(pipe));
}

TEST(XpColorProfile, HasNoEndlessSteps)
{
    std::string bytes = Profile("mpet" + Number(0) + Number(3 << 16 | 3) + Number(0x7FFFFFFF), "D2B1");
    bytes.replace(0, 4, Number(uint32_t(bytes.size()))).replace(36, 4, "acsp");
    const XpColorProfile profile{std::span<const char>(bytes)};
    ASSERT_TRUE(profile);
    EXPECT_FALSE(cmsIsTag(profile.GetHandle(), cmsSigDToB1Tag));
}
