#include "BcFollowPictures.h"

#include "Photographer.h"
#include "XpDateTime.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>

namespace {

constexpr int64_t second = 1'000'000'000;
constexpr int64_t start = 1'700'000'000 * second;

enum class Volume
{
    Disk,
    Card,  // numbers its files anew, and rounds their times
    Share, // doesn't know when they were born
    Cloud, // knows neither
    Nas,   // nor fractions of seconds, nor when a file came
};

class SimulatedWorld : public PictureWorld
{
public:
    explicit SimulatedWorld(Volume volume, unsigned seed) : m_volume(volume), m_random(seed) {}

    void Write(const std::string& name, const Shot& shot, bool isNewFile, bool keepsDate) override
    {
        Wait();
        File& file = m_files[name];
        const int64_t before = file.facts.written;
        if (isNewFile)
            file.facts = Create();
        // A camera writes its whole burst at once, as far as the card can tell. What is turned there with its
        // date kept could as well be the next one.
        if (m_volume == Volume::Card && !m_before && shot.moment)
            file.facts.born = file.facts.arrived = start;
        const bool isOfBurst = file.facts.born == m_burst;
        file.shot = shot;
        file.facts.size = shot.IsRaw() ? 40'000'000 : 1'000'000 + 7919 * shot.pixels + 100 * shot.tags;
        file.facts.written = isOfBurst && !m_before              ? start
                             : keepsDate && before && !isOfBurst ? before
                                                                 : Round(m_now);
        Touch(file);
    }
    void Rename(const std::string& from, const std::string& to) override
    {
        Wait();
        m_files[to] = m_files[from];
        m_files.erase(from);
        Touch(m_files[to]);
    }
    void Copy(const std::string& from, const std::string& to, bool keepsDate) override
    {
        Wait();
        File copy = m_files[from];
        Recreate(copy, keepsDate ? copy.facts.written : m_now);
        m_files[to] = copy;
    }
    void Remove(const std::string& name) override { m_files.erase(name); }
    void CopyFolder() override
    {
        // Raw files of a burst look alike where births aren't known.
        const bool hasBurst = std::ranges::any_of(
            m_files, [&](const auto& file) { return file.second.facts.written == m_burst; });
        m_volume = Volume(m_random() % (hasBurst ? 2 : 5));
        std::erase_if(m_files, [](const auto& file) { return file.first.starts_with("out/"); });
        for (auto& [name, file] : m_files) {
            Wait();
            Recreate(file, file.facts.written);
        }
        Restart();
        if (KeepsNumbers()) // otherwise the new place can't be told from the old one
            m_before.reset();
    }
    void MountInOtherTimeZone(int hours) override
    {
        if (m_volume != Volume::Card)
            return;
        for (auto& [name, file] : m_files)
            for (int64_t* const time :
                 {&file.facts.written, &file.facts.born, &file.facts.arrived, &file.facts.changed})
                *time += hours * 3600 * second;
        m_burst += hours * 3600 * second;
        Restart();
    }
    void SetClock(int hours) override { m_now += hours * 3600 * second; }
    bool KeepsBirths() const override { return m_volume == Volume::Disk || m_volume == Volume::Card; }
    bool KeepsNumbers() const override { return m_volume == Volume::Disk || m_volume == Volume::Share; }

    void Glance() override
    {
        Wait();
        LookAtFiles();
        (void)FollowPictures();
    }
    // Whoever opens a folder looks at it twice, the second time before all pictures are read.
    void Look() override
    {
        if (m_random() % 2)
            Glance();
        Wait();
        LookAtFiles();
        ReadPictures();
    }
    // Knows only what the label file says.
    void Restart() override
    {
        int64_t seen = m_before->lastArrival;
        for (const BcKnownPicture& picture : m_known)
            seen = std::min(seen, picture.seen);
        const XpString description = m_before->Describe(seen);
        m_before.emplace();
        m_before->Remember(description);
    }
    void Mark(const std::string& name, int stars) override
    {
        const auto known = m_stars.find(name);
        if (known != m_stars.end()) {
            m_marks[known->second] = stars;
            return;
        }
        m_stars[name] = m_known.size();
        m_known.push_back({name.c_str(), m_folder.files[name.c_str()], {}, m_folder.lastArrival, 0});
        m_marks.push_back(stars);
        ReadPictures();
    }
    int GetStars(const std::string& name) override
    {
        const auto known = m_stars.find(name);
        return known != m_stars.end() ? m_marks[known->second] : 0;
    }

private:
    struct File
    {
        XpFileFacts facts;
        Shot shot;
    };

    void LookAtFiles()
    {
        const int64_t known = m_before ? m_before->timeShift : 0;
        std::vector<std::pair<XpString, XpFileFacts>> files;
        for (const auto& [name, file] : m_files)
            if (!name.starts_with("out/"))
                files.emplace_back(name.c_str(), BcFolderFiles::TakeOff(known, file.facts));
        const int64_t found = m_before ? m_before->FindTimeShift(files) : 0;
        BcFolderFiles folder;
        folder.timeShift = known + found;
        for (const BcKnownPicture& picture : m_known)
            folder.lastArrival = std::max(folder.lastArrival, picture.seen);
        for (const auto& [name, file] : files)
            folder.Add(name, BcFolderFiles::TakeOff(found, file), m_before ? &*m_before : nullptr);
        if (m_before)
            folder.KeepGone(*m_before);
        m_folder = folder;
        m_read.clear();
    }
    // Some take longer than others. Those that were just marked can wait until all are found.
    void ReadPictures()
    {
        while (FollowPictures()) {
        }
        for (BcKnownPicture& picture : m_known) {
            if (picture.missing)
                continue;
            const int64_t changed = m_folder.files.at(picture.name).changed;
            if (!picture.content.IsRead() || picture.file.changed != changed)
                picture.content = GetContent(m_files.at(picture.name.c_str()).shot);
            picture.file.changed = changed;
        }
    }
    // False when no picture must be read for it any more.
    bool FollowPictures()
    {
        std::set<XpString> questions;
        const auto ask = [&](const XpString& name) {
            const auto content = m_read.find(name);
            if (content != m_read.end())
                return &content->second;
            questions.insert(name);
            return static_cast<BcPictureContent*>(nullptr);
        };
        const std::vector<BcWhereabouts> found = BcFollowPictures(m_known, m_folder, ask);
        m_stars.clear();
        for (size_t i = 0; i < found.size(); ++i) {
            BcKnownPicture& picture = m_known[i];
            picture.seen = found[i].seen;
            picture.missing |= found[i].state == BcWhereabouts::Gone;
            if (found[i].state != BcWhereabouts::Found)
                continue;
            picture.name = found[i].name;
            const int64_t changed = picture.file.changed;
            picture.file = m_folder.files[picture.name];
            picture.file.changed = changed;
            picture.missing = 0;
            if (const auto content = m_read.find(picture.name); content != m_read.end())
                picture.content = content->second;
            m_stars[picture.name.c_str()] = i;
        }
        for (const XpString& name : questions)
            if (m_random() % 2)
                m_read[name] = GetContent(m_files.at(name.c_str()).shot);
        if (questions.empty())
            m_before = m_folder;
        return !questions.empty();
    }
    void Wait() { m_now += int64_t(m_random() % 100 + 1) * second + m_random() % second; }
    int64_t Round(int64_t time) const
    {
        const int64_t step = m_volume == Volume::Card ? 2 * second : m_volume == Volume::Nas ? second : 1;
        return time / step * step;
    }
    XpFileFacts Create()
    {
        XpFileFacts facts;
        facts.number = KeepsNumbers();
        if (KeepsNumbers())
            while (std::ranges::any_of(m_files, [&](const auto& file) { // those of deleted files are free
                return file.second.facts.number == facts.number;
            }))
                ++facts.number;
        if (KeepsBirths())
            facts.born = m_volume == Volume::Card ? m_now / 20'000'000 * 20'000'000 + 10'000'000 : m_now;
        facts.arrived = facts.born ? facts.born : m_now;
        return facts;
    }
    void Recreate(File& file, int64_t written)
    {
        const int64_t size = file.facts.size;
        file.facts = Create();
        file.facts.size = size;
        file.facts.written = Round(written);
        Touch(file);
    }
    void Touch(File& file) const
    {
        const bool tellsChanges = m_volume != Volume::Nas && m_volume != Volume::Card;
        file.facts.changed = tellsChanges ? m_now : file.facts.written;
        if (!file.facts.born)
            file.facts.arrived = file.facts.changed;
    }
    static BcPictureContent GetContent(const Shot& shot)
    {
        BcPictureContent content;
        content.pixels = ("pixels " + std::to_string(shot.pixels)).c_str();
        if (shot.moment)
            content.taken = XpDateTime(start / second + shot.moment).Format();
        if (shot.frame)
            content.frame = std::to_string(shot.frame).c_str();
        content.isFinal = shot.IsRaw();
        content.isPlain = !shot.pixels;
        return content;
    }

    Volume m_volume;
    std::mt19937 m_random;
    int64_t m_now = start;
    int64_t m_burst = start; // when a whole one was written
    std::map<std::string, File> m_files;
    std::vector<BcKnownPicture> m_known;
    std::vector<int> m_marks;
    std::map<std::string, size_t> m_stars;
    BcFolderFiles m_folder;                      // at the last look
    std::map<XpString, BcPictureContent> m_read; // since then
    std::optional<BcFolderFiles> m_before;       // at the last one after which all were found
};

} // namespace

// But when both are there, they are two pictures.
TEST(FollowPictures, FindAnotherSpellingOfTheName)
{
    const BcPictureContent then{.pixels = "sea"}, edited{.pixels = "SEA"};
    for (const bool areTwo : {false, true}) {
        BcFolderFiles folder;
        folder.Add("img_1.jpg", {.size = 2, .written = 2}, nullptr);
        if (areTwo)
            folder.Add("IMG_1.JPG", {.size = 3, .written = 3}, nullptr);
        const auto found = BcFollowPictures({{.name = "IMG_1.JPG", .file = {.size = 1}, .content = then}},
                                            folder, [&](const XpString&) { return &edited; });
        EXPECT_EQ(found.front().name, areTwo ? "IMG_1.JPG" : "img_1.jpg");
    }
}

TEST(FollowPictures, ReadsNoPictureAfterARenumbering)
{
    std::vector<BcKnownPicture> pictures;
    BcFolderFiles folder;
    for (int i = 0; i < 300; ++i) {
        const XpFileFacts file{
            .size = 1000, .written = start + i, .number = uint64_t(i + 1), .born = start + i};
        pictures.push_back({std::to_string(i).c_str(), file, {.pixels = "same"}, start + 300, 0});
        folder.Add(std::to_string(i + 1).c_str(), file, nullptr);
    }
    const auto found =
        BcFollowPictures(pictures, folder, [](const XpString& name) -> const BcPictureContent* {
            ADD_FAILURE() << name;
            return nullptr;
        });
    for (int i = 0; i < 300; ++i)
        EXPECT_EQ(found[size_t(i)].name, std::to_string(i + 1).c_str());
}

TEST(FollowPictures, TellWhatWasMadeOfAPictureFromAnotherOne)
{
    struct Case
    {
        const char* name;
        BcPictureContent then, now; // in a new file with the same name
        bool isSame;
        bool isSameWhateverTheClock; // that was ahead when the picture was seen
    };
    const Case cases[] = {
        {"painted", {.pixels = "a", .taken = "today"}, {.pixels = "b", .taken = "today"}, true, true},
        {"painted, all tags dropped",
         {.pixels = "a", .taken = "today", .frame = "17"},
         {.pixels = "b"},
         true,
         false},
        {"a scan, turned", {.pixels = "a"}, {.pixels = "b"}, true, false},
        {"a scan that got a date", {.pixels = "a"}, {.pixels = "a", .taken = "today"}, true, true},
        {"the camera's clock corrected",
         {.pixels = "a", .taken = "today"},
         {.pixels = "a", .taken = "yesterday", .frame = "17"},
         true,
         true},
        {"a photograph instead of a scan", {.pixels = "a"}, {.pixels = "b", .taken = "today"}, false, false},
        {"the next of its burst",
         {.pixels = "a", .taken = "today", .frame = "17"},
         {.pixels = "b", .taken = "today", .frame = "42"},
         false,
         false},
        {"a raw file of the first generation, converted",
         {.pixels = "a", .taken = "today", .frame = "17"},
         {.pixels = "b", .taken = "today", .frame = "17", .isFinal = true},
         true,
         true},
        {"another raw file",
         {.pixels = "a", .taken = "today", .isFinal = true},
         {.pixels = "b", .taken = "today", .isFinal = true},
         false,
         false},
    };
    for (const Case& c : cases) {
        BcFolderFiles folder;
        folder.Add("1", {.size = 2, .written = start, .number = 2, .born = start, .arrived = start}, nullptr);
        const XpFileFacts file{.size = 1, .written = start - 9, .number = 1, .born = start - 9};
        for (const bool isAhead : {false, true}) {
            const int64_t seen = isAhead ? start + 7200 * second : start - 1;
            const auto found = BcFollowPictures({{"1", file, c.then, seen}}, folder,
                                                [&](const XpString&) { return &c.now; });
            const bool isSame = isAhead ? c.isSameWhateverTheClock : c.isSame;
            EXPECT_EQ(found.front().state, isSame ? BcWhereabouts::Found : BcWhereabouts::Gone)
                << c.name << (isAhead ? ", clock ahead" : "");
        }
    }
}

// What was in the folder earlier isn't an edited version of the picture that had the name since.
TEST(FollowPictures, GiveNothingToAPictureThatComesBackUnderTheNameOfAnother)
{
    const XpFileFacts marked{.size = 1, .written = start, .number = 1, .born = start};
    const XpFileFacts other{.size = 2, .written = start + 1, .number = 2, .born = start + 1};
    const BcPictureContent content{.pixels = "b", .taken = "today"};
    BcFolderFiles both, one, exchanged;
    both.Add("1.JPG", marked, nullptr);
    both.Add("2.JPG", other, nullptr);
    one.Add("1.JPG", marked, &both);
    one.KeepGone(both);
    exchanged.Add("1.JPG", other, &one);
    const auto found =
        BcFollowPictures({{"1.JPG", marked, {.pixels = "a", .taken = "today"}, one.lastArrival}}, exchanged,
                         [&](const XpString&) { return &content; });
    EXPECT_EQ(found.front().state, BcWhereabouts::Gone);
}

// As when a folder is copied to a memory card.
TEST(FollowPictures, LeaveThemWhereTheyAreThoughOthersWereBornInTheSameMoment)
{
    const XpFileFacts file{.size = 1, .written = start, .born = start + 10'000'000};
    BcFolderFiles before, folder;
    for (const char* const name : {"1", "2"})
        before.Add(name, file, nullptr);
    for (const char* const name : {"1", "2"})
        folder.Add(name, file, &before);
    const std::map<XpString, BcPictureContent> contents = {{"1", {.pixels = "a"}}, {"2", {.pixels = "b"}}};
    const auto found = BcFollowPictures({{"2", file, contents.at("2"), start + second}}, folder,
                                        [&](const XpString& name) { return &contents.at(name); });
    EXPECT_EQ(found.front().name, "2");
}

// All in new files, so that each has the name and the date of the one before.
TEST(FollowPictures, FindThemNamedAfterTheirCorrectedDates)
{
    const std::map<XpString, BcPictureContent> contents = {{"2", {.pixels = "a", .taken = "2"}},
                                                           {"3", {.pixels = "b", .taken = "3"}}};
    BcFolderFiles folder;
    std::vector<BcKnownPicture> pictures;
    for (const auto& [name, content] : contents) {
        const int64_t born = start + std::atoi(name) * second;
        folder.Add(name,
                   {.size = 1, .written = born, .number = uint64_t(born), .born = born, .arrived = born},
                   nullptr);
    }
    const XpFileFacts file{.size = 1, .written = start - 9, .number = 1, .born = start - 9};
    pictures.push_back({"1", file, {.pixels = "a", .taken = "1"}, start});
    pictures.push_back({"2", file, {.pixels = "b", .taken = "2"}, start});
    const auto ask = [&](const XpString& name) { return &contents.at(name); };
    const auto found = BcFollowPictures(pictures, folder, ask);
    EXPECT_EQ(found[0].name, "2");
    EXPECT_EQ(found[1].name, "3");
}

TEST(FollowPictures, FindTheOnlyFileThatMayBeAPictureWithAnotherName)
{
    struct Case
    {
        const char* name;
        BcPictureContent then;
        std::vector<BcPictureContent> now; // in new files
        bool isMissing, isFound;
    };
    const BcPictureContent sea{.pixels = "sea", .taken = "1"}, black{.pixels = "black", .taken = "1"};
    const BcPictureContent raw{.pixels = "sea", .taken = "1", .frame = "17", .isFinal = true};
    const BcPictureContent frame{.pixels = "sea", .taken = "1", .frame = "17"};
    const BcPictureContent edited{.pixels = "SEA", .taken = "1", .frame = "17"};
    const BcPictureContent otherRaw{.pixels = "sky", .taken = "1", .frame = "17", .isFinal = true};
    const BcPictureContent otherBlack{.pixels = "black", .taken = "2", .isPlain = true};
    const Case cases[] = {
        {"its date was corrected", sea, {{.pixels = "sea", .taken = "2"}}, false, true},
        {"or there are two", sea, {{.pixels = "sea", .taken = "2"}, {"sea", "", "3"}}, false, false},
        {"another black frame", black, {otherBlack}, false, false},
        {"edited", frame, {edited, {"sky", "", "1", "42"}}, false, true},
        {"or there are two", frame, {edited, {"Sea", "", "1", "17"}}, false, false},
        {"an edited copy of one that has gone", frame, {edited}, true, false},
        {"another one of its second", sea, {{.pixels = "sky", .taken = "1"}}, false, false},
        {"another raw file", raw, {otherRaw}, false, false},
    };
    for (const Case& c : cases) {
        BcFolderFiles folder;
        for (size_t i = 0; i < c.now.size(); ++i)
            folder.Add(std::to_string(i).c_str(), {.size = 1, .written = start + 1, .arrived = start + 1},
                       nullptr);
        const BcKnownPicture picture{"9", {.size = 1, .written = start}, c.then, start, c.isMissing};
        const auto found = BcFollowPictures(
            {picture}, folder, [&](const XpString& name) { return &c.now[size_t(std::atoi(name))]; });
        EXPECT_EQ(found.front().state, c.isFound ? BcWhereabouts::Found : BcWhereabouts::Gone) << c.name;
    }
}

// All have other names, too.
TEST(FollowPictures, KnowABlackFrameByTheCorrectionOfOtherDates)
{
    const BcPictureContent sea{.pixels = "sea", .taken = "2024:09:21 10:00:07 ZOR-9"};
    const BcPictureContent black{.pixels = "black", .taken = "2024:09:21 10:59:00 ZOR-9"};
    const BcPictureContent laterSea{.pixels = "sea", .taken = "2024:09:21 11:00:07 ZOR-9"};
    for (const bool isSameCorrection : {true, false}) {
        const BcPictureContent now{.pixels = "black",
                                   .taken = isSameCorrection ? "2024:09:21 11:59:00" : "2024:09:21 11:58:00",
                                   .isPlain = true};
        const XpFileFacts file{.size = 1, .written = start}, newFile{.size = 1, .arrived = start + 1};
        BcFolderFiles folder;
        for (const char* const name : {"sea", "black"})
            folder.Add(name, newFile, nullptr);
        const auto found =
            BcFollowPictures({{"1", file, sea, start}, {"2", file, black, start}}, folder,
                             [&](const XpString& name) { return name == "sea" ? &laterSea : &now; });
        EXPECT_EQ(found.front().name, "sea");
        EXPECT_EQ(found.back().state, isSameCorrection ? BcWhereabouts::Found : BcWhereabouts::Gone);
    }
}

// There, they have one date, and nothing else by which their files are known.
TEST(FollowPictures, TellTheFramesOfABurstApartOnAMemoryCard)
{
    struct Case
    {
        const char* name;
        int64_t size;
        BcPictureContent now, beside;
        bool isSame;
    };
    const BcPictureContent black{.pixels = "black", .taken = "2", .isPlain = true};
    const BcPictureContent otherBlack{.pixels = "black", .taken = "3", .isPlain = true};
    const Case cases[] = {
        {"the camera's clock corrected", 1, black, {"white", "", "3"}, true},
        {"turned, with its date kept", 2, {"turned", "", "1", "7"}, {"white", "", "3"}, true},
        {"another black frame", 1, black, otherBlack, false},
        {"the next one of that second", 2, {"blue", "", "1"}, {"white", "", "3"}, false},
    };
    const XpFileFacts file{.size = 1, .written = start, .born = start, .arrived = start};
    BcFolderFiles before;
    before.Add("1.JPG", file, nullptr);
    before.Add("2.JPG", file, nullptr);
    for (const Case& c : cases) {
        XpFileFacts now = file;
        now.size = c.size;
        BcFolderFiles folder;
        folder.Add("1.JPG", now, &before);
        folder.Add("2.JPG", file, &before);
        const auto found = BcFollowPictures(
            {{"1.JPG", file, {.pixels = "black", .taken = "1", .frame = "7"}, start}}, folder,
            [&](const XpString& name) { return name == "1.JPG" ? &c.now : &c.beside; });
        EXPECT_EQ(found.front().state, c.isSame ? BcWhereabouts::Found : BcWhereabouts::Gone) << c.name;
    }
}

// It came back for another one, also in the next run of the program.
TEST(FollowPictures, KnowThatABurstOnAMemoryCardHadMoreBlackFrames)
{
    const XpFileFacts file{.size = 1, .written = start, .born = start, .arrived = start};
    const BcPictureContent marked{.pixels = "black", .taken = "1"},
        other{.pixels = "black", .taken = "2", .isPlain = true};
    for (const bool wereTwo : {false, true}) {
        BcFolderFiles first, second, now;
        first.Add("1.JPG", file, nullptr);
        if (wereTwo)
            first.Add("2.JPG", file, nullptr);
        second.Add("1.JPG", file, &first);
        second.KeepGone(first);
        BcFolderFiles remembered;
        remembered.Remember(second.Describe(0));
        now.Add("1.JPG", file, &remembered);
        const auto found =
            BcFollowPictures({{"1.JPG", file, marked, start}}, now, [&](const XpString&) { return &other; });
        EXPECT_EQ(found.front().state, wereTwo ? BcWhereabouts::Gone : BcWhereabouts::Found);
    }
}

// As when it is mounted with other options. Meanwhile the camera's clock was corrected.
TEST(FollowPictures, FindThemOnAShareThatNumbersItsFilesFromNowOn)
{
    XpFileFacts file{.size = 1, .written = start, .arrived = start};
    const BcKnownPicture marked{"1.JPG", file, {.pixels = "a", .taken = "1"}, start};
    const BcPictureContent now{.pixels = "a", .taken = "2"};
    BcFolderFiles before, folder;
    before.Add("1.JPG", file, nullptr);
    file.number = 7;
    folder.Add("1.JPG", file, &before);
    const auto found = BcFollowPictures({marked}, folder, [&](const XpString&) { return &now; });
    EXPECT_EQ(found.front().state, BcWhereabouts::Found);
}

// Some network shares know files only by their names, and raw files of one second have one size and date.
TEST(FollowPictures, FindABurstOfRawFilesThatWasRenumbered)
{
    const XpFileFacts file{.size = 1, .written = start, .arrived = start};
    const std::map<XpString, BcPictureContent> contents = {
        {"1.KT2", {.pixels = "a"}}, {"2.KT2", {.pixels = "b"}}, {"3.KT2", {.pixels = "c"}}};
    BcFolderFiles before, renumbered, culled;
    for (const char* const name : {"2.KT2", "3.KT2", "4.KT2"})
        before.Add(name, file, nullptr);
    for (const char* const name : {"1.KT2", "2.KT2", "3.KT2"})
        renumbered.Add(name, file, &before);
    const BcKnownPicture marked{"3.KT2", file, contents.at("2.KT2"), start};
    const auto ask = [&](const XpString& name) { return &contents.at(name); };
    EXPECT_EQ(BcFollowPictures({marked}, renumbered, ask).front().name, "2.KT2");

    culled.Add("2.KT2", file, &before); // which was its copy all along
    EXPECT_EQ(BcFollowPictures({marked}, culled, ask).front().state, BcWhereabouts::Gone);
}

// Where files have no numbers, a copy with the same date is only known by the name that it has kept.
TEST(FollowPictures, FindTheRenamedOriginalBesideItsCopy)
{
    const XpFileFacts file{.size = 1, .written = start + 1, .arrived = start};
    const BcPictureContent content{.pixels = "sea"};
    BcFolderFiles before, folder;
    before.Add("1 (copy).JPG", file, nullptr);
    before.Add("1.JPG", file, nullptr);
    folder.Add("1 (copy).JPG", file, &before);
    folder.Add("2.JPG", file, &before);
    const auto found = BcFollowPictures({{"1.JPG", file, content, start}}, folder,
                                        [&](const XpString&) { return &content; });
    EXPECT_EQ(found.front().name, "2.JPG");
}

// Both may have been copies of one picture.
TEST(FollowPictures, GiveTheFileToThePictureThatWasThereLately)
{
    const XpFileFacts file{.size = 1, .written = start + 1, .arrived = start + 1};
    const BcPictureContent content{.pixels = "sea"};
    BcFolderFiles folder;
    folder.Add("3.JPG", file, nullptr);
    const auto found = BcFollowPictures({{"1.JPG", file, content, start, 1}, {"2.JPG", file, content, start}},
                                        folder, [&](const XpString&) { return &content; });
    EXPECT_EQ(found.front().state, BcWhereabouts::Gone);
    EXPECT_EQ(found.back().name, "3.JPG");
}

// Numbers are given again, and a copy has the date of its original.
TEST(FollowPictures, TakeNoFileForAPictureThatWentEarlierByItsNumber)
{
    const XpFileFacts file{.size = 1, .written = start + 1, .number = 7, .arrived = start};
    const BcPictureContent now{.pixels = "black", .taken = "2", .isPlain = true};
    BcFolderFiles folder;
    folder.Add("2.JPG", file, nullptr);
    for (const bool isMissing : {false, true}) {
        const auto found = BcFollowPictures(
            {{"1.JPG", file, {.pixels = "black", .taken = "1"}, start, isMissing ? start / second : 0}},
            folder, [&](const XpString&) { return &now; });
        EXPECT_EQ(found.front().state, isMissing ? BcWhereabouts::Gone : BcWhereabouts::Found);
    }
}

// As when a memory card is mounted in another time zone. One new picture may have its time by chance.
TEST(FolderFiles, TellAllTimesThatAreShiftedFromANewOne)
{
    constexpr int64_t quarter = 15 * 60 * second;
    const XpFileFacts file{.size = 1, .written = start, .born = start, .arrived = start};
    BcFolderFiles before;
    before.Add("1.JPG", file, nullptr);
    XpFileFacts now = BcFolderFiles::TakeOff(-quarter, file);
    EXPECT_EQ(before.FindTimeShift({{"1.JPG", now}}), quarter);
    now.size = 2;
    EXPECT_EQ(before.FindTimeShift({{"2.JPG", now}}), 0);
}

// LABEL_SEED=1000000 LABEL_SECONDS=3600 works on others for an hour.
TEST(FollowPictures, GiveEachItsStarsWhateverAPhotographerDoes)
{
    const char* const seconds = std::getenv("LABEL_SECONDS");
    const char* const first = std::getenv("LABEL_SEED");
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    std::map<Volume, int> wrong;
    int rounds = 0;
    for (unsigned seed = first ? unsigned(std::atoi(first)) : 1;
         rounds < 2000 || std::chrono::steady_clock::now() < end; ++seed, ++rounds)
        for (const Volume volume : {Volume::Disk, Volume::Card, Volume::Share, Volume::Cloud, Volume::Nas}) {
            SimulatedWorld world(volume, seed);
            const std::string fault = Photographer(world, seed).Work(12);
            if (!fault.empty() && ++wrong[volume] <= 3)
                ADD_FAILURE() << "volume " << int(volume) << ", seed " << seed << "\n" << fault;
        }
    std::printf("%d rounds on each volume, wrong: %d on disks, %d on cards, %d on shares, %d in clouds, "
                "%d on old ones\n",
                rounds, wrong[Volume::Disk], wrong[Volume::Card], wrong[Volume::Share], wrong[Volume::Cloud],
                wrong[Volume::Nas]);
}
