#include "BfApplication.h"
#include "BfConfiguration.h"
#include "BfDocSummary.h"
#include "BfDocumentManager.h"
#include "BfNotificationCode.h"
#include "BfShell.h"
#include "PictureFile.h"
#include "ScratchFolder.h"
#include "SendToApplication.h"
#include "SettingsClipboard.h"
#include "SettingsTransfer.h"
#include "SingleInstance.h"
#include "WaitWithWindows.h"
#include "XpFileQueries.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QTest>
#include <gtest/gtest.h>

#include <sys/stat.h>
#include <thread>

TEST(SingleInstanceThreads, GetsTheFilesOfLaterStarts)
{
    const ScratchFolder folder;
    qputenv("XDG_RUNTIME_DIR", folder.GetPath().c_str());
    ASSERT_EQ(chmod(folder.GetPath(), 0700), 0);
    EXPECT_FALSE(SingleInstance::HandOver({"/a.jpg"}));

    SingleInstance first;
    QStringList received;
    QObject::connect(&first, &SingleInstance::FilesReceived,
                     [&](const QStringList& paths) { received << paths; });
    QStringList many;
    for (int i = 0; i < 5000; ++i)
        many << QStringLiteral("/a folder/ä, %1.jpg").arg(i);
    std::atomic<int> handedOver = -1;
    std::jthread second([&] { handedOver = SingleInstance::HandOver(many); });
    QTest::qWait(100);
    EXPECT_EQ(handedOver, -1) << "the first one is still starting";
    first.TakeFiles();
    EXPECT_TRUE(WaitWithWindows([&] { return handedOver >= 0; }));
    EXPECT_EQ(handedOver, 1);
    EXPECT_TRUE(WaitWithWindows([&] { return received == many; }));
}

TEST(SingleInstanceThreads, HoldsUpNobodyWhenItEndsAtOnce)
{
    const ScratchFolder folder;
    qputenv("XDG_RUNTIME_DIR", folder.GetPath().c_str());
    ASSERT_EQ(chmod(folder.GetPath(), 0700), 0);
    auto first = std::make_unique<SingleInstance>();
    QElapsedTimer time;
    time.start();
    std::jthread second([] { EXPECT_FALSE(SingleInstance::HandOver({"/a.jpg"})); });
    QTest::qWait(100);
    first.reset();
    second.join();
    EXPECT_LT(time.elapsed(), 5000);
}

TEST(SettingsClipboard, CarriesSettings)
{
    InstallSettingsClipboard();
    QGuiApplication::clipboard()->setText("text");
    EXPECT_FALSE(HasCopiedSettings());
    EXPECT_FALSE(GetCopiedSettings());
    BfDevelopmentParameters settings;
    settings.GetUserParameter()->Exposure = 120;
    ASSERT_EQ(CopySettings(settings), XpOK);
    EXPECT_TRUE(HasCopiedSettings());
    EXPECT_EQ(GetCopiedSettings()->GetUserParameter()->Exposure, 120);
}

TEST(SendToApplicationThreads, GivesItNewFiles)
{
    const ScratchFolder folder;
    qputenv("XDG_CACHE_HOME", (folder / "cache").c_str());
    const XpString script =
        folder.Write("an editor", "#!/bin/sh\nprintf '%s\\n' \"$@\" >\"$0.tmp\"\nmv \"$0.tmp\" \"$0.out\"\n");
    ASSERT_EQ(chmod(script, 0755), 0);
    const XpString editor =
        folder.Write("editor.desktop", "[Desktop Entry]\nType=Application\nName=Editor\nExec=\"" +
                                           std::string(script) + "\" %F\n");
    const std::vector<uint8_t> file =
        EncodeJpeg(std::vector<uint8_t>(size_t{300} * 200 * 3, 90), 300, 200, 90);
    const std::string content(reinterpret_cast<const char*>(file.data()), file.size());
    const XpString picture = folder.Write("a $(b).jpg", content);
    const XpString other = folder.Write("caf\xE9.jpg", content);

    BfCreateApplication();
    BfGetConfiguration()->SetExportDirPath(folder / "copies"); // made when the user agrees
    BfSetMessageDialog([&](int, const XpString& question) {
        return question.Find(folder / "copies") >= 0 ? BF_PROMPT_OK : BF_PROMPT_CANCEL;
    });
    BfExportParameters application;
    application.SetPath(editor);
    application.SetType(3);
    SendToApplication({other, folder / "missing.jpg", picture}, application, nullptr);
    const XpString output = script + ".out";
    EXPECT_TRUE(WaitWithWindows([&] { return XpIsFile(output); }));
    const XpString sent[] = {folder / "copies/caf\xE9.TIF", folder / "copies/a $(b).TIF"};
    EXPECT_EQ(ReadWholeFile(output), std::string(sent[0] + "\n" + sent[1] + "\n"));
    EXPECT_TRUE(XpIsFile(sent[0]) && XpIsFile(sent[1]));

    // The user rather saves the changes first.
    BfGetDocumentManager()->AddTab(std::make_shared<BfDocSummary>(picture))->m_bModified = true;
    std::string question;
    BfSetMessageDialog([&](int, const XpString& text) {
        question = text;
        return BF_PROMPT_CANCEL;
    });
    SendToApplication({other, picture}, application, nullptr);
    EXPECT_NE(question.find("not saved yet: a $(b).jpg"), std::string::npos) << question;
    EXPECT_FALSE(XpIsFile(folder / "copies/caf\xE9(1).TIF"));
    BfSetMessageDialog({});
    BfDestroyApplication();
}
