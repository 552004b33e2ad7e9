#include "XpFormatText.h"
#include "XpIniDict.h"
#include "XpStringsManager.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <ios>

namespace {

const XpString strings = LUVARA_RESOURCES "/Strings.xml";

// The arguments that the program has for the texts below a key, as XpPlaceholdersMatch takes them. The
// last row that fits counts; texts of no row are shown as they stand.
constexpr std::pair<std::string_view, std::string_view> textArguments[] = {
    {"BatchDialog/RawFilesOf", "dd"},
    {"Errors/", "s"}, // the name of the file or document
    {"Errors/DeleteFile/NoTrash", ""},
    {"Errors/DeleteFile/NotExist", ""},
    {"Errors/DeleteFile/NotExist/One", "s"},
    {"Errors/DeleteFile/NotMoved", ""},
    {"Errors/DeleteFile/NotMoved/One", "s"},
    {"Errors/File/CopyAFile", ""},
    {"Errors/File/CopyFiles", ""},
    {"Errors/File/CopyFiles/One", "s"},
    {"Errors/File/DiskFull", ""},
    {"Errors/File/FilesOpenInEdit", ""},
    {"Errors/File/FilesOpenInEdit/One", "s"},
    {"Errors/File/FolderAccess", ""},
    {"Errors/File/KeptBeside", "ss"},
    {"Errors/File/LeadsToOther", ""},
    {"Errors/File/LeadsToOther/One", "s"},
    {"Errors/File/LeadsToOther/Target", "s"},
    {"Errors/File/NameTaken", ""},
    {"Errors/File/NameTaken/One", "s"},
    {"Errors/File/StaysRaw", ""},
    {"Errors/Generic/Other", ""},
    {"Errors/MakeFolder/", ""},
    {"Errors/Print/", ""},
    {"Errors/Print/NoSuchPages", "d"},
    {"FilterBar/", "dd"}, // how many are shown or read, and how many there are
    {"FilterBar/TotalOfFiles", "d"},
    {"FolderTree/CopyTo", "s"}, // the folder
    {"FolderTree/MoveTo", "s"},
    {"Menu/Edit/RedoStep", "s"},
    {"Menu/Edit/UndoStep", "s"},
    {"Menu/View/ZoomPercent", "d"},
    {"Messages/ApplySettings/10003", "s"},
    {"Messages/Batch/", "s"},
    {"Messages/Batch/BatchComplete", ""},
    {"Messages/Batch/BatchIncomplete", ""},
    {"Messages/Batch/BatchStopped", ""},
    {"Messages/Batch/CompleteProcessing/As", "ss"}, // the names of the picture and of its new file
    {"Messages/Batch/EmptyFile", ""},
    {"Messages/Batch/Name", ""},
    {"Messages/DocumentClose/One", "s"},
    {"Messages/DocumentClose/Several", "d"},
    {"Messages/DocumentPrint/20090", "s"},
    {"Messages/DocumentWrite/", "s"},
    {"Messages/DocumentWrite/Name", ""},
    {"Messages/OpenFile", "s"},
    {"Messages/SaveLabels/Lost", "s"},
    {"PrintPreview/PaperSize", "sdd"},
    {"ProgressDialog/Count", "dd"},
    {"Strings/About/Version", "s"},
    {"Strings/BitCount", "d"},
    {"Strings/Developing", "d"},
    {"Strings/EmptyView/NoMatch/Hint", "d"},
    {"Strings/FileFilter/PnxX", "dd"}, // the version of the format
    {"Strings/PixelValues", "dddddd"},
    {"Strings/TwoParts", "ss"},
    {"TrimmingDialog/Degrees", "s"},
    {"Warnings/Contents/Remove", "s"},
    {"Warnings/Contents/RemoveSeveral", "d"},
    {"Warnings/DocumentRead/", "s"},
    {"Warnings/DocumentRead/FoundEmbeddedColorProfile", "ss"}, // the names of the file and of its profile
    {"Warnings/DocumentWrite/LosesExtras", "ss"},
    {"Warnings/DocumentWrite/NewFileBeside", "ss"},
    {"Warnings/DocumentWrite/ReplaceBeside", "ss"},
    {"Warnings/DocumentWrite/ReplaceOriginal", "s"},
    {"Warnings/FileBrowser/BatchOnlyRaw", "d"},
    {"Warnings/FileBrowser/BatchOnlyRaw/One", ""},
    {"Warnings/FileBrowser/BatchUnsupportedFile/One", "s"},
    {"Warnings/FileBrowser/BatchUnsupportedFile/Rotation/One", "s"},
    {"Warnings/FileBrowser/CantOperateOnNotAccess/One", "s"},
    {"Warnings/FileBrowser/CantOperateOnReadOnly/One", "s"},
    {"Warnings/FileBrowser/BatchUnsaved", "s"},
    {"Warnings/FileBrowser/FirstGeneration/One", "s"},
    {"Warnings/FileBrowser/NotRaw/One", "s"},
    {"Warnings/FileBrowser/TooManyToOpen", "d"},
    {"Warnings/MakeFolder/NotExists", "s"},
    {"Warnings/Preferences/", "s"},
};

// String literals in the code that begin with one of these and a "/" are keys of the table. One that ends in
// "/" or holds a placeholder stands for several keys, whose rest the code adds.
constexpr std::string_view sections[] = {
    "BatchDetail",
    "BatchDialog",
    "ColorManagementSettings",
    "ColorMode",
    "Commands",
    "DevelopmentSettings",
    "Errors",
    "ExifTag",
    "FilterBar",
    "FolderTree",
    "GPSList",
    "GPSTag",
    "InformationPanel",
    "Menu",
    "MenuThumbnail",
    "Messages",
    "ParameterPool",
    "PrintPreview",
    "ProgressDialog",
    "QuorTag",
    "RegisteredProgramsDialog",
    "RegisteredProgramsSettings",
    "SaveDialog",
    "SelectProfileDialog",
    "ShowProcessSettings",
    "Strings",
    "TiffTag",
    "TrimmingDialog",
    "WBPreset",
    "Warnings",
};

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
            for (const std::string_view section : sections) {
                const std::string start = "\"" + std::string(section) + "/";
                for (size_t at = 0; (at = code.find(start, at)) != code.npos; ++at)
                    call(code.substr(at + 1, code.find('"', at + 1) - at - 1), entry.path().filename());
            }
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
    ASSERT_EQ(table.LoadFromFile(strings), XpOK);
    int count = 0;
    ForEachKeyInCode([&](std::string key, const std::string& file) {
        if (key.ends_with('/') || key.find('%') != std::string::npos)
            key.resize(key.rfind('/', key.find('%')));
        EXPECT_TRUE(table.Exists(key.c_str())) << key << " in " << file;
        ++count;
    });
    EXPECT_GT(count, 0) << "the code asks for texts";
}

TEST(StringsTables, AskOnlyForArgumentsThatTheProgramHas)
{
    XpIniDict table;
    ASSERT_EQ(table.LoadFromFile(strings), XpOK);
    XpStringsManager manager;
    ASSERT_EQ(manager.LoadFromFile(strings), XpOK);
    ForEachText(table, "", [&](const XpString& path, const XpString& entry) {
        const XpString text = manager.GetString(path);
        EXPECT_FALSE(text.IsEmpty()) << path.c_str() << " leads nowhere: " << entry.c_str();
        if (path == "InformationPanel/DegreeFormat")
            return; // has marks of its own, which printf never sees
        std::string_view arguments;
        for (const auto& [family, ofFamily] : textArguments) {
            if (path.GetView().starts_with(family))
                arguments = ofFamily;
        }
        EXPECT_TRUE(XpPlaceholdersMatch(text.GetView(), arguments)) << path.c_str() << ": " << text.c_str();
    });
}

TEST(StringsTables, ExplainEveryResult)
{
    XpStringsManager table;
    ASSERT_EQ(table.LoadFromFile(strings), XpOK);
    const std::string codes = ReadWholeFile(LUVARA_SOURCE "/base/XpResult.h");
    const char* const categories[] = {"Generic", "File", "Thread", "", "Memory", "Ini", "DocumentRead"};
    const std::string start = "= 0x8";
    int count = 0;
    for (size_t at = 0; (at = codes.find(start, at)) != codes.npos; ++at) {
        const int code = std::stoi(codes.substr(at + start.size(), 3), nullptr, 16);
        if (code >> 8 >= int(std::size(categories)))
            continue; // colour profiles have no texts
        XpString section, number;
        section.Format("Errors/%s", categories[code >> 8]);
        number.Format("%d", code & 0x3f);
        EXPECT_FALSE(table.GetString(section, number).IsEmpty()) << std::hex << code;
        ++count;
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
