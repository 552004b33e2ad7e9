#include "ChildProcess.h"
#include "IVmSaveCallback.h"
#include "OpenedFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "WriterResult.h"
#include "XpImageIoKTF_RAW.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>
#include <sys/stat.h>
#include <thread>
#include <tuple>
#include <unistd.h>
#include <vector>

using namespace quor_velmic;

// Whatever happens while a raw file is saved: the photographer has the old one or the complete new one.

namespace {

RawFile CameraFile()
{
    RawFileOptions options;
    options.width = 640;
    options.height = 480;
    RawFile raw(options);
    raw.MakeRewritable();
    // Small previews make for quick saves.
    raw.makerNote.Set(0xB02C, TagType::Long, {96, 128});
    return raw;
}

// Saves the file with one more version than before.
int SaveWithNewVersion(const XpString& path, IVmSaveCallback* callback = nullptr)
{
    const OpenedFile file(path);
    if (file.Image().AddVersion(VmUserParameter()))
        return -1;
    return file.SaveTo(path, callback);
}

class AtProgress : public IVmSaveCallback
{
public:
    explicit AtProgress(std::function<bool(double)> answer) : m_answer(std::move(answer)) {}
    bool OnProgressSaving(double fraction) override { return m_answer(fraction); }

private:
    std::function<bool(double)> m_answer;
};

// Saves a picture from a card. The file there loses its end when this fraction of the save is done.
int SaveFromFailingCard(const XpString& path, double failsAt)
{
    const ScratchFolder card;
    const XpString source = card.Write("b.pnx", ReadWholeFile(path));
    const OpenedFile file(source);
    const auto fail = [&](double fraction) { return fraction < failsAt || truncate(source, 300000) == 0; };
    AtProgress callback(fail);
    return fail(0) ? SaveAsPnx(path.c_str(), source.c_str(), "Luvara", &file.Image(), &callback) : -1;
}

} // namespace

TEST(SafeSaving, KeepsTheOldFileWhenSavingFails)
{
    constexpr int samples = 640 * 480 * 2;
    struct Case
    {
        const char* name;
        int result;
        std::function<void(RawFile&)> change = [](RawFile&) {};
        std::function<int(const XpString&)> save = [](const XpString& path) {
            return SaveWithNewVersion(path);
        };
    };
    const auto onFullDisk = [](int64_t room) {
        return [room](const XpString& path) {
            ChildProcess::LimitFileSize(room);
            return SaveWithNewVersion(path);
        };
    };
    const auto stoppedAt = [](double fraction) {
        return [fraction](const XpString& path) {
            AtProgress callback([fraction](double done) { return done < fraction; });
            return SaveWithNewVersion(path, &callback);
        };
    };
    const auto inFolder = [](mode_t permissions) {
        return [permissions](const XpString& path) {
            const std::string folder(path.c_str(), path.ReverseFind('/'));
            chmod(folder.c_str(), permissions);
            ChildProcess::GiveUpRoot();
            return SaveWithNewVersion(path);
        };
    };
    std::vector<Case> cases = {
        {"no room at all", WriterNotWritten, {}, onFullDisk(0)},
        {"no room for the header", WriterNotWritten, {}, onFullDisk(300000)},
        {"no room for the samples", WriterNotWritten, {}, onFullDisk(576032 + samples / 2)},
        {"no room for the versions", WriterNotWritten, {}, onFullDisk(576032 + samples + 100)},
        {"folder that nobody may write to", WriterNotWritten, {}, inFolder(0555)},
        {"cancelled at once", WriterNotDeveloped, {}, stoppedAt(0)},
        {"cancelled while developing", WriterNotDeveloped, {}, stoppedAt(0.5)},
        {"cancelled at the end", WriterNotDeveloped, {}, stoppedAt(1)},
        {"source that ends early",
         WriterFailed,
         {},
         [](const XpString& path) { return SaveFromFailingCard(path, 0); }},
        {"maker note too long for the new file", WriterFailed,
         [](RawFile& raw) { raw.makerNote.Set(0x9400, TagType::Byte, std::vector<int64_t>(50000)); }},
        {"big-endian file", WriterFailed,
         [](RawFile& raw) {
             RawFileOptions options;
             options.bigEndian = true;
             raw = RawFile(options);
             raw.MakeRewritable();
         }},
        {"image without versions",
         WriterFailed,
         {},
         [](const XpString& path) {
             const OpenedFile file(path);
             while (file.Image().GetVersionCount() > 0)
                 file.Image().RemoveVersion(0);
             return file.SaveTo(path);
         }},
        {"target without a folder",
         WriterNotWritten,
         {},
         [](const XpString& path) {
             return SaveAsPnx("a.pnx", path.c_str(), "Luvara", &OpenedFile(path).Image(), nullptr);
         }},
        {"no image",
         WriterFailed,
         {},
         [](const XpString& path) {
             return SaveAsPnx(path.c_str(), path.c_str(), "Luvara", nullptr, nullptr);
         }},
        {"developed by an engine that isn't there",
         WriterNotDeveloped,
         {},
         [](const XpString& path) {
             TerminateEngine();
             return SaveWithNewVersion(path);
         }},
    };
    // In such a folder, everybody may make files, but not replace somebody else's.
    const bool isRoot = geteuid() == 0;
    if (isRoot)
        cases.push_back({"name that can't be taken", WriterNotWritten, {}, inFolder(01777)});
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const ScratchFolder folder;
        const XpString path = folder / "a.pnx";
        RawFile raw = CameraFile();
        if (c.change)
            c.change(raw);
        ASSERT_TRUE(raw.Save(path.c_str()));
        const std::string before = ReadWholeFile(path);
        ChildProcess saving([&] { return InitializeEngine() == 0 ? c.save(path) : -1; });
        EXPECT_EQ(saving.Wait(), c.result);
        EXPECT_TRUE(ReadWholeFile(path) == before);
        EXPECT_EQ(folder.List(), "a.pnx ");
    }
    if (!isRoot)
        GTEST_SKIP() << "all passed but one: only root can make somebody else's file";
}

// The samples are copied while the versions develop: maybe before the card fails, maybe not.
TEST(SafeSaving, TakesAllSamplesFromAFailingCardOrKeepsTheOldFile)
{
    for (const double failsAt : {0.01, 0.5}) {
        const ScratchFolder folder;
        const XpString path = folder / "a.pnx";
        ASSERT_TRUE(CameraFile().Save(path.c_str()));
        const std::string before = ReadWholeFile(path);
        const auto readSamples = [&] {
            return ReadWholeFile(path).substr(OpenedFile(path).Image().GetRawOffset(), 640 * 480 * 2);
        };
        const std::string samples = readSamples();
        ChildProcess saving(
            [&] { return InitializeEngine() == 0 ? SaveFromFailingCard(path, failsAt) : -1; });
        const int result = saving.Wait();
        EXPECT_TRUE(result == WriterDone || result == WriterFailed) << result;
        EXPECT_EQ(ReadWholeFile(path) == before, result != WriterDone);
        EXPECT_TRUE(readSamples() == samples);
        EXPECT_EQ(folder.List(), "a.pnx ");
    }
}

// The stars may be given on another computer, or in the browser of this one.
TEST(SafeSaving, KeepsStarsThatAreGivenMeanwhile)
{
    const auto rate = [](const XpString& path) {
        return XpImageIoKTF_RAW(XpFileTypePNX).SetRating(path, 3) == XpOK;
    };
    const std::tuple<const char*, std::function<bool(const XpString&)>, uint32_t> cases[] = {
        {"in place", rate, 3},
        {"in a new file",
         [&](const XpString& path) {
             const XpString copy = path + ".copy";
             std::filesystem::copy_file(path.c_str(), copy.c_str());
             return rate(copy) && rename(copy, path) == 0;
         },
         3},
        {"nowhere: the old file has gone", [](const XpString& path) { return unlink(path) == 0; }, 1},
    };
    for (const auto& [name, change, stars] : cases)
        for (const char* target : {"a.pnx", "b.pnx"}) {
            SCOPED_TRACE(testing::Message() << name << ", saved as " << target);
            const ScratchFolder folder;
            const XpString path = folder / "a.pnx";
            RawFile raw = CameraFile();
            raw.makerNote.Set(0x2002, TagType::Long, {1});
            ASSERT_TRUE(raw.Save(path.c_str()));
            ChildProcess saving([&] {
                AtProgress callback([&](double fraction) { return fraction < 1 || change(path); });
                return InitializeEngine() ? -1
                                          : SaveAsPnx((folder / target).c_str(), path.c_str(), "Luvara",
                                                      &OpenedFile(path).Image(), &callback);
            });
            EXPECT_EQ(saving.Wait(), WriterDone);
            uint32_t found = 0;
            EXPECT_EQ(XpImageIoKTF_RAW(XpFileTypePNX).GetRating(folder / target, &found), XpOK);
            EXPECT_EQ(found, stars);
        }
}

TEST(SafeSaving, HidesAPrivatePictureFromOthers)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.pnx";
    ASSERT_TRUE(CameraFile().Save(path.c_str()));
    ASSERT_EQ(chmod(path, 0600), 0);
    const auto permissions = [](const XpString& file) {
        struct stat status = {};
        return stat(file, &status) == 0 ? status.st_mode & 0777 : 0;
    };
    ChildProcess saving([&] {
        umask(0);
        AtProgress callback([&](double) {
            return std::ranges::all_of(
                std::filesystem::directory_iterator(folder.GetPath().c_str()),
                [&](const auto& entry) { return permissions(entry.path().c_str()) == 0600; });
        });
        return InitializeEngine() ? -1 : SaveWithNewVersion(path, &callback);
    });
    EXPECT_EQ(saving.Wait(), WriterDone);
    EXPECT_EQ(permissions(path), 0600U);
}

TEST(SafeSaving, LeavesACompleteFileWhenKilled)
{
    const ScratchFolder folder;
    const XpString path = folder / "a.pnx";
    RawFile raw = CameraFile();
    ASSERT_TRUE(raw.Save(path.c_str()));
    const std::string samples =
        ReadWholeFile(path).substr(OpenedFile(path).Image().GetRawOffset(), 640 * 480 * 2);
    const auto saveOnce = [&path] { return InitializeEngine() ? -1 : SaveWithNewVersion(path); };
    const auto start = std::chrono::steady_clock::now();
    ASSERT_EQ(ChildProcess(saveOnce).Wait(), 0);
    const auto duration = std::chrono::steady_clock::now() - start;

    constexpr int moments = 10;
    int versions = 3;
    for (int i = 0; i < moments; ++i) {
        ChildProcess saving(saveOnce);
        std::this_thread::sleep_for(duration * i / moments);
        saving.Kill();
        const OpenedFile file(path);
        const VmPNX& image = file.Image();
        EXPECT_EQ(ReadWholeFile(path).substr(image.GetRawOffset(), image.GetRawLength()), samples);
        EXPECT_TRUE(image.GetVersionCount() == versions || image.GetVersionCount() == versions + 1);
        versions = image.GetVersionCount();
    }
}
