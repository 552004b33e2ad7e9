#include "BcLabelInfo.h"

#include "BfStringsManager.h"
#include "ChildProcess.h"
#include "Descriptor.h"
#include "EventLog.h"
#include "Hang.h"
#include "Labels.h"
#include "Photographer.h"
#include "PictureFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "WaitFor.h"
#include "XpImageIo.h"
#include "XpWriterLock.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <iterator>
#include <linux/magic.h>
#include <list>
#include <memory>
#include <optional>
#include <sstream>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// Whoever asks for this file waits, as on a server that doesn't answer.
std::atomic<const char*> unknownFile = nullptr;
// Asking for this file fails, as when a server has a fault.
std::atomic<const char*> failingFile = nullptr;
// Makes each volume look like that of a live system, where folders can't be told apart by their numbers.
std::atomic<bool> isLiveSystem = false;
// Makes each volume look like a memory card, which knows files by their names, sizes and dates only.
std::atomic<bool> isMemoryCard = false;
// Makes each volume look like a share whose server moves an open file aside before it replaces it.
std::atomic<bool> isSmbServer = false;

// Returns a picture of this camera. All pictures are taken in the same second.
std::string MakeJpeg(int grey, const char* camera, const char* subSecond = "")
{
    if (!subSecond) { // the picture doesn't say when it was taken
        const std::vector<uint8_t> jpeg = EncodeJpeg(std::vector<uint8_t>(size_t(64 * 64 * 3), uint8_t(grey)),
                                                     64, 64, 90, {.model = camera, .dateTime = ""});
        return {jpeg.begin(), jpeg.end()};
    }
    const std::vector<uint8_t> jpeg = EncodeJpeg(std::vector<uint8_t>(size_t(64 * 64 * 3), uint8_t(grey)), 64,
                                                 64, 90, {.model = camera, .subSecond = subSecond});
    return {jpeg.begin(), jpeg.end()};
}

// Returns a raw file that has a place for stars.
std::string MakeRaw(bool hasNewSettings, int height = 48)
{
    constexpr uint16_t tagRating = 0x2002;
    RawFile file(MakeVariedOptions(64, height));
    file.MakeRewritable();
    file.makerNote.Set(tagRating, TagType::Long, {0});
    if (hasNewSettings)
        for (const char* name : {"A", "B"})
            file.AddVersion(name, "2024:09:21 17:42:08");
    const std::vector<uint8_t> bytes = file.Bytes();
    return {bytes.begin(), bytes.end()};
}

// The settings folder of the user, in which the program remembers folders with pictures.
struct Settings
{
    Settings()
    {
        setenv("XDG_CONFIG_HOME", folder.GetPath(), 1);
        (void)strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
    }
    ~Settings() { unsetenv("XDG_CONFIG_HOME"); }

    const ScratchFolder folder;
    BfStringsManager strings;
};

// Files on real disks. The program is told of changes as by the grid.
class RealWorld : public PictureWorld
{
public:
    RealWorld(BcLabelInfo& labels, const std::vector<std::string>& volumes)
        : m_labels(labels), m_volumes(volumes)
    {
        UseNextVolume();
    }
    ~RealWorld() override { m_labels.Close(); }

    void Write(const std::string& name, const Shot& shot, bool isNewFile, bool keepsDate) override
    {
        const fs::path path = GetPath(name);
        const fs::path written = isNewFile ? GetPath("out/new") : path;
        const bool isDateKept = keepsDate && fs::exists(path);
        const auto date = isDateKept ? fs::last_write_time(path) : fs::file_time_type();
        std::ofstream(written, std::ios::binary) << Encode(shot);
        if (isDateKept)
            fs::last_write_time(written, date);
        if (isNewFile)
            fs::rename(written, path);
        Wait({name});
    }
    void Rename(const std::string& from, const std::string& to) override
    {
        fs::rename(GetPath(from), GetPath(to));
        Wait({from, to});
    }
    void Copy(const std::string& from, const std::string& to, bool keepsDate) override
    {
        fs::copy(GetPath(from), GetPath(to));
        if (keepsDate)
            fs::last_write_time(GetPath(to), fs::last_write_time(GetPath(from)));
        Wait({to});
    }
    void Remove(const std::string& name) override
    {
        fs::remove(GetPath(name));
        Wait({name});
    }
    void CopyFolder() override
    {
        const std::unique_ptr<ScratchFolder> former = std::move(m_folder);
        UseNextVolume();
        CopyFilesFrom(*former);
    }
    void TakeAlong() override
    {
        m_home = std::move(m_folder);
        UseNextVolume();
        CopyFilesFrom(*m_home);
    }
    void CopyBack() override
    {
        const std::unique_ptr<ScratchFolder> copy = std::exchange(m_folder, std::move(m_home));
        ProbeVolume();
        CopyFilesFrom(*copy);
    }
    // Shifts only the dates of writing. Births stay, as on a share.
    void MountInOtherTimeZone(int hours) override
    {
        m_labels.Close();
        for (const fs::directory_entry& entry : fs::directory_iterator(m_folder->GetPath().c_str()))
            if (entry.is_regular_file())
                fs::last_write_time(entry, entry.last_write_time() + std::chrono::hours(hours));
    }
    void SetClock(int) override {} // other programs need the computer's clock
    bool KeepsBirths() const override { return m_probe.born; }
    bool KeepsNumbers() const override { return XpKeepsFileNumbers(m_folder->GetPath()); }

    void Look() override
    {
        m_labels.Follow(m_folder->GetPath(), std::exchange(m_changed, {}));
        Wait({});
    }
    void Glance() override
    {
        std::stop_source stop;
        stop.request_stop();
        m_labels.Follow(m_folder->GetPath(), std::exchange(m_changed, {}), stop.get_token());
    }
    void Restart() override { m_labels.Close(); }
    void GiveStars(const std::string& name, int stars) override
    {
        m_labels.SetRate(GetPath(name).c_str(), xpint8u(stars));
        EXPECT_EQ(m_labels.Save(m_folder->GetPath()), XpOK);
        Wait({});
    }
    void GiveColor(const std::string& name, int color) override
    {
        m_labels.SetColors(GetPath(name).c_str(), xpint8u(color), BcAllLabelBits);
        EXPECT_EQ(m_labels.Save(m_folder->GetPath()), XpOK);
        Wait({});
    }
    int GetMarks(const std::string& name) override { return std::max(GetLabel(GetPath(name).c_str()), 0); }

private:
    void UseNextVolume()
    {
        m_folder = std::make_unique<ScratchFolder>(m_volumes[m_volumeCount++ % m_volumes.size()].c_str());
        ProbeVolume();
    }
    void ProbeVolume() { m_probe = XpGetFileFacts(m_folder->Write("out/probe", "")).value_or(XpFileFacts()); }
    // Copies all files with their dates, also over those that are there.
    void CopyFilesFrom(const ScratchFolder& source)
    {
        for (const fs::directory_entry& entry : fs::directory_iterator(source.GetPath().c_str())) {
            if (!entry.is_regular_file())
                continue;
            const std::string name = entry.path().filename();
            fs::copy(entry.path(), GetPath(name), fs::copy_options::overwrite_existing);
            fs::last_write_time(GetPath(name), entry.last_write_time());
            Wait({name});
        }
    }
    // Notes the changed files, and waits until the clock of the disk tells another time.
    void Wait(const std::set<std::string>& changed)
    {
        for (const std::string& name : changed)
            m_changed.insert(name.c_str());
        const bool isCoarse = m_probe.written % 10'000'000 == 0;
        std::this_thread::sleep_for(std::chrono::milliseconds(isCoarse ? 2100 : 5));
    }
    fs::path GetPath(const std::string& name) const { return (*m_folder / name.c_str()).c_str(); }
    static std::string Encode(const Shot& shot)
    {
        if (shot.IsRaw()) {
            RawFileOptions options = MakeVariedOptions(64, 48);
            options.mosaic[size_t(shot.pixels)] += 100;
            RawFile file(options);
            file.MakeRewritable();
            for (int i = 0; i < shot.tags; ++i)
                file.AddVersion("A", "2024:09:21 17:42:08");
            const std::vector<uint8_t> bytes = file.Bytes();
            return {bytes.begin(), bytes.end()};
        }
        PictureInformation information{.model = "camera " + std::to_string(shot.tags), .dateTime = ""};
        if (shot.moment) {
            information.model = "camera";
            information.dateTime = "2024:09:21 17:" + std::to_string(10 + shot.moment / 50 % 50) + ":" +
                                   std::to_string(10 + shot.moment % 50);
        }
        information.thumbnail.resize(size_t(shot.tags));
        if (shot.frame)
            information.subSecond = std::to_string(shot.frame);
        std::vector<uint8_t> rgb(size_t(16 * 16 * 3));
        for (size_t i = 0; i < rgb.size(); ++i)
            rgb[i] = uint8_t(shot.pixels ? i * size_t(shot.pixels * 7 + 1) : 0);
        const std::vector<uint8_t> bytes = shot.extension == ".TIF"
                                               ? EncodeTiff(rgb, 16, 16, information)
                                               : EncodeJpeg(rgb, 16, 16, 95, information);
        return {bytes.begin(), bytes.end()};
    }

    BcLabelInfo& m_labels;
    const std::vector<std::string> m_volumes;
    size_t m_volumeCount = 0; // that were used so far
    std::unique_ptr<ScratchFolder> m_folder;
    std::unique_ptr<ScratchFolder> m_home; // the original folder, while a copy is in use
    XpFileFacts m_probe;                   // what the volume tells of a new file
    std::set<XpString> m_changed;
};

int CountMessages(EventLog& log)
{
    return int(std::ranges::count(log.TakeCodes(), int{BF_NOTIFY_SHOW_MESSAGE}));
}

class LabelInfo : public testing::Test
{
protected:
    LabelInfo()
    {
        for (const char* name : {"1.JPG", "2.JPG", "3.JPG", "a/b.JPG"}) {
            m_folder.Write(name, name);
            // Memory cards tell no shorter times.
            std::this_thread::sleep_for(std::chrono::milliseconds(15));
        }
    }
    ~LabelInfo() override { m_labels.Close(); }

    void Rename(const char* from, const char* to) const
    {
        fs::rename((m_folder / from).c_str(), (m_folder / to).c_str());
    }
    // Moves a picture with its labels, as this program does.
    void Move(const XpString& from, const XpString& to) const
    {
        m_labels.SendAhead(from, to);
        EXPECT_EQ(m_labels.Save(XpGetDirectory(to)), XpOK);
        fs::rename(from.c_str(), to.c_str());
        m_labels.Confirm(to);
        m_labels.LetGo(from);
    }

    const Settings m_settings;
    const ScratchFolder m_folder;
    const XpString m_file = m_folder / "QMXLabelInfo.xml";
    BcLabelInfo& m_labels = BcLabelInfo::GetInstance();
};

} // namespace

extern "C" int statx(int folder, const char* path, int flags, unsigned wanted, struct statx* facts) noexcept
{
    for (const char* file = unknownFile; file && std::strcmp(path, file) == 0; file = unknownFile)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    if (const char* const file = failingFile; file && std::strcmp(path, file) == 0) {
        errno = EIO;
        return -1;
    }
    const int result = int(syscall(SYS_statx, folder, path, flags, wanted, facts));
    if (isMemoryCard) {
        facts->stx_mask &= ~unsigned{STATX_BTIME};
        facts->stx_ctime = facts->stx_mtime;
    }
    return result;
}

extern "C" int statfs(const char* path, struct statfs* volume) noexcept
{
    const int result = int(syscall(SYS_statfs, path, volume));
    if (isLiveSystem)
        volume->f_type = OVERLAYFS_SUPER_MAGIC;
    if (isMemoryCard)
        volume->f_type = MSDOS_SUPER_MAGIC;
    if (isSmbServer)
        volume->f_type = SMB2_SUPER_MAGIC;
    return result;
}

TEST_F(LabelInfo, StaysWithItsFolderWhenTheNextOneHasTheSameNames)
{
    const ScratchFolder next;
    next.Write("1.JPG", "");
    m_labels.Open(m_folder.GetPath());
    m_labels.Open(next.GetPath() + "/");
    GiveLabel(m_folder / "1.JPG", 5, 4);
    GiveLabel(next / "1.JPG", 1, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 54);
    EXPECT_EQ(ReadLabel(next / "1.JPG"), 10);
}

TEST_F(LabelInfo, LeavesUntouchedFoldersAlone)
{
    m_labels.Open(m_folder.GetPath());
    GiveLabel(m_folder / "2.JPG", 0, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_FALSE(fs::exists(m_file.c_str()));
}

TEST_F(LabelInfo, KeepsWhatOthersWriteIntoTheFile)
{
    m_labels.Open(m_folder.GetPath());
    GiveLabel(m_folder / "1.JPG", 1, 0);
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>Version</key><integer>7</integer>"
                   "<key>2.JPG</key><dict><key>Rate</key><integer>99</integer>"
                   "<key>Color</key><integer>12</integer><key>Note</key><string>sharp</string>"
                   "</dict></dict></plist>");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 10);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 54); // limited to the stars and colours that there are
    GiveLabel(m_folder / "2.JPG", 2, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    const std::string content = ReadWholeFile(m_file);
    EXPECT_NE(content.find("sharp"), content.npos);
    EXPECT_NE(content.find("Version"), content.npos);
}

// The pictures exchange their names right after the click, before the stars are saved.
TEST_F(LabelInfo, FollowAPictureThatWasJustClicked)
{
    for (const char* name : {"1.JPG", "2.JPG"})
        m_folder.Write(name, MakeJpeg(name[0], "1"));
    m_labels.Follow(m_folder.GetPath(), {});
    GiveLabel(m_folder / "1.JPG", 1, 0);
    GiveLabel(m_folder / "2.JPG", 2, 0);
    // The program has to see first to which pictures the stars belong.
    for (const char* name : {"1.JPG", "2.JPG"})
        EXPECT_TRUE(WaitFor([&] { return !m_labels.AreStarsDue(m_folder / name); }));
    Rename("1.JPG", "x"), Rename("2.JPG", "1.JPG"), Rename("x", "2.JPG");
    m_labels.Follow(m_folder.GetPath() + "/", {"1.JPG", "2.JPG"});
    EXPECT_EQ(GetLabel(m_folder / "1.JPG"), 20);
    EXPECT_EQ(GetLabel(m_folder / "2.JPG"), 10);

    // Nobody watches the folder while they exchange their names again.
    Rename("1.JPG", "x"), Rename("2.JPG", "1.JPG"), Rename("x", "2.JPG");
    m_labels.Follow(m_folder.GetPath(), {});
    EXPECT_EQ(GetLabel(m_folder / "2.JPG"), 20);
    Rename("2.JPG", "4.JPG"), Rename("1.JPG", "2.JPG");
    m_labels.Follow(m_folder.GetPath(), {"3.JPG"});
    EXPECT_EQ(GetLabel(m_folder / "4.JPG"), 20);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 10);
}

// At first, 1.JPG has one star, 2.JPG two, 3.JPG none, and 1.PNX five.
TEST_F(LabelInfo, FollowTheirPictures)
{
    struct Case
    {
        const char* name;
        std::function<void()> change;
        std::map<const char*, int> expected;
    };
    const auto move = [&](const char* from, const char* to) { Rename(from, to); };
    const auto write = [&](const char* name, const std::string& content) { m_folder.Write(name, content); };
    const auto remove = [&](const char* name) { fs::remove((m_folder / name).c_str()); };
    const auto takeDate = [&](const char* from, const char* to) {
        fs::last_write_time((m_folder / to).c_str(), fs::last_write_time((m_folder / from).c_str()));
    };
    const auto setDate = [&](const char* name, time_t date) {
        const timespec times[] = {{date, 0}, {date, 0}};
        ASSERT_EQ(utimensat(AT_FDCWD, m_folder / name, times, 0), 0);
    };
    const auto copy = [&](const char* from, const char* to) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // as no disk tells shorter times
        fs::copy((m_folder / from).c_str(), (m_folder / to).c_str());
        takeDate(from, to);
    };
    const auto look = [&] { (void)ReadLabel(m_folder / "1.JPG"); };
    const Case cases[] = {
        {"numbered anew, so that each name belongs to the picture before",
         [&] { move("3.JPG", "4.JPG"), move("2.JPG", "3.JPG"), move("1.JPG", "2.JPG"); },
         {{"1.JPG", -1}, {"2.JPG", 10}, {"3.JPG", 20}, {"4.JPG", -1}}},
        {"swapped",
         [&] { move("1.JPG", "x"), move("2.JPG", "1.JPG"), move("x", "2.JPG"); },
         {{"1.JPG", 20}, {"2.JPG", 10}}},
        {"the next of a burst, without stars, takes the name",
         [&] { move("1.JPG", "4.JPG"), move("3.JPG", "1.JPG"); },
         {{"1.JPG", -1}, {"2.JPG", 20}, {"4.JPG", 10}}},
        {"copied",
         [&] { fs::copy((m_folder / "1.JPG").c_str(), (m_folder / "4.JPG").c_str()); },
         {{"1.JPG", 10}, {"4.JPG", -1}}},
        {"edited by another program", [&] { write("1.JPG", MakeJpeg(200, "1")); }, {{"1.JPG", 10}}},
        {"another picture in its place", [&] { write("1.JPG", MakeJpeg(200, "7")); }, {{"1.JPG", -1}}},
        {"a copy of the next of its burst",
         [&] { write("1.JPG", MakeJpeg(200, "1", "42")); },
         {{"1.JPG", -1}}},
        {"saved by this program",
         [&] { write("1.PNX", MakeRaw(false, 64)), m_labels.Confirm(m_folder / "1.PNX"); },
         {{"1.PNX", 50}}},
        {"another raw file in its place", [&] { write("1.PNX", MakeRaw(false, 64)); }, {{"1.PNX", -1}}},
        {"deleted, beside a copy with the same date",
         [&] { copy("1.JPG", "4.JPG"), look(), remove("1.JPG"); },
         {{"4.JPG", -1}}},
        {"renamed, beside a copy with the same date",
         [&] { copy("1.JPG", "0.JPG"), move("1.JPG", "4.JPG"); },
         {{"0.JPG", -1}, {"4.JPG", 10}}},
        {"the raw file that was made of another one is deleted",
         [&] { copy("1.PNX", "1.KT2"), look(), remove("1.PNX"); },
         {{"1.KT2", -1}}},
        {"turned by a program that drops all tags and keeps the date",
         [&] { write("x", MakeJpeg(200, "", nullptr)), takeDate("1.JPG", "x"), move("x", "1.JPG"); },
         {{"1.JPG", 10}}},
        {"restored from a backup, with their dates in full seconds",
         [&] {
             for (const char* name : {"1.JPG", "2.JPG"})
                 copy(name, "x"), setDate("x", 1'700'000'000), move("x", name);
         },
         {{"1.JPG", 10}, {"2.JPG", 20}}},
        {"the camera's clock and name are corrected in all files",
         [&] {
             for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
                 write(name, MakeJpeg(10 * name[0], "2", "18"));
         },
         {{"1.JPG", 10}, {"2.JPG", 20}, {"3.JPG", -1}}},
        {"the same, in new files with the old dates",
         [&] {
             for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
                 write("x", MakeJpeg(10 * name[0], "2", "18")), takeDate(name, "x"), move("x", name);
         },
         {{"1.JPG", 10}, {"2.JPG", 20}, {"3.JPG", -1}}},
        {"comes back as a copy, with another name",
         [&] { copy("1.JPG", "a/x"), remove("1.JPG"), look(), copy("a/x", "4.JPG"), remove("a/x"); },
         {{"4.JPG", 10}}},
        {"a raw file with new settings gets another name",
         [&] { write("1.PNX", MakeRaw(true)), move("1.PNX", "2.PNX"); },
         {{"2.PNX", 50}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        m_labels.Close();
        for (const char* old : {"1.PNX", "2.PNX", "1.KT2", "0.JPG", "4.JPG", "QMXLabelInfo.xml"})
            fs::remove((m_folder / old).c_str());
        for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
            write(name, MakeJpeg(10 * name[0], "1", "17"));
        write("1.PNX", MakeRaw(false));
        GiveLabel(m_folder / "1.JPG", 1, 0);
        GiveLabel(m_folder / "2.JPG", 2, 0);
        GiveLabel(m_folder / "1.PNX", 5, 0);
        EXPECT_EQ(m_labels.Save(), XpOK);
        c.change();
        for (const auto& [name, label] : c.expected)
            EXPECT_EQ(ReadLabel(m_folder / name), label) << name;

        // What is given now belongs to the picture that has the name now.
        GiveLabel(m_folder / "1.JPG", 3, 1);
        for (const auto& [name, label] : c.expected)
            EXPECT_EQ(ReadLabel(m_folder / name), std::string(name) == "1.JPG" ? 31 : label) << name;
    }
}

TEST_F(LabelInfo, StayWithOddNames)
{
    const char* const names[] = {"M\xfcller.JPG", "M\xf6ller.JPG", "M\x01ller.JPG", "M\xef\xbf\xbdller.JPG"};
    for (int i = 0; i < 4; ++i)
        GiveLabel(m_folder.Write(names[i], names[i]), i + 1, i);
    EXPECT_EQ(m_labels.Save(), XpOK);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(ReadLabel(m_folder / names[i]), 11 * i + 10) << i;
}

// When the picture was marked, the clock of the computer was ahead, or that of a camera whose files lay
// beside it.
TEST_F(LabelInfo, StayThoughTheClockWasAhead)
{
    m_folder.Write("1.JPG", MakeJpeg(10, "1"));
    GiveLabel(m_folder / "1.JPG", 5, 4);
    EXPECT_EQ(m_labels.Save(), XpOK);
    m_labels.Close();
    for (const fs::directory_entry& entry :
         fs::recursive_directory_iterator(m_settings.folder.GetPath().c_str())) {
        if (entry.path().extension() != ".labels")
            continue;
        std::string content = ReadWholeFile(entry.path().c_str());
        const std::string number = "<integer>";
        const size_t seen = content.find(number, content.find("<key>Seen</key>"));
        content[seen + number.size()] = '2'; // many years later
        std::ofstream(entry.path(), std::ios::binary) << content;
    }
    m_folder.Write("new", MakeJpeg(200, "1"));
    Rename("new", "1.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 54);
}

// The program needs a while to find all pictures of a large folder.
TEST_F(LabelInfo, KeepWhatIsNotClickedInAPictureThatIsNotFoundYet)
{
    GiveLabel(m_folder / "1.JPG", 1, 4);
    GiveLabel(m_folder / "2.JPG", 2, 2);
    EXPECT_EQ(m_labels.Save(), XpOK);
    Rename("2.JPG", "4.JPG");
    Rename("1.JPG", "2.JPG");
    m_labels.SetRate(m_folder / "2.JPG", 5);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 54);
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 22);
}

// LABEL_VOLUMES="/media/card /mnt/share" LABEL_SEED=100 tries other volumes and other random cases.
TEST(LabelInfoOnDisk, StayWithTheirPicturesWhateverAPhotographerDoes)
{
    const char* const folders = std::getenv("LABEL_VOLUMES");
    const char* const first = std::getenv("LABEL_SEED");
    std::istringstream text(folders ? folders : "/tmp /dev/shm");
    const std::vector<std::string> volumes(std::istream_iterator<std::string>(text), {});
    const unsigned start = first ? unsigned(std::atoi(first)) : 1;
    const Settings settings;
    for (unsigned seed = start; seed < start + 12; ++seed) {
        RealWorld world(BcLabelInfo::GetInstance(), volumes);
        EXPECT_EQ(Photographer(world, seed).Work(8), "") << "seed " << seed;
    }
}

TEST_F(LabelInfo, WaitUntilTheirPictureComesBack)
{
    GiveLabel(m_folder / "1.JPG", 1, 4);
    EXPECT_EQ(m_labels.Save(), XpOK);
    for (const char* name : {"1.JPG", "2.JPG", "3.JPG"})
        Rename(name, (std::string("a/") + name).c_str());
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), -1);
    m_folder.Write("1.JPG", "another scan"); // neither says when it was taken
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), -1);
    GiveLabel(m_folder / "1.JPG", 5, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    Rename("a/1.JPG", "4.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 14);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 50);
}

TEST_F(LabelInfo, OfAMissingPictureDoNotGoOnWithItsCopy)
{
    GiveLabel(m_folder / "1.JPG", 5, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    std::this_thread::sleep_for(std::chrono::milliseconds(10)); // as no disk tells shorter times
    fs::copy((m_folder / "1.JPG").c_str(), (m_folder / "4.JPG").c_str());
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), -1);
    Rename("1.JPG", "a/1.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), -1);
    GiveLabel(m_folder / "4.JPG", 2, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    Rename("a/1.JPG", "5.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "5.JPG"), 50);
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 20);
}

// The program has to remember the copy, though nothing else is left to save when it ends.
TEST_F(LabelInfo, OfAPictureDoNotGoToACopyMadeWhileTheProgramRan)
{
    GiveLabel(m_folder / "1.JPG", 5, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    m_labels.Close();
    ChildProcess program([&] {
        m_labels.Follow(m_folder.GetPath(), {});
        std::this_thread::sleep_for(std::chrono::milliseconds(10)); // as no disk tells shorter times
        fs::copy((m_folder / "1.JPG").c_str(), (m_folder / "4.JPG").c_str());
        m_labels.Follow(m_folder.GetPath(), {"4.JPG"});
        m_labels.SaveWithin(std::chrono::seconds(15));
        return 0;
    });
    EXPECT_EQ(program.Wait(), 0);
    fs::remove((m_folder / "1.JPG").c_str());
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), -1);
}

// Another program has given a star, or noticed on its computer that the picture has gone.
TEST_F(LabelInfo, OfADeletedPictureDoNotGoToItsCopyWhenOthersHaveWrittenTheFile)
{
    fs::copy((m_folder / "1.JPG").c_str(), (m_folder / "4.JPG").c_str());
    for (const bool isGoneThere : {false, true})
        for (const bool isRunning : {false, true}) {
            SCOPED_TRACE(isGoneThere * 10 + isRunning);
            GiveLabel(m_folder / "1.JPG", 5, 0);
            GiveLabel(m_folder / "2.JPG", 4, 0);
            EXPECT_EQ(m_labels.Save(), XpOK);
            if (!isRunning)
                m_labels.Close();
            std::string content = ReadWholeFile(m_file);
            content.replace(content.find("<integer>4"), 10, "<integer>3");
            if (isGoneThere)
                content.replace(content.find("1.JPG</key>"), 11, "1.JPG/1</key>")
                    .insert(content.find("<dict>", content.find("1.JPG/1")) + 6,
                            "<key>Missing</key><integer>1700000000</integer>");
            m_folder.Write("QMXLabelInfo.xml", content);
            Rename("1.JPG", "a/1.JPG");
            m_labels.Follow(m_folder.GetPath(), {"1.JPG"});
            EXPECT_EQ(GetLabel(m_folder / "4.JPG"), -1);
            EXPECT_EQ(GetLabel(m_folder / "2.JPG"), 30);
            Rename("a/1.JPG", "1.JPG");
            EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 50);
        }
}

// The picture can't be read yet, and another one had its name before.
TEST_F(LabelInfo, GivenInDoubtStayWhenAnotherProgramWritesTheFile)
{
    const ScratchFolder disk("/dev/shm");
    const XpString path = disk.Write("1.JPG", MakeJpeg(10, "1"));
    GiveLabel(path, 3, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    disk.Write("new", MakeJpeg(200, "7"));
    fs::rename((disk / "new").c_str(), path.c_str());
    {
        const Hang hang(path);
        m_labels.SetRate(path, 5);
        EXPECT_EQ(m_labels.Save(), XpOK);
        std::string content = ReadWholeFile(disk / "QMXLabelInfo.xml");
        EXPECT_NE(content.find("Before"), content.npos);
        content.insert(content.find("<dict>") + 6,
                       "<key>4.JPG</key><dict><key>Rate</key><integer>3</integer></dict>");
        disk.Write("QMXLabelInfo.xml", content);
        m_labels.Open(disk.GetPath());
    }
    m_labels.Follow(disk.GetPath(), {});
    EXPECT_EQ(GetLabel(path), 50);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(GetLabel(path), 50);
    EXPECT_EQ(ReadLabel(path), 50);
}

TEST_F(LabelInfo, OfAProgramThatKnowsOnlyNamesComeFirst)
{
    for (const bool isKnownThere : {false, true}) {
        GiveLabel(m_folder / "1.JPG", 5, 4);
        EXPECT_EQ(m_labels.Save(), XpOK);
        Rename("1.JPG", "4.JPG");
        if (isKnownThere)
            m_labels.Follow(m_folder.GetPath(), {"1.JPG", "4.JPG"});
        std::string content = ReadWholeFile(m_file);
        content.insert(content.find("<dict>") + 6,
                       "<key>4.JPG</key><dict><key>Rate</key><integer>3</integer></dict>");
        m_folder.Write("QMXLabelInfo.xml", content);
        if (isKnownThere)
            m_labels.Follow(m_folder.GetPath(), {});
        EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 30);
        EXPECT_NE(ReadWholeFile(m_file).find("<integer>5</integer>"), content.npos) << "stays too";
        m_labels.Close();
        fs::remove(m_file.c_str());
        Rename("4.JPG", "1.JPG");
    }
}

TEST_F(LabelInfo, OfEarlierVersionsAndOtherProgramsAreRead)
{
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>3</integer><key>Color</key>"
                   "<integer>4</integer><key>File</key><string>a-b.c</string></dict></dict></plist>");
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 34);
    Rename("1.JPG", "4.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 34) << "the picture is known since then";
}

// Somebody has sent the folder with its label file.
TEST_F(LabelInfo, FollowTheirPicturesWhateverTheLabelFileSaysOfArrivals)
{
    const XpString path = m_folder.Write("1.JPG", MakeJpeg(10, "1"));
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>2.JPG</key><dict><key>Rate</key><integer>5</integer><key>Size</key>"
                   "<integer>5</integer><key>Seen</key><integer>9223372036854775807</integer></dict></dict>"
                   "</plist>");
    EXPECT_EQ(ReadLabel(path), -1);
    GiveLabel(path, 5, 4);
    EXPECT_EQ(m_labels.Save(), XpOK);
    m_folder.Write("4.JPG", ReadWholeFile(path)); // as when it is brought back from another disk
    fs::remove(path.c_str());
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 54);
}

TEST_F(LabelInfo, GoOnWithThePictureInAnotherFile)
{
    GiveLabel(m_folder / "1.JPG", 4, 1);
    GiveLabel(m_folder / "3.JPG", 2, 0);
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "2.JPG");
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "3.JPG");
    m_labels.HandOn(m_folder / "1.JPG", m_folder / "a/b.JPG");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 41);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 41);
    EXPECT_EQ(ReadLabel(m_folder / "3.JPG"), 20) << "has its own";
    EXPECT_EQ(ReadLabel(m_folder / "a/b.JPG"), 41);
}

// When another picture comes instead of the converted one, it gets no labels.
TEST_F(LabelInfo, AreAtAConvertedPictureThoughTheProgramIsKilled)
{
    struct Case
    {
        const char* name;
        const char* camera;
        int label;
    };
    for (const Case& c : {Case{"4.JPG", "1", 54}, Case{"5.JPG", "7", -1}}) {
        m_labels.Close(); // a forked process has none of the threads
        ChildProcess program([&] {
            GiveLabel(m_folder.Write("1.JPG", MakeJpeg(10, "1")), 5, 4);
            m_labels.HandOnAhead(m_folder / "1.JPG", m_folder / c.name);
            m_folder.Write("x", MakeJpeg(200, c.camera));
            Rename("x", c.name);
            return pause();
        });
        EXPECT_TRUE(WaitFor([&] { return fs::exists((m_folder / c.name).c_str()); }));
        program.Kill();
        EXPECT_EQ(ReadLabel(m_folder / c.name), c.label);
        EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 54);
    }
}

// Another computer has given them, and a cloud brings the label file. What was clicked there since may still
// be on its way.
TEST_F(LabelInfo, AreLeftToWhoeverHasGivenThem)
{
    m_folder.Write("1.PNX", MakeRaw(false));
    m_labels.Open(m_folder.GetPath());
    const std::string content =
        "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>5</integer></dict>"
        "<key>1.PNX</key><dict><key>Rate</key><integer>3</integer><key>RateDue</key>"
        "<integer>1</integer></dict><key>///</key><dict/></dict></plist>";
    m_folder.Write("QMXLabelInfo.xml", content);
    m_labels.Follow(m_folder.GetPath(), {});
    Rename("1.JPG", "4.JPG");
    m_labels.Follow(m_folder.GetPath(), {"1.JPG", "4.JPG"});
    EXPECT_EQ(GetLabel(m_folder / "4.JPG"), 50);
    EXPECT_EQ(GetLabel(m_folder / "1.PNX"), 30);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 50) << "in the next run of the program";
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadWholeFile(m_file), content);
    uint32_t stars = 0;
    (void)XpImageIo::CreateByPathname(m_folder / "1.PNX")->GetRating(m_folder / "1.PNX", &stars);
    EXPECT_EQ(stars, 0U) << "the other program writes them";

    GiveLabel(m_folder / "2.JPG", 2, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_NE(ReadWholeFile(m_file).find("<key>4.JPG</key>"), std::string::npos);
    EXPECT_EQ(ReadLabel(m_folder / "4.JPG"), 50);
}

// Some volumes number a file anew at any time, and a server may set its date later.
TEST_F(LabelInfo, GetTheirNewNamesInAFileThatOnlyLooksAsIfOthersHadWrittenIt)
{
    GiveLabel(m_folder / "1.JPG", 5, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    fs::last_write_time(m_file.c_str(), fs::last_write_time(m_file.c_str()) + std::chrono::seconds(1));
    Rename("1.JPG", "4.JPG");
    m_labels.Follow(m_folder.GetPath(), {"1.JPG", "4.JPG"});
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_NE(ReadWholeFile(m_file).find("4.JPG"), std::string::npos);
}

// A copy of the folder was taken along, and has come back.
TEST_F(LabelInfo, StayOnALiveSystemThoughACopyOfTheirFolderWasMarked)
{
    const auto copy = [&](const char* from, const char* to) {
        for (const fs::directory_entry& file : fs::directory_iterator((m_folder / from).c_str())) {
            const fs::path target = fs::path((m_folder / to).c_str()) / file.path().filename();
            fs::copy(file, target, fs::copy_options::overwrite_existing);
            fs::last_write_time(target, file.last_write_time());
        }
    };
    isLiveSystem = true;
    m_folder.Write("a/c.JPG", "c");
    GiveLabel(m_folder / "a/b.JPG", 5, 0);
    m_labels.Close();
    fs::create_directory((m_folder / "copy").c_str());
    copy("a", "copy");
    GiveLabel(m_folder / "copy/c.JPG", 4, 0);
    m_labels.Close();
    copy("copy", "a");
    Rename("a/b.JPG", "a/1.JPG");
    Rename("a/c.JPG", "a/2.JPG");
    EXPECT_EQ(ReadLabel(m_folder / "a/1.JPG"), 50);
    EXPECT_EQ(ReadLabel(m_folder / "a/2.JPG"), 40);
    isLiveSystem = false;
}

// If the program looked at the whole folder for each picture, it would take minutes to turn some thousand.
TEST_F(LabelInfo, OfAnUntouchedPictureAreKnownWithoutALookAtItsWholeFolder)
{
    m_folder.Write("a/c.JPG", "c");
    GiveLabel(m_folder / "a/b.JPG", 5, 0);
    GiveLabel(m_folder / "a/c.JPG", 4, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "a/b.JPG"), 50);
    const Descriptor readings(inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
    EXPECT_GE(inotify_add_watch(readings, m_folder.GetPath(), IN_ACCESS), 0);
    const auto isFolderRead = [&] {
        m_labels.Recognize(m_folder / "a/b.JPG");
        std::array<char, 4096> names;
        return read(readings, names.data(), names.size()) > 0;
    };
    EXPECT_FALSE(isFolderRead());
    Rename("a/b.JPG", "a/d.JPG");
    Rename("a/c.JPG", "a/b.JPG");
    EXPECT_TRUE(isFolderRead());
    EXPECT_EQ(GetLabel(m_folder / "a/b.JPG"), 40);
}

// Right before the user turns the marked picture, another program puts the next one of its burst there.
TEST_F(LabelInfo, StayOffAnotherPictureThatLooksTheSameOnAMemoryCard)
{
    isMemoryCard = true;
    const XpString path = m_folder / "a/1.JPG";
    for (const auto& [name, grey] : {std::pair("a/1.JPG", 10), {"1.JPG", 200}}) {
        std::string picture = MakeJpeg(grey, "1", name);
        picture.resize(4000);
        fs::last_write_time(m_folder.Write(name, picture).c_str(),
                            fs::file_time_type(std::chrono::seconds(0)));
    }
    GiveLabel(path, 5, 0);
    EXPECT_EQ(ReadLabel(path), 50);
    Rename("a/1.JPG", "2.JPG");
    Rename("1.JPG", "a/1.JPG");
    m_labels.Recognize(path);
    EXPECT_EQ(GetLabel(path), -1);
    isMemoryCard = false;
}

// The grid asks for labels while it paints: the window would freeze if it had to wait.
TEST_F(LabelInfo, AreToldWhileTheDiskDoesNotAnswerForAPictureThatIsTurned)
{
    const XpString path = m_folder / "1.JPG";
    unknownFile = path.c_str();
    const auto turning = std::async(std::launch::async, [&] { m_labels.Recognize(path); });
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // now the disk is asked
    const auto painting = std::async(std::launch::async, [&] { return GetLabel(path); });
    EXPECT_EQ(painting.wait_for(std::chrono::seconds(5)), std::future_status::ready);
    unknownFile = nullptr;
}

// Otherwise a picture that is moved then would leave its labels behind.
TEST_F(LabelInfo, StayWithAPictureWhenALookAtItFails)
{
    const XpString path = m_folder / "1.JPG";
    GiveLabel(path, 5, 0);
    EXPECT_EQ(ReadLabel(path), 50);
    failingFile = path.c_str();
    m_labels.Follow(m_folder.GetPath(), {});
    failingFile = nullptr;
    EXPECT_EQ(GetLabel(path), 50);
}

// Another program renames the picture as soon as it is turned.
TEST_F(LabelInfo, GivenRightBeforeAPictureIsTurnedStayWithIt)
{
    GiveLabel(m_folder / "3.JPG", 4, 0);
    EXPECT_EQ(ReadLabel(m_folder / "3.JPG"), 40);
    GiveLabel(m_folder / "1.JPG", 5, 0);
    m_labels.Recognize(m_folder / "1.JPG");
    m_folder.Write("new", "turned");
    Rename("new", "1.JPG");
    m_labels.Confirm(m_folder / "1.JPG");
    Rename("1.JPG", "4.JPG");
    Rename("2.JPG", "1.JPG");
    m_labels.Follow(m_folder.GetPath(), {});
    EXPECT_EQ(GetLabel(m_folder / "4.JPG"), 50);
    EXPECT_EQ(GetLabel(m_folder / "1.JPG"), -1);
}

TEST_F(LabelInfo, ChangesOnlyWhatTheUserHasChanged)
{
    // Another program has given the colour meanwhile.
    m_labels.Open(m_folder.GetPath());
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>1</integer>"
                   "<key>Color</key><integer>4</integer></dict></dict></plist>");
    m_labels.SetRate(m_folder / "1.JPG", 5);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 54);
}

TEST_F(LabelInfo, TellOnceWhereADamagedFileIsKept)
{
    EventLog log;
    BfNotificationManager notifications;
    notifications.AddObserver(&log);
    m_folder.Write("QMXLabelInfo.xml", "<plist><dict><key>1.JPG</key>");
    m_labels.Open(m_folder.GetPath());
    m_labels.Open(m_folder.GetPath());
    EXPECT_EQ(CountMessages(log), 1);
    notifications.Stop();
    // Whoever has sent the folder may have put these there.
    fs::create_symlink("nowhere", (m_file + ".damaged").c_str());
    fs::create_directory((m_file + ".damaged2").c_str());
    GiveLabel(m_folder / "2.JPG", 2, 1);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 21);
    EXPECT_EQ(ReadWholeFile(m_file + ".damaged3"), "<plist><dict><key>1.JPG</key>");
}

// On a server, a connection that is lost during a save leaves the label file under another name. Here that
// has happened twice, and the newer file counts. On a disk, such files are old copies that somebody has made.
TEST_F(LabelInfo, AreFoundInAFileThatHasNotGotItsNameBack)
{
    for (const int rate : {2, 5}) {
        GiveLabel(m_folder / "1.JPG", rate, 1);
        EXPECT_EQ(m_labels.Save(), XpOK);
        Rename("QMXLabelInfo.xml", rate == 2 ? "QMXLabelInfo(1).xml" : "QMXLabelInfo(2).xml");
    }
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), -1);
    isSmbServer = true;
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 51);
    GiveLabel(m_folder / "2.JPG", 3, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    fs::remove((m_folder / "QMXLabelInfo(2).xml").c_str());
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 51);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 30);
    isSmbServer = false;
}

TEST_F(LabelInfo, UsesNoLinkAndNoPipe)
{
    fs::create_directory_symlink(m_folder.GetPath().c_str(), (m_folder / "link").c_str());
    GiveLabel(m_folder / "link/1.JPG", 2, 0); // a folder may be a link, the label file may not
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 20);
    fs::remove(m_file.c_str());

    const XpString other = m_folder.Write("precious", "");
    fs::create_symlink(other.c_str(), m_file.c_str());
    GiveLabel(m_folder / "1.JPG", 5, 0);
    EXPECT_NE(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadWholeFile(other), "");

    fs::remove(m_file.c_str());
    ASSERT_EQ(mkfifo(m_file, 0600), 0); // nobody ever writes into it
    EXPECT_NE(m_labels.Save(), XpOK);
}

// Two cards, whose files have the same names, sizes and dates, are mounted at the same place. The first one
// is full.
TEST_F(LabelInfo, WaitForTheirOwnCard)
{
    const auto insert = [&](const char* card) { Rename(card, "card"); };
    const auto date = fs::file_time_type::clock::now();
    for (const std::string card : {"first", "second"})
        for (const char* name : {"/1.JPG", "/2.JPG"})
            fs::last_write_time(m_folder.Write((card + name).c_str(), card.substr(0, 5) + name).c_str(),
                                date);
    insert("first");
    fs::create_symlink("elsewhere",
                       (m_folder / "card/QMXLabelInfo.xml").c_str()); // so that it can't be written
    GiveLabel(m_folder / "card/1.JPG", 5, 0);
    GiveLabel(m_folder / "card/2.JPG", 1, 0);
    EXPECT_NE(m_labels.Save(), XpOK);
    fs::remove((m_folder / "card/2.JPG").c_str()); // to make room
    Rename("card", "first");

    insert("second");
    m_labels.Open(m_folder / "card");
    EXPECT_EQ(GetLabel(m_folder / "card/1.JPG"), -1);
    GiveLabel(m_folder / "card/2.JPG", 2, 0);
    EXPECT_NE(m_labels.Save(), XpOK) << "some still wait";
    EXPECT_EQ(GetLabel(m_folder / "card/2.JPG"), 20);
    Rename("card", "second");

    fs::remove((m_folder / "first/QMXLabelInfo.xml").c_str());
    insert("first");
    m_labels.Open(m_folder / "card");
    EXPECT_EQ(GetLabel(m_folder / "card/1.JPG"), 50);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "card/1.JPG"), 50);
    EXPECT_EQ(ReadLabel(m_folder / "second/1.JPG"), -1);
    EXPECT_EQ(ReadLabel(m_folder / "second/2.JPG"), 20);
}

TEST_F(LabelInfo, AreTakenAwayWhenTheirCardComesBack)
{
    GiveLabel(m_folder / "a/b.JPG", 3, 0);
    EXPECT_EQ(m_labels.Save(), XpOK);
    GiveLabel(m_folder / "a/b.JPG", 0, 0);
    m_labels.Open(m_folder / "a");
    Rename("a", "out");
    EXPECT_NE(m_labels.Save(), XpOK);
    Rename("out", "a");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "a/b.JPG"), 0);
}

// Labels of missing pictures would pile up in folders through which pictures pass for years.
TEST_F(LabelInfo, OfPicturesThatAreMissingLongestMakeRoomForOthers)
{
    EventLog log;
    BfNotificationManager notifications;
    notifications.AddObserver(&log);
    std::string content = "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>4</integer></dict>";
    for (int i = 10; i < 20; ++i) {
        XpString entry;
        entry.Format("<key>%d.JPG/1</key><dict><key>Rate</key><integer>5</integer><key>Size</key>"
                     "<integer>2</integer><key>Missing</key><integer>%d</integer></dict>",
                     i, 1'700'000'000 + i);
        content += entry;
    }
    m_folder.Write("QMXLabelInfo.xml", content + "</dict></plist>");
    // Whoever has sent the folder may have put these there.
    fs::create_symlink("nowhere", (m_file + ".old").c_str());
    fs::create_directory((m_file + ".old2").c_str());
    BcLabelFile file(m_folder.GetPath(), "", 1000);
    EXPECT_EQ(file.Read(), XpOK);
    std::vector<BcLabel> labels = file.GetLabels();
    EXPECT_EQ(file.Write(&labels), XpOK);
    EXPECT_EQ(CountMessages(log), 1);
    notifications.Stop();
    const std::string kept = ReadWholeFile(m_file);
    const std::string old = ReadWholeFile(m_file + ".old3");
    for (const char* const key : {"<key>10.JPG/1<", "<key>14.JPG/1<"})
        EXPECT_TRUE(old.find(key) != old.npos && kept.find(key) == kept.npos) << key;
    for (const char* const key : {"<key>1.JPG<", "<key>15.JPG/1<"})
        EXPECT_TRUE(kept.find(key) != kept.npos && old.find(key) == old.npos) << key;
}

// The folder on which the card was mounted is still there, and has to stay empty.
TEST_F(LabelInfo, AreNotWrittenBelowACardThatIsOut)
{
    m_labels.Open(m_folder / "a");
    GiveLabel(m_folder / "a/b.JPG", 3, 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    Rename("a", "out");
    fs::create_directory((m_folder / "a").c_str());
    EXPECT_NE(m_labels.Save(), XpOK);
    EXPECT_TRUE(fs::is_empty((m_folder / "a").c_str()));
    fs::remove((m_folder / "a").c_str());
    Rename("out", "a");
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(ReadLabel(m_folder / "a/b.JPG"), 30);
}

TEST_F(LabelInfo, AreWrittenAtTheEndWhenThatFailedBefore)
{
    ChildProcess program([&] {
        GiveLabel(m_folder / "a/b.JPG", 5, 0);
        fs::create_symlink("elsewhere", (m_folder / "a/QMXLabelInfo.xml").c_str());
        if (m_labels.Save() == XpOK)
            return 1;
        fs::remove((m_folder / "a/QMXLabelInfo.xml").c_str());
        std::exit(0);
    });
    EXPECT_EQ(program.Wait(), -1) << "the first save has not failed";
    EXPECT_EQ(ReadLabel(m_folder / "a/b.JPG"), 50);
}

TEST_F(LabelInfo, DoNotWaitForTheDiskOfAnotherFolder)
{
    const ScratchFolder disk("/dev/shm");
    {
        const Hang hang(disk.Write("QMXLabelInfo.xml", ""));
        GiveLabel(disk / "b.JPG", 3, 0);
        GiveLabel(m_folder / "1.JPG", 5, 4);
        EXPECT_TRUE(WaitFor([&] { return fs::exists(m_file.c_str()); }));
        m_labels.SaveWithin(std::chrono::seconds(1)); // the end of the program doesn't wait either
        EXPECT_EQ(m_labels.GetUnsavedFolders(), std::vector<XpString>{disk / ""});
    }
    EXPECT_EQ(m_labels.Save(), XpOK);
}

// The picture may be stored elsewhere, or on a bad spot of a card.
TEST_F(LabelInfo, AreOnTheDiskSoonThoughAPictureCannotBeRead)
{
    const ScratchFolder disk("/dev/shm");
    const Hang hang(disk.Write("1.JPG", "1"));
    disk.Write("2.JPG", "2");
    GiveLabel(disk / "1.JPG", 5, 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    GiveLabel(disk / "2.JPG", 4, 0); // while the program waits for the other one
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(WaitFor([&] {
        const std::string content = ReadWholeFile(disk / "QMXLabelInfo.xml");
        return content.find("1.JPG") != content.npos && content.find("2.JPG") != content.npos;
    }));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(9));
    GiveLabel(disk / "2.JPG", 3, 0);
    EXPECT_EQ(m_labels.Save(), XpOK) << "as at the end of the program";
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
}

// A server may need minutes to tell about many files.
TEST_F(LabelInfo, AreSavedWhileSomebodyStillLooksAtTheFiles)
{
    const ScratchFolder disk("/dev/shm");
    const XpString path = disk.Write("1.JPG", MakeJpeg(10, "1"));
    unknownFile = path.c_str();
    GiveLabel(path, 5, 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // now the program asks for the file
    m_labels.SaveWithin(std::chrono::seconds(6));
    EXPECT_TRUE(WaitFor([&] { return m_labels.GetUnsavedFolders().empty(); }));
    unknownFile = nullptr;
    m_labels.Close();
    EXPECT_EQ(ReadLabel(path), 50);
}

// The picture may have many megabytes, and lie on a slow server.
TEST_F(LabelInfo, AreSavedWhileAPictureIsStillGivenItsStars)
{
    const ScratchFolder disk("/dev/shm");
    const XpString path = disk.Write("1.PNX", MakeRaw(false));
    {
        const Hang hang(path, true);
        GiveLabel(path, 5, 0);
        m_labels.SaveWithin(std::chrono::seconds(6));
        EXPECT_TRUE(WaitFor([&] { return m_labels.GetUnsavedFolders().empty(); }));
        // The label file has to say to which picture they belong, or the next one with this name would get
        // them.
        EXPECT_TRUE(WaitFor(
            [&] { return ReadWholeFile(disk / "QMXLabelInfo.xml").find("Content") != std::string::npos; }));
    }
    EXPECT_TRUE(WaitFor([&] { return !m_labels.AreStarsDue(path); }));
    uint32_t stars = 0;
    EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK);
    EXPECT_EQ(stars, 5U);
}

// Other pictures come under the same names, as in an import folder. The disk needs a while to read each.
TEST_F(LabelInfo, GoToNoOtherPicturesThoughTheProgramEndedAtOnce)
{
    const ScratchFolder disk("/dev/shm");
    std::list<Hang> hangs;
    std::vector<XpString> paths;
    for (const char* name : {"1.JPG", "2.JPG", "3.JPG", "4.JPG", "5.JPG", "6.JPG", "7.JPG", "8.JPG"}) {
        paths.push_back(disk.Write(name, MakeJpeg(10 * name[0], "1")));
        hangs.emplace_back(paths.back());
    }
    for (const XpString& path : paths)
        GiveLabel(path, 5, 0);
    std::jthread slowDisk([&] {
        for (; !hangs.empty(); hangs.pop_front())
            std::this_thread::sleep_for(std::chrono::milliseconds(450));
    });
    m_labels.SaveWithin(std::chrono::seconds(60));
    const std::string saved = ReadWholeFile(disk / "QMXLabelInfo.xml");
    slowDisk.join();
    m_labels.Close();
    disk.Write("QMXLabelInfo.xml", saved);
    for (const XpString& path : paths) {
        disk.Write("new", MakeJpeg(200, "7"));
        fs::rename((disk / "new").c_str(), path.c_str());
    }
    for (const XpString& path : paths)
        EXPECT_EQ(ReadLabel(path), -1) << path.c_str();
}

// While one disk is slow to save its labels, the program learns more of the picture on another disk, whose
// labels are saved already.
TEST_F(LabelInfo, KeepNobodyFromQuittingOnceTheyAreSaved)
{
    const ScratchFolder disks[] = {ScratchFolder("/dev/shm"), ScratchFolder("/dev/shm")};
    std::optional<Hang> saving(disks[0].Write("QMXLabelInfo.xml", ""));
    std::optional<Hang> reading(disks[1].Write("1.JPG", "1"));
    for (const ScratchFolder& disk : disks)
        GiveLabel(disk / "1.JPG", 5, 0);
    const auto start = std::chrono::steady_clock::now();
    const std::jthread slowDisks([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(5000));
        reading.reset();
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        saving.reset();
    });
    m_labels.SaveWithin(std::chrono::seconds(60));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(40));
    EXPECT_EQ(m_labels.GetUnsavedFolders(), std::vector<XpString>());
}

// The stars are in the label file already, but not in the picture, as when its disk is slow.
TEST_F(LabelInfo, AreWrittenIntoThePictureOnce)
{
    const XpString path = m_folder.Write("1.PNX", MakeRaw(false));
    m_folder.Write("QMXLabelInfo.xml",
                   "<plist><dict><key>1.PNX</key><dict><key>Rate</key><integer>5</integer>"
                   "<key>RateDue</key><integer>1</integer></dict></dict></plist>");
    EXPECT_EQ(ReadLabel(path), 50);
    GiveLabel(m_folder / "1.JPG", 1, 0); // before a click, the stars are left to whoever has given them
    EXPECT_EQ(m_labels.Save(), XpOK);
    uint32_t stars = 0;
    EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK);
    EXPECT_EQ(stars, 5U);
    EXPECT_EQ(XpImageIo::CreateByPathname(path)->SetRating(path, 2), XpOK); // by another program
    (void)ReadLabel(path);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_EQ(m_labels.ReadStars(path), 2);
}

// The stars in the file come from the camera, or from the user long ago. The label has only a colour, and
// says nothing of them.
TEST_F(LabelInfo, LeaveThePictureItsStarsWhenItIsMovedBack)
{
    const XpString path = m_folder.Write("1.PNX", MakeRaw(false));
    const XpString elsewhere = m_folder / "a/1.PNX";
    fs::create_directories((m_folder / "a").c_str());
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    ASSERT_EQ(codec->SetRating(path, 2), XpOK);
    m_labels.SetColors(path, 4, BcAllLabelBits);
    EXPECT_EQ(m_labels.Save(), XpOK);
    Move(path, elsewhere);
    Move(elsewhere, path);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_TRUE(WaitFor([&] { return !m_labels.AreStarsDue(path); }));
    uint32_t stars = 0;
    EXPECT_EQ(codec->GetRating(path, &stars), XpOK);
    EXPECT_EQ(stars, 2U);
    EXPECT_EQ(ReadLabel(path), 4);
}

TEST_F(LabelInfo, WaitForAWriteProtectedPictureWhereverItIsMoved)
{
    const XpString path = m_folder.Write("1.PNX", MakeRaw(false));
    const XpString elsewhere = m_folder / "a/1.PNX";
    fs::permissions(path.c_str(), fs::perms(0444));
    m_labels.SetRate(path, 5);
    EXPECT_EQ(m_labels.Save(), XpOK);
    Move(path, elsewhere);
    EXPECT_EQ(m_labels.Save(), XpOK);
    EXPECT_TRUE(m_labels.AreStarsDue(elsewhere));

    fs::permissions(elsewhere.c_str(), fs::perms(0644));
    Move(elsewhere, path);
    EXPECT_TRUE(WaitFor([&] { return !m_labels.AreStarsDue(path); }));
    uint32_t stars = 0;
    EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK);
    EXPECT_EQ(stars, 5U);
}

TEST_F(LabelInfo, AreWrittenIntoThePictureOnceItsDiskAllowsThat)
{
    const XpString path = m_folder.Write("1.PNX", MakeRaw(false));
    ChildProcess program([&] {
        ChildProcess::LimitFileSize(100);
        m_labels.SetRate(path, 5);
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        ChildProcess::LimitFileSize(1 << 30);
        return int(m_labels.Save());
    });
    EXPECT_EQ(program.Wait(), XpOK);
    uint32_t stars = 0;
    EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK);
    EXPECT_EQ(stars, 5U);
}

TEST_F(LabelInfo, AreOnTheDiskSoonEvenIfTheUserNeverPauses)
{
    GiveLabel(m_folder / "1.JPG", 5, 4);
    for (int i = 0; i < 600 && !fs::exists(m_file.c_str()); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        GiveLabel(m_folder / "2.JPG", i % 5, 0);
    }
    EXPECT_NE(ReadWholeFile(m_file).find("1.JPG"), std::string::npos);
}

TEST_F(LabelInfo, AreWholeWhereverAProgramIsKilled)
{
    const auto name = [](int i) {
        XpString text;
        text.Format("%03d.JPG", i);
        return text;
    };
    int count = 0;
    for (int round = 0; round < 10; ++round) {
        const XpString before = XpGetFileState(m_file);
        ChildProcess program([&] {
            for (int i = count;; ++i) {
                GiveLabel(m_folder / name(i), 5, 7);
                (void)m_labels.Save();
            }
            return 0;
        });
        EXPECT_TRUE(WaitFor([&] { return !(XpGetFileState(m_file) == before); }));
        std::this_thread::sleep_for(std::chrono::milliseconds(round));
        program.Kill();
        fs::remove((m_folder / ".~lock.QMXLabelInfo.xml").c_str()); // the next one would wait for it
        for (int i = 0; i < count; ++i)
            ASSERT_EQ(ReadLabel(m_folder / name(i)), 57) << i;
        while (ReadLabel(m_folder / name(count)) == 57)
            ++count;
        m_labels.Close();
    }
    EXPECT_GE(count, 10);
}

TEST_F(LabelInfo, OfTwoProgramsAreBothKept)
{
    fs::create_directory_symlink(m_folder.GetPath().c_str(), (m_folder / "link").c_str());
    const auto label = [&](const char* folder, int first) {
        for (int i = first; i < 40; i += 2) {
            XpString name;
            name.Format("%s%d.JPG", folder, i);
            GiveLabel(m_folder / name, i % 5 + 1, 0);
            if (m_labels.Save() != XpOK)
                return 1;
        }
        return 0;
    };
    const ScratchFolder home; // of another user, or on another computer
    ChildProcess other([&] {
        for (const char* folder : {"XDG_RUNTIME_DIR", "XDG_CONFIG_HOME"})
            setenv(folder, home.GetPath(), 1);
        const int result = label("link/", 0);
        m_labels.Close();
        return result;
    });
    EXPECT_EQ(label("", 1), 0);
    EXPECT_EQ(other.Wait(), 0);
    for (int i = 0; i < 40; ++i) {
        XpString name;
        name.Format("%d.JPG", i);
        EXPECT_EQ(ReadLabel(m_folder / name), (i % 5 + 1) * 10) << i;
    }
}

// As when a server needs two steps to replace an open file.
TEST_F(LabelInfo, AreKeptWhileTheirFileHasNoNameForAMoment)
{
    GiveLabel(m_folder / "1.JPG", 5, 4);
    EXPECT_EQ(m_labels.Save(), XpOK);
    for (const bool isClicked : {false, true}) {
        auto writer = std::make_unique<XpWriterLock>(m_folder / "QMXLabelInfo.xml");
        Rename("QMXLabelInfo.xml", "aside");
        std::jthread server([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            Rename("aside", "QMXLabelInfo.xml");
            writer.reset();
        });
        if (isClicked)
            GiveLabel(m_folder / "2.JPG", 3, 0);
        else
            m_labels.Open(m_folder.GetPath());
        EXPECT_EQ(m_labels.Save(), XpOK);
        server.join();
        EXPECT_EQ(GetLabel(m_folder / "1.JPG"), 54);
    }
    EXPECT_EQ(ReadLabel(m_folder / "1.JPG"), 54);
    EXPECT_EQ(ReadLabel(m_folder / "2.JPG"), 30);
}

TEST_F(LabelInfo, TellTheUserOnceEachTimeTheyCannotBeSavedAnyMore)
{
    EventLog log;
    BfNotificationManager notifications;
    notifications.AddObserver(&log);
    const auto save = [&](int rate) {
        GiveLabel(m_folder / "1.JPG", rate, 0);
        (void)m_labels.Save();
        return CountMessages(log);
    };
    for (const int rate : {1, 3}) {
        fs::create_symlink("elsewhere", m_file.c_str()); // through which nothing is written
        EXPECT_EQ(save(rate), 1);
        EXPECT_EQ(save(rate + 1), 0);
        EXPECT_EQ(m_labels.GetUnsavedFolders(), std::vector{m_folder / ""});
        fs::remove(m_file.c_str());
        EXPECT_EQ(save(rate), 0);
        fs::remove(m_file.c_str());
    }
    notifications.Stop();
}

TEST(LabelInfoThreads, EditsDuringSavesAndLoadsAreKept)
{
    const ScratchFolder folder;
    BcLabelInfo& labels = BcLabelInfo::GetInstance();
    {
        std::atomic<bool> isDone = false;
        std::jthread saver([&] {
            while (!isDone)
                (void)labels.Save();
        });
        std::jthread loader([&] {
            while (!isDone)
                labels.Open(folder.GetPath());
        });
        for (int i = 0; i < 300; ++i) {
            XpString name;
            name.Format("%d.JPG", i % 30);
            GiveLabel(folder / name, i / 30 % 5 + 1, 1);
            std::this_thread::yield();
        }
        isDone = true;
    }
    for (int i = 0; i < 30; ++i) {
        XpString name;
        name.Format("%d.JPG", i);
        EXPECT_EQ(ReadLabel(folder / name), 51) << i;
    }
    labels.Close();
}

TEST(LabelInfoThreads, HandOnTheMarksOfAWholeBatch)
{
    const ScratchFolder folder;
    const auto getPath = [&](const char* target, int i) {
        XpString name;
        name.Format("%s%d.JPG", target, i);
        return folder / name;
    };
    for (int i = 0; i < 80; ++i) {
        folder.Write(XpGetFileName(getPath("", i)), std::to_string(i));
        GiveLabel(getPath("", i), i % 5 + 1, 1);
    }
    BcLabelInfo::GetInstance().Close(); // the browser hasn't been there yet
    {
        std::vector<std::jthread> workers;
        for (int worker = 0; worker < 4; ++worker)
            workers.emplace_back([&, worker] {
                for (int i = worker; i < 80; i += 4) {
                    folder.Write(("out/" + std::to_string(i) + ".JPG").c_str(), "new " + std::to_string(i));
                    BcLabelInfo::GetInstance().HandOn(getPath("", i), getPath("out/", i));
                }
            });
    }
    for (int i = 0; i < 80; ++i)
        EXPECT_EQ(ReadLabel(getPath("out/", i)), (i % 5 + 1) * 10 + 1) << i;
    BcLabelInfo::GetInstance().Close();
}

// A thread that has ended keeps its stack until somebody joins it.
TEST(LabelInfoThreads, TakeNoMoreRoomWithEachFolder)
{
    const ScratchFolder folder;
    const auto getSize = [] { // with all that is only reserved
        size_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        return pages * size_t(sysconf(_SC_PAGESIZE));
    };
    const size_t before = getSize();
    for (int i = 0; i < 1000; ++i) // each waits for its thread
        EXPECT_EQ(BcLabelInfo::GetInstance().Save(folder / std::to_string(i).c_str()), XpOK);
    EXPECT_LT(getSize(), before + (size_t(1) << 30));
    BcLabelInfo::GetInstance().Close();
}
