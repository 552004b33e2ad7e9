#include "BfConfiguration.h"

#include "EventLog.h"
#include "ScratchFolder.h"
#include "XpIniDict.h"
#include "XpPropertyList.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <tuple>

namespace {

BfExportParameters MakeExport()
{
    BfExportParameters settings;
    settings.SetName("Retouch");
    settings.SetPath("/usr/bin/retouch");
    settings.SetType(3);
    settings.SetColorSpace(XpColorSpaceAdobeRgb);
    settings.SetBitCount(16);
    settings.SetQuality(1);
    return settings;
}

// Gives each preference another value than its default.
void Change(BfConfiguration& configuration, const XpString& monitorProfile)
{
    configuration.SetWorkingColorSpace(XpColorSpaceAdobeRgb);
    configuration.SetUseMonitorProfile(true);
    configuration.SetMonitorProfilePath(monitorProfile);
    configuration.SetUseSIMD(false);
    configuration.SetUseOldEngine(true);
    configuration.SetUsePreDevelopment(false);
    configuration.SetUseMemoryCache(false);
    configuration.SetExportDirPath("/export");
    configuration.SetCurrentFolder("/pictures");
    configuration.SetDefaultMode(2);
    configuration.SetShowNavigator(false);
    configuration.SetGridMode(3);
    configuration.SetShowHistogram(true);
    configuration.SetTrimmingSettings({true, true, {}, 0, 0});
    configuration.AddRegisteredApplication(MakeExport());
}

auto GetPreferences(const BfConfiguration& configuration)
{
    const tagTrimmingInclinationStatus trimming = configuration.GetTrimmingSettings();
    return std::tuple(configuration.GetWorkingColorSpace(), configuration.GetUseMonitorProfile(),
                      configuration.GetMonitorProfilePath(), configuration.GetUseSIMD(),
                      configuration.GetUseOldEngine(), configuration.GetUsePreDevelopment(),
                      configuration.GetUseMemoryCache(), configuration.GetExportDirPath(),
                      configuration.GetCurrentFolder(), configuration.GetDefaultMode(),
                      configuration.GetShowNavigator(), configuration.GetGridMode(),
                      configuration.GetShowHistogram(), trimming.EnableTrimming, trimming.EnableGrid);
}

std::string GetText(XpSerialize& record)
{
    XpIniDict root;
    EXPECT_EQ(record.Save(&root), XpOK);
    return XpWritePropertyList(root);
}

class Configuration : public testing::Test
{
protected:
    Configuration()
    {
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(name);
        setenv("HOME", m_home.GetPath(), 1);
    }

    ScratchFolder m_home;
};

} // namespace

TEST_F(Configuration, IsTheSameAfterTheNextStart)
{
    const XpString file = m_home / "config.xml";
    BfConfiguration changed, configuration;
    Change(changed, m_home.Write("screen.icc", "profile"));
    ASSERT_EQ(changed.SaveToFile(file), XpOK);
    ASSERT_EQ(configuration.LoadFromFile(file), XpOK);
    EXPECT_EQ(GetText(configuration), GetText(changed));
    EXPECT_EQ(GetPreferences(configuration), GetPreferences(changed));
    ASSERT_EQ(configuration.GetRegisteredApplicationCount(), 1);
    EXPECT_EQ(configuration.GetRegisteredApplication(0)->GetPath(), "/usr/bin/retouch");
    EXPECT_EQ(configuration.GetStartViewMode(), 2);
    EXPECT_EQ(configuration.GetExportDirPath(), "/export");
}

// Each version of the program adds some preferences.
TEST_F(Configuration, TakesFilesThatLackAPreference)
{
    BfConfiguration changed;
    Change(changed, m_home.Write("screen.icc", "profile"));
    XpIniDict root;
    ASSERT_EQ(changed.Save(&root), XpOK);
    for (const XpString& key : static_cast<XpIniDict*>(root["Configuration"])->GetKeys()) {
        if (key == "RegisteredApplication_0")
            continue;
        root.RemoveAll();
        ASSERT_EQ(changed.Save(&root), XpOK);
        ASSERT_EQ(root["Configuration"]->RemoveElement(key), XpOK);
        BfConfiguration configuration;
        const std::string defaults = GetText(configuration);
        const bool isOfAList = key.Right(5) == "Count";
        EXPECT_EQ(configuration.Load(&root), isOfAList ? XpErrGeneric : XpOK) << key;
        EXPECT_EQ(GetText(configuration) == defaults, isOfAList) << key;
        EXPECT_EQ(configuration.GetShowNavigator(), isOfAList || key == "ShowNavigator") << key;

        ASSERT_EQ(root["Configuration"]->AddElement(key, XpIniNodeDict), XpOK);
        EXPECT_EQ(BfConfiguration().Load(&root), XpErrGeneric) << key << " of another kind";
    }
}

// The user sees a message, and can get back what the file held.
TEST_F(Configuration, KeepsADamagedFile)
{
    const struct
    {
        const char* name;
        const char* content; // null for a file that can't be read
        bool isReported, isReplaced, isKeptBeside;
    } cases[] = {
        {"complete", "", false, true, false},
        {"cut short", "<plist version=\"1.0\"><dict><key>Configuration</key>", true, true, true},
        {"incomplete", "<plist version=\"1.0\"><dict/></plist>", true, true, true},
        {"unreadable", nullptr, true, false, false},
    };
    for (const auto& c : cases) {
        const ScratchFolder folder;
        const XpString path = folder / "config.xml";
        BfConfiguration configuration;
        EXPECT_EQ(configuration.LoadFromFile(path), XpErrFileNotFound) << "the first start";
        ASSERT_EQ(configuration.SaveToFile(path), XpOK);
        if (!c.content) {
            std::filesystem::remove(path.c_str());
            std::filesystem::create_symlink("config.xml", path.c_str()); // no one can follow it
        } else if (*c.content) {
            folder.Write("config.xml", c.content);
        }

        EventLog log;
        BfNotificationManager manager;
        manager.AddObserver(&log);
        EXPECT_EQ(configuration.LoadFromFile(path) != XpOK, c.isReported) << c.name;
        EXPECT_EQ(log.TakeMessages().size(), size_t(c.isReported)) << c.name;

        configuration.SetGridMode(2);
        EXPECT_EQ(configuration.SaveToFile(path) == XpOK, c.isReplaced) << c.name;
        EXPECT_EQ(BfConfiguration().LoadFromFile(path) == XpOK, c.isReplaced) << c.name;
        EXPECT_EQ(ReadWholeFile(folder / "config.xml.damaged"), c.isKeptBeside ? c.content : "") << c.name;
    }
}

TEST_F(Configuration, LeavesOutWhatIsGone)
{
    BfConfiguration changed;
    Change(changed, "/gone.icc");
    changed.AddRegisteredApplication(MakeExport());
    changed.AddRegisteredApplication(MakeExport());
    changed.GetRegisteredApplication(1)->SetType(4);
    XpIniDict root;
    ASSERT_EQ(changed.Save(&root), XpOK);
    ASSERT_EQ(root["Configuration/RegisteredApplicationCount"]->SetValue(2000000000), XpOK);

    BfConfiguration configuration;
    ASSERT_EQ(configuration.Load(&root), XpOK);
    EXPECT_EQ(configuration.GetRegisteredApplicationCount(), 2);
    EXPECT_FALSE(configuration.GetUseMonitorProfile());
    EXPECT_EQ(configuration.GetMonitorProfilePath(), "/gone.icc");
}

TEST_F(Configuration, DevelopsAgainWhenTheEngineChanges)
{
    int count = 0;
    BfConfiguration configuration;
    configuration.SetRedevelop([&] { ++count; });
    configuration.SetUseOldEngine(false);
    configuration.SetUseMemoryCache(true);
    EXPECT_EQ(count, 0);
    configuration.SetUseOldEngine(true);
    configuration.SetUseMemoryCache(false);
    EXPECT_EQ(count, 2);
}

TEST_F(Configuration, ListsTheUsersSettingsFiles)
{
    const XpString folder = "Luvara/Settings/";
    BfDevelopmentParameters settings;
    settings.SetName("an old name");
    m_home.Write(folder + "evening.xml", "");
    m_home.Write(folder + "Night.xml", "");
    ASSERT_EQ(settings.SaveToFile(m_home / (folder + "evening.xml")), XpOK);
    settings.GetUserParameter()->Contrast = 7;
    ASSERT_EQ(settings.SaveToFile(m_home / (folder + "Night.xml")), XpOK);
    m_home.Write(folder + "Damaged.xml", "<plist");
    m_home.Write(folder + "notes.txt", "mine");
    BfExportParameters other;
    ASSERT_EQ(other.SaveToFile(m_home / (folder + "ExportParameter.xml")), XpOK);

    BfConfiguration configuration;
    configuration.LoadParameterPool();
    ASSERT_EQ(configuration.GetParameterPoolCount(), 2);
    EXPECT_EQ(configuration.GetParameterPoolItem(0)->GetName(), "evening");
    EXPECT_EQ(configuration.GetParameterPoolItem(1)->GetName(), "Night");
    EXPECT_EQ(configuration.GetParameterPoolItem(1)->GetUserParameter()->Contrast, 7);

    ASSERT_EQ(configuration.RemoveParameterPoolItem(0), XpOK);
    EXPECT_EQ(configuration.GetParameterPoolCount(), 1);
    EXPECT_EQ(ReadWholeFile(m_home / (folder + "evening.xml")), "");
    EXPECT_NE(ReadWholeFile(m_home / ".local/share/Trash/files/evening.xml"), "");
    configuration.LoadParameterPool();
    EXPECT_EQ(configuration.GetParameterPoolCount(), 1);
}

TEST(BfExportParameters, RefuseWhatTheyDontKnow)
{
    const struct
    {
        const char* key;
        int value;
        bool isValid;
    } cases[] = {
        {"Type", 4, false},     {"ColorSpace", 0, false}, {"ColorSpace", 4, false},
        {"Quality", -1, false}, {"BitCount", 12, true},
    };
    for (const auto& c : cases) {
        XpIniDict root;
        ASSERT_EQ(MakeExport().Save(&root), XpOK);
        ASSERT_EQ(root[XpString("ExportParameters/") + c.key]->SetValue(c.value), XpOK);
        BfExportParameters loaded;
        loaded.m_bTrimming = true;
        EXPECT_EQ(loaded.Load(&root), c.isValid ? XpOK : XpErrGeneric) << c.key << c.value;
        EXPECT_EQ(loaded.GetName(), c.isValid ? "Retouch" : "") << c.key << c.value;
        EXPECT_TRUE(loaded.m_bTrimming);
    }
}

TEST(BfExportParameters, HaveDefaultsForWhatAFileLacks)
{
    XpIniDict root;
    ASSERT_EQ(MakeExport().Save(&root), XpOK);
    ASSERT_EQ(root["ExportParameters"]->RemoveElement("BitCount"), XpOK);
    BfExportParameters loaded;
    EXPECT_EQ(loaded.Load(&root), XpOK);
    EXPECT_EQ(loaded.GetBitCount(), 8);
    EXPECT_EQ(loaded.GetQuality(), 1);
    ASSERT_EQ(root["ExportParameters"]->RemoveElement("Path"), XpOK);
    EXPECT_EQ(BfExportParameters().Load(&root), XpErrGeneric);
}
