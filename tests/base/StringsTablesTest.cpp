#include "XpFormatText.h"
#include "XpIniDict.h"
#include "XpStringsManager.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <regex>

namespace {

const XpString kStrings = LUVARA_RESOURCES "/Strings.xml";

// The arguments that the program has for the texts below a key, as XpPlaceholdersMatch takes them. The
// last row that fits counts; texts of no row are shown as they stand.
constexpr std::pair<std::string_view, std::string_view> kArguments[] = {
    {"Errors/", "s"}, // the name of the file or document
    {"Errors/Generic/Other", ""},
};

// Literals that begin with one of these are keys of the table. One that ends in "/" or holds a
// placeholder is a family: the rest of the key is composed.
const std::regex
    kKeyInCode("\"((?:BatchDetail|BatchDialog|ColorManagementSettings|ColorMode|Commands|Errors|ExifTag|"
               "FilterBar|GPSList|GPSTag|"
               "InformationPanel|Menu|MenuThumbnail|Messages|PrintPreview|QuorTag|RegisteredProgramsDialog|"
               "RegisteredProgramsSettings|SaveDialog|SelectProfileDialog|ShowProcessSettings|Strings|"
               "TiffTag|TrimmingDialog|"
               "WBPreset|Warnings)/[^\"]*)\"");

void ForEachKeyInCode(const std::function<void(std::string key, const std::string& file)>& call)
{
    for (const char* folder : {"base", "imaging", "imageio", "engine", "app", "browser", "ui", "tools"}) {
        const std::filesystem::path path = std::filesystem::path(LUVARA_SOURCE) / folder;
        if (!std::filesystem::exists(path))
            continue;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(path)) {
            if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h")
                continue;
            const std::string code = ReadWholeFile(entry.path().c_str());
            for (std::sregex_iterator match(code.begin(), code.end(), kKeyInCode), end; match != end; ++match)
                call((*match)[1], entry.path().filename());
        }
    }
}

void ForEachText(const XpIniElement& element, const XpString& path,
                 const std::function<void(const XpString& path, const XpString& text)>& call)
{
    XpString text;
    if (element.GetValue(&text) == XpOK)
        return call(path, text);
    for (const XpString& key : static_cast<const XpIniDict&>(element).GetKeys())
        ForEachText(*element[key], path.IsEmpty() ? key : path + "/" + key, call);
}

} // namespace

TEST(StringsTables, HoldEveryKeyOfTheCode)
{
    XpStringsManager table;
    ASSERT_EQ(table.LoadFromFile(kStrings), XpOK);
    ForEachKeyInCode([&](std::string key, const std::string& file) {
        if (key.ends_with('/') || key.find('%') != std::string::npos)
            key.resize(key.rfind('/', key.find('%')));
        EXPECT_TRUE(table.Exists(key.c_str())) << key << " in " << file;
    });
}

TEST(StringsTables, AskOnlyForArgumentsThatTheProgramHas)
{
    XpIniDict table;
    ASSERT_EQ(table.LoadFromFile(kStrings), XpOK);
    ForEachText(table, "", [](const XpString& path, const XpString& text) {
        std::string_view arguments;
        for (const auto& [family, ofFamily] : kArguments) {
            if (path.GetView().starts_with(family))
                arguments = ofFamily;
        }
        EXPECT_TRUE(XpPlaceholdersMatch(text.GetView(), arguments)) << path.c_str() << ": " << text.c_str();
    });
}

TEST(StringsTables, ExplainEveryResult)
{
    XpStringsManager table;
    ASSERT_EQ(table.LoadFromFile(kStrings), XpOK);
    const std::string codes = ReadWholeFile(LUVARA_SOURCE "/base/XpResult.h");
    const std::regex code("= 0x8([0-6])([0-9a-f]{2})\\b");
    const char* const kSections[] = {"Generic", "File", "Thread", "", "Memory", "Ini", "DocumentRead"};
    int count = 0;
    for (std::sregex_iterator match(codes.begin(), codes.end(), code), end; match != end; ++match, ++count) {
        const XpString section = XpString("Errors/") + kSections[std::stoi((*match)[1])];
        const std::string number = std::to_string(std::stoi((*match)[2], nullptr, 16));
        EXPECT_FALSE(table.GetString(section, number.c_str()).IsEmpty()) << (*match)[0];
    }
    EXPECT_GT(count, 40);
}

TEST(StringsTables, NameLenses)
{
    XpStringsManager table;
    ASSERT_EQ(table.LoadFromFile(LUVARA_RESOURCES "/LensTable.xml"), XpOK);
    EXPECT_FALSE(table.GetString("LensTable", "0").IsEmpty());
    EXPECT_TRUE(table.GetString("LensTable", "9999").IsEmpty());
}
