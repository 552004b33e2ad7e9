#include "XpIniDict.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpIniValues.h"
#include "XpPasteboard.h"
#include "XpPropertyList.h"
#include "XpString.h"
#include "XpUserDefaults.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <ios>
#include <iterator>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

XpResult Load(XpIniDict& root, std::string xml)
{
    XpMemoryFile data(xml.data(), int64_t(xml.size()), false);
    return root.LoadFromData(data);
}

std::string InPlist(const std::string& content)
{
    return "<plist version=\"1.0\">" + content + "</plist>";
}

void AddString(XpIniDict& root, const char* key, const XpString& text)
{
    ASSERT_EQ(root.AddElement(key, XpIniNodeString, reinterpret_cast<uintptr_t>(text.c_str())), XpOK);
}

// Not valid as UTF-8, as the path of a file from an old disc may be.
constexpr const char* oddText = "img\xff\x01\xed\xa0\x80\xef\xbf\xbd\x46\x43.kt2";

void Fill(XpIniDict& root)
{
    ASSERT_EQ(root.AddElement("yes", XpIniNodeBool, 1), XpOK);
    ASSERT_EQ(root.AddElement("one", XpIniNodeInt, 1), XpOK);
    ASSERT_EQ(root.AddElement("large", XpIniNodeInt, uint64_t(INT64_MIN)), XpOK);
    ASSERT_EQ(root.AddElement("list", XpIniNodeArray), XpOK);
    ASSERT_EQ(root.AddElement("list/-1", XpIniNodeReal), XpOK);
    ASSERT_EQ(root["list/0"]->SetValue(0.1), XpOK);
    ASSERT_EQ(root.AddElement("list/-1", XpIniNodeReal), XpOK);
    ASSERT_EQ(root["list/1"]->SetValue(-1234567.5), XpOK);
    ASSERT_EQ(root.AddElement("empty", XpIniNodeDict), XpOK);
    AddString(root, "text", " <a & b>\r\n\t\"\xc3\xa9\" ]]> ");
    AddString(root, "odd", oddText);
    ASSERT_EQ(root.AddElement("date", XpIniNodeDate), XpOK);
    ASSERT_EQ(static_cast<XpIniDate*>(root["date"])->SetValue(XpDateTime(4102444800)), XpOK);
    ASSERT_EQ(root.AddElement("nothing", XpIniNodeMemChunk), XpOK);
    ASSERT_EQ(root.AddElement("bytes", XpIniNodeMemChunk), XpOK);
    std::string bytes;
    for (int i = 0; i < 256; ++i)
        bytes += char(i);
    XpMemoryFile data(bytes.data(), 256, false);
    ASSERT_EQ(static_cast<XpIniMemChunk*>(root["bytes"])->SetValue(data), XpOK);
}

void ExpectFilled(const XpIniDict& root)
{
    EXPECT_EQ(root.GetSize(), 10);
    EXPECT_EQ(root["yes"]->GetIniNodeType(), XpIniNodeBool);
    EXPECT_EQ(root["one"]->GetIniNodeType(), XpIniNodeInt);
    int64_t large = 0;
    EXPECT_EQ(root["large"]->GetValue(&large), XpOK);
    EXPECT_EQ(large, INT64_MIN);
    double real = 0;
    EXPECT_EQ(root["list/0"]->GetValue(&real), XpOK);
    EXPECT_EQ(real, double(0.1f));
    EXPECT_EQ(root["list/1"]->GetValue(&real), XpOK);
    EXPECT_EQ(real, -1234567.5);
    XpString text;
    EXPECT_EQ(root["text"]->GetValue(&text), XpOK);
    EXPECT_STREQ(text, " <a & b>\r\n\t\"\xc3\xa9\" ]]> ");
    EXPECT_EQ(root["odd"]->GetValue(&text), XpOK);
    EXPECT_STREQ(text, oddText);
    XpDateTime date;
    EXPECT_EQ(root["date"]->GetValue(&date), XpOK);
    EXPECT_EQ(date.ToTime_t(), 4102444800);
    XpMemoryFile bytes;
    EXPECT_EQ(root["nothing"]->GetValue(&bytes), XpOK);
    EXPECT_EQ(bytes.GetSize(), 0);
    EXPECT_EQ(root["bytes"]->GetValue(&bytes), XpOK);
    ASSERT_EQ(bytes.GetSize(), 256);
    for (int i = 0; i < 256; ++i)
        ASSERT_EQ(uint8_t(bytes.GetBuffer()[i]), i);
}

// A tree large enough for a save to take a while, all of one number.
void FillWithNumber(XpIniDict& root, int number)
{
    XpString key;
    for (int i = 0; i < 2000; ++i) {
        key.Format("key %d", i);
        ASSERT_EQ(root.AddElement(key, XpIniNodeInt, number), XpOK);
    }
}

} // namespace

TEST(XpPropertyList, DoesNotWaitForAPipeInItsPlace)
{
    const ScratchFolder folder;
    const XpString path = folder / "Defaults.xml";
    ASSERT_EQ(mkfifo(path, 0600), 0); // nobody ever writes into it
    EXPECT_EQ(XpIniDict().LoadFromFile(path), XpErrFileRead);
    EXPECT_FALSE(XpUserDefaults(path).Exists("a"));
}

TEST(XpPropertyList, FilesKeepEveryKindOfValue)
{
    const ScratchFolder folder;
    const XpString path = folder / "settings.xml";
    XpIniDict saved;
    Fill(saved);
    ASSERT_EQ(saved.SaveToFile(path), XpOK);
    XpIniDict loaded;
    ASSERT_EQ(loaded.LoadFromFile(path), XpOK);
    ExpectFilled(loaded);
    ASSERT_EQ(loaded.SaveToFile(path), XpOK);
    ASSERT_EQ(loaded.LoadFromFile(path), XpOK);
    ExpectFilled(loaded);
}

TEST(XpPropertyList, AnotherReaderAgrees)
{
    const ScratchFolder folder;
    XpIniDict root;
    Fill(root);
    ASSERT_EQ(root.SaveToFile(folder / "settings.xml"), XpOK);
    const XpString script = folder.Write("check.py", R"(
import datetime, plistlib, sys
root = plistlib.load(open(sys.argv[1], "rb"))
assert root["yes"] is True and root["one"] == 1 and root["one"] is not True
assert root["large"] == -2**63 and root["empty"] == {} and root["nothing"] == b""
assert root["list"] == [0.10000000149011612, -1234567.5]
assert root["text"] == " <a & b>\r\n\t\"\u00e9\" ]]> "
assert root["bytes"] == bytes(range(256))
assert root["date"] == datetime.datetime(2100, 1, 1)
)");
    EXPECT_EQ(std::system("python3 " + script + " " + (folder / "settings.xml")), 0);
}

// Files from old discs and archives have such names.
TEST(XpPropertyList, KeepsOddKeysApart)
{
    const char* const keys[] = {"M\xfcller",
                                "M\xf6ller",
                                "M\xef\xbf\xbdller",
                                "M\xef\xbf\xbd\x46\x43ller",
                                "\x01",
                                "\x02",
                                "\xc3",
                                "\xc3\xbc",
                                "\xef\xbf",
                                "&\xff",
                                "\xf5\x80\x80\x80",
                                "\xfa\x97\xb2\xb6"};
    const ScratchFolder folder;
    const XpString path = folder / "keys.xml";
    XpIniDict root;
    for (const char* const key : keys)
        ASSERT_EQ(root.AddElement(key, XpIniNodeBool, true), XpOK);
    ASSERT_EQ(root.SaveToFile(path), XpOK);
    XpIniDict read;
    ASSERT_EQ(read.LoadFromFile(path), XpOK);
    for (const char* const key : keys)
        EXPECT_TRUE(read[key]) << key;
    const XpString script = folder.Write("check.py", R"(
import plistlib, sys
root = plistlib.load(open(sys.argv[1], "rb"))
assert len(root) == 12 and "\u00fc" in root
)");
    EXPECT_EQ(std::system("python3 " + script + " " + path), 0);
}

TEST(XpPropertyList, ReadsWhatOthersWrite)
{
    XpIniDict root;
    ASSERT_EQ(
        Load(root,
             "\xef\xbb\xbf<?xml version=\"1.0\" encoding=\"UTF-8\"?><!DOCTYPE plist SYSTEM \"file:///x\">"
             "<!-- c --><plist><dict><key>a</key><integer> 0x1F\n</integer><key>a</key><integer>+2</integer>"
             "<key>t</key><string>x<![CDATA[<&]]>&#65;&amp;\xef\xbf\xbdller</string>"
             "<key>r</key><real>1e3</real><key>tiny</key><real>1e-60</real>"
             "<key>d</key><date>2006-03-04T05:06:07.9Z</date><key>b</key><data>\n\tAA EC\n</data>"
             "<key>s</key><string/><key>e</key><array/></dict></plist>"),
        XpOK);
    xpint32 number = 0;
    EXPECT_EQ(root["a"]->GetValue(&number), XpOK);
    EXPECT_EQ(number, 2); // the last of a repeated key
    XpString text;
    EXPECT_EQ(root["t"]->GetValue(&text), XpOK);
    EXPECT_STREQ(text, "x<&A&\xef\xbf\xbdller"); // a mark without digits stands for itself
    XpDateTime date;
    EXPECT_EQ(root["d"]->GetValue(&date), XpOK);
    EXPECT_EQ(date.ToTime_t(), 1141448767);
    XpMemoryFile bytes;
    EXPECT_EQ(root["b"]->GetValue(&bytes), XpOK);
    EXPECT_EQ(bytes.GetSize(), 3);
    EXPECT_EQ(root.GetSize(), 8);
}

TEST(XpPropertyList, ReadsAllButANumberOutOfRange)
{
    for (const char* number : {"<real>1e400</real>", "<integer>99999999999999999999</integer>"}) {
        XpIniDict root;
        ASSERT_EQ(Load(root, InPlist("<dict><key>a</key>" + std::string(number) + "<key>b</key><array>" +
                                     number + "<integer>2</integer></array></dict>")),
                  XpOK);
        xpint32 value = 0;
        double real = 0;
        EXPECT_EQ(root["a"], nullptr);
        EXPECT_NE(root["b/0"]->GetValue(&value), XpOK);
        EXPECT_NE(root["b/0"]->GetValue(&real), XpOK);
        EXPECT_EQ(root["b/1"]->GetValue(&value), XpOK);
        EXPECT_EQ(value, 2);
    }
}

TEST(XpPropertyList, RefusesHostileFiles)
{
    std::string deep, deepEnd;
    for (int i = 0; i < 100000; ++i) {
        deep += "<array>";
        deepEnd += "</array>";
    }
    const std::string good = "<key>x</key><true/>";
    const std::pair<const char*, std::string> cases[] = {
        {"nothing", ""},
        {"no XML", "a text"},
        {"no value", InPlist("")},
        {"an array", InPlist("<array/>")},
        {"a text", InPlist("<string>x</string>")},
        {"two values", InPlist("<dict/><dict/>")},
        {"no key", InPlist("<dict>" + good + "<true/></dict>")},
        {"no value for a key", InPlist("<dict>" + good + "<key>y</key></dict>")},
        {"two keys", InPlist("<dict>" + good + "<key>y</key><key>z</key><true/></dict>")},
        {"unknown value", InPlist("<dict>" + good + "<key>y</key><blob/></dict>")},
        {"value inside a text", InPlist("<dict>" + good + "<key>y</key><string><true/></string></dict>")},
        {"no number", InPlist("<dict>" + good + "<key>y</key><real>0,5</real></dict>")},
        {"no date", InPlist("<dict>" + good + "<key>y</key><date>today</date></dict>")},
        {"endless nesting", InPlist("<dict>" + good + "<key>y</key>" + deep + deepEnd + "</dict>")},
        {"entity", "<!DOCTYPE plist [<!ENTITY a \"bomb\">]>" + InPlist("<dict>" + good + "</dict>")},
        {"external entity", "<!DOCTYPE plist [<!ENTITY a SYSTEM \"/etc/passwd\">]>" +
                                InPlist("<dict><key>y</key><string>&a;</string></dict>")},
        {"unknown entity", "<!DOCTYPE plist SYSTEM \"x\">" +
                               InPlist("<dict>" + good + "<key>y</key><string>&a;</string></dict>")},
    };
    for (const auto& [name, xml] : cases) {
        XpIniDict root;
        ASSERT_EQ(root.AddElement("old", XpIniNodeBool), XpOK);
        EXPECT_EQ(Load(root, xml), XpErrIniLoad) << name;
        EXPECT_EQ(root.GetSize(), 0) << name;
    }
    const std::string whole = InPlist("<dict>" + good + "</dict>");
    for (size_t length = 0; length < whole.size(); ++length) {
        XpIniDict root;
        EXPECT_EQ(Load(root, whole.substr(0, length)), XpErrIniLoad) << length;
    }
    XpIniDict root;
    EXPECT_EQ(Load(root, InPlist("<dict>" + good + "<key>a/b</key><true/></dict>")), XpErrIniNotFound);
    EXPECT_EQ(root.GetSize(), 1);
    EXPECT_EQ(
        Load(root, InPlist("<dict><key>a</key><array/><key>a/-1</key><dict>" + good + "</dict></dict>")),
        XpErrIniNotFound);
}

// Some versions of the parser read a long comment from its start again with each part.
TEST(XpPropertyList, IsReadInFewParts)
{
    struct File : XpMemoryFile
    {
        using XpMemoryFile::XpMemoryFile;
        XpResult Read(void* buffer, int64_t length, int64_t* count) override
        {
            ++parts;
            return XpMemoryFile::Read(buffer, length, count);
        }
        int parts = 0;
    };
    std::string xml = InPlist("<!--" + std::string(10 << 20, ' ') + "--><dict/>");
    File file(xml.data(), int64_t(xml.size()), false);
    XpIniDict root;
    EXPECT_EQ(root.LoadFromData(file), XpOK);
    EXPECT_LT(file.parts, 10);
}

// Otherwise a label file of 100 MB, which may come from anybody, would be written as several GB.
TEST(XpPropertyList, StaysShortWhenItIsDeep)
{
    std::string list = "<true/>";
    for (int i = 0; i < 150; ++i)
        list = "<array>" + list + "</array>";
    for (int i = 0; i < 1000; ++i)
        list.insert(list.find("<true/>"), "<true/>");
    XpIniDict root;
    ASSERT_EQ(Load(root, InPlist("<dict><key>a</key>" + list + "</dict>")), XpOK);
    EXPECT_LT(XpWritePropertyList(root).size(), 2 * list.size());
}

TEST(XpPropertyList, NamesTheReasonOfAFailure)
{
    const ScratchFolder folder;
    XpIniDict root;
    EXPECT_EQ(root.LoadFromFile(folder / "missing.xml"), XpErrFileNotFound);
    EXPECT_EQ(root.LoadFromFile(folder.Write("text.xml", "no list")), XpErrIniLoad);
    EXPECT_EQ(root.LoadFromFile("/proc/self/mem"), XpErrFileRead); // as a failing disk
    // Reading millions of entries could take minutes, and one inside the other more memory than there is.
    EXPECT_EQ(root.LoadFromFile(folder.Write("long.xml", InPlist("<dict/>") + std::string(2 << 20, ' '))),
              XpErrIniLoad);
    const XpResult result = root.SaveToFile(folder / "no folder/settings.xml");
    EXPECT_EQ(result >> 8, XpErrFile >> 8) << std::hex << result;
    EXPECT_FALSE(std::filesystem::exists((folder / "no folder").c_str()));
}

TEST(XpPropertyList, FullDiskLeavesTheOldSettings)
{
    const ScratchFolder folder;
    const XpString path = folder / "settings.xml";
    XpIniDict old;
    Fill(old);
    ASSERT_EQ(old.SaveToFile(path), XpOK);
    ChildProcess child([&] {
        ChildProcess::LimitFileSize(20000);
        XpIniDict large;
        FillWithNumber(large, 1);
        return int(large.SaveToFile(path));
    });
    EXPECT_EQ(child.Wait(), XpErrIni);
    XpIniDict loaded;
    ASSERT_EQ(loaded.LoadFromFile(path), XpOK);
    ExpectFilled(loaded);
    using Iterator = std::filesystem::directory_iterator;
    EXPECT_EQ(std::distance(Iterator(folder.GetPath().c_str()), Iterator()), 1); // no leftovers
}

TEST(XpPropertyList, SavesThroughALinkInAReadOnlyFolder)
{
    const ScratchFolder folder;
    const XpString real = folder.Write("real/settings.xml", "");
    const XpString link = folder / "links/settings.xml";
    std::filesystem::create_directory((folder / "links").c_str());
    ASSERT_EQ(symlink(real, link), 0);
    ASSERT_EQ(chmod(folder / "real", 0777), 0);
    ASSERT_EQ(chmod(folder / "links", 0555), 0);
    ChildProcess child([&] {
        ChildProcess::GiveUpRoot();
        XpIniDict root;
        Fill(root);
        return int(root.SaveToFile(link));
    });
    EXPECT_EQ(child.Wait(), XpOK);
    EXPECT_TRUE(std::filesystem::is_symlink(link.c_str()));
    XpIniDict loaded;
    ASSERT_EQ(loaded.LoadFromFile(real), XpOK);
    ExpectFilled(loaded);
}

TEST(XpPropertyList, KillAtAnyMomentLeavesWholeSettings)
{
    const ScratchFolder folder;
    const XpString path = folder / "settings.xml";
    XpIniDict first;
    FillWithNumber(first, 0);
    ASSERT_EQ(first.SaveToFile(path), XpOK);
    for (int i = 0; i < 20; ++i) {
        ChildProcess child([&] {
            for (int number = 1;; ++number) {
                XpIniDict root;
                FillWithNumber(root, number);
                if (root.SaveToFile(path) != XpOK)
                    return 1;
            }
        });
        std::this_thread::sleep_for(std::chrono::microseconds(3000 + 997 * i));
        child.Kill();
        XpIniDict loaded;
        ASSERT_EQ(loaded.LoadFromFile(path), XpOK);
        ASSERT_EQ(loaded.GetSize(), 2000);
        xpint32 begin = -1, end = -2;
        EXPECT_EQ(loaded["key 0"]->GetValue(&begin), XpOK);
        EXPECT_EQ(loaded["key 1999"]->GetValue(&end), XpOK);
        EXPECT_EQ(begin, end);
    }
}

TEST(XpPropertyList, DecimalCommaOfTheUserStaysOutOfFiles)
{
    const ScratchFolder folder;
    const XpString source = folder.Write("source", "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \".\"\n"
                                                   "grouping 3;3\nEND LC_NUMERIC\n");
    // localedef warns about the categories that are not there, also in its exit status.
    (void)!std::system("localedef -c -i " + source + " " + (folder / "comma") + " >/dev/null 2>&1");
    ChildProcess child([&] {
        setenv("LOCPATH", folder.GetPath(), 1);
        char text[8];
        if (!std::setlocale(LC_NUMERIC, "comma") || std::snprintf(text, sizeof text, "%.1f", 0.5) != 3 ||
            std::string_view(text) != "0,5")
            return 1;
        XpString formatted;
        formatted.Format("%.2f", 1234.5);
        if (formatted != "1234.50")
            return 2;
        XpIniDict root;
        Fill(root);
        if (root.SaveToFile(folder / "settings.xml") != XpOK ||
            root.LoadFromFile(folder / "settings.xml") != XpOK)
            return 3;
        ExpectFilled(root);
        return testing::Test::HasFailure() ? 4 : 0;
    });
    EXPECT_EQ(child.Wait(), 0);
    XpIniDict root;
    ASSERT_EQ(root.LoadFromFile(folder / "settings.xml"), XpOK);
    ExpectFilled(root);
}

TEST(XpPropertyList, TravelsOnTheClipboard)
{
    const XpPasteboard before = XpGetPasteboard();
    XpString offered;
    std::string content;
    XpGetPasteboard() = {[&](const XpString& type, XpMemoryFile& data) {
                             offered = type;
                             content.assign(data.GetBuffer(), data.GetSize());
                         },
                         [&](const XpString& type, XpMemoryFile& data) {
                             return type == offered && data.Write(content.data(), content.size()) == XpOK;
                         }};
    XpIniDict root;
    Fill(root);
    EXPECT_EQ(root.CopyToPasteboard("settings"), XpOK);
    XpIniDict pasted;
    ASSERT_EQ(pasted.AddElement("old", XpIniNodeBool), XpOK);
    EXPECT_EQ(pasted.PasteFromPasteboard("pictures"), XpErrGeneric);
    EXPECT_EQ(pasted.GetSize(), 1);
    EXPECT_EQ(pasted.PasteFromPasteboard("settings"), XpOK);
    ExpectFilled(pasted);
    XpGetPasteboard() = before;
}
