#include "BcFolderLabels.h"

#include "Photographer.h"
#include "XpDateTime.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr int64_t second = 1'000'000'000;
constexpr int64_t start = 1'700'000'000 * second;

enum class Volume
{
    Disk,
    Card,  // numbers its files anew, and rounds their times
    Share, // doesn't know when files were born
    Cloud, // knows neither their births nor their numbers
    Nas,   // like Cloud, with times in full seconds, and without the time when a file came
};

void PrintTo(Volume volume, std::ostream* out)
{
    *out << int(volume);
}

class SimulatedWorld : public PictureWorld
{
public:
    explicit SimulatedWorld(Volume volume, unsigned seed) : m_volume(volume), m_random(seed) {}

    void Write(const std::string& name, const Shot& shot, bool isNewFile, bool keepsDate) override
    {
        Wait(m_wasOpened ? 100 : quick);
        File& file = m_files[name];
        const int64_t before = file.facts.written;
        if (isNewFile)
            file.facts = Create();
        // On a card, all pictures of a burst have one time. One that is turned in place gets a new date here,
        // because with the old one it could as well be the next picture.
        if (m_volume == Volume::Card && !m_wasOpened && shot.moment)
            file.facts.born = file.facts.arrived = start;
        const bool isOfBurst = file.facts.born == m_burst;
        file.shot = shot;
        file.facts.size = shot.IsRaw() ? 40'000'000 : 1'000'000 + 7919 * shot.pixels + 100 * shot.tags;
        file.facts.written = isOfBurst && !m_wasOpened           ? start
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
        // Raw files of a burst look alike where births aren't known, so no burst is copied to such a volume.
        const bool hasBurst = std::ranges::any_of(
            m_files, [&](const auto& file) { return file.second.facts.written == m_burst; });
        m_volume = Volume(m_random() % (hasBurst ? 2 : 5));
        std::erase_if(m_files, [](const auto& file) { return file.first.starts_with("out/"); });
        for (auto& [name, file] : m_files) {
            Wait(quick);
            Recreate(file, file.facts.written);
        }
        Restart();
        ++m_place;
    }
    void TakeAlong() override
    {
        Save();
        m_home = {m_volume, m_place, m_files, std::move(m_labels), m_lastLook};
        m_labels = {};
        CopyFolder();
    }
    // Writes into the old files, or makes new ones. The program may have been open at home all the time.
    void CopyBack() override
    {
        Restart();
        m_volume = m_home.volume;
        m_files = std::move(m_home.files);
        const bool areNew = m_random() % 2;
        const bool keepsDates = m_random() % 2;
        for (auto& [name, file] : m_files) {
            if (name.starts_with("out/"))
                continue;
            Wait(quick);
            if (areNew)
                Recreate(file, file.facts.written);
            if (!keepsDates)
                file.facts.written = Round(m_now);
            Touch(file);
        }
        std::swap(m_place, m_home.place);
        if (m_random() % 2) {
            m_labels = std::move(m_home.labels);
            m_lastLook = std::move(m_home.lastLook);
            Load();
        }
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

    // A look that is too short to read all pictures that must be read.
    void Glance() override
    {
        Wait();
        LookAtFiles();
        ReadPictures(false);
    }
    // The program looks twice at a folder that is opened, the second time before all pictures are read.
    void Look() override
    {
        if (m_random() % 2)
            Glance();
        Wait();
        LookAtFiles();
        ReadPictures(true);
        m_now += 60 * second; // while the user looks at the pictures
    }
    void Restart() override
    {
        Save();
        m_labels = {};
        m_lastLook.reset();
    }
    void GiveStars(const std::string& name, int stars) override
    {
        m_labels.SetRate(name.c_str(), stars);
        SaveClick();
    }
    void GiveColor(const std::string& name, int color) override
    {
        m_labels.SetColors(name.c_str(), color, BcAllLabelBits);
        SaveClick();
    }
    int GetMarks(const std::string& name) override
    {
        xpint32 rate = 0, color = 0;
        (void)m_labels.GetMarks(name.c_str(), &rate, &color);
        return rate * 10 + color;
    }

private:
    struct File
    {
        XpFileFacts facts;
        Shot shot;
    };

    void LookAtFiles()
    {
        m_wasOpened = true;
        if (m_labels.GetNames().empty()) // as when the program has just been opened
            Load();
        RememberLook();
        const int64_t known = m_lastLook ? m_lastLook->timeShift : 0;
        std::map<XpString, XpFileFacts> files;
        std::set<XpString> names;
        for (const auto& [name, file] : m_files) {
            if (name.starts_with("out/"))
                continue;
            files.emplace(name.c_str(), BcFolderFiles::TakeOff(known, file.facts));
            names.insert(name.c_str());
        }
        BcFolderFiles folder;
        folder.lastArrival = m_labels.GetSeen().second;
        folder.Compare(files, {}, m_lastLook ? &*m_lastLook : nullptr);
        m_labels.SetFiles(std::move(folder), names);
        (void)m_labels.Locate();
    }
    void RememberLook()
    {
        if (m_labels.GetFiles().isComplete && m_labels.GetQuestions().empty())
            m_lastLook = m_labels.GetFiles();
    }
    // Reads some pictures in each round, as some take longer than others.
    void ReadPictures(bool isAll)
    {
        do {
            std::set<XpString> names = m_labels.GetQuestions();
            if (names.empty()) {
                const BcFolderLabels::Work work = m_labels.GetWork();
                names.insert(work.unread.begin(), work.unread.end());
            }
            if (names.empty())
                return;
            for (const XpString& name : names)
                if (m_random() % 2)
                    (void)m_labels.SetContent(name, m_labels.GetFiles().files.at(name),
                                              GetContent(m_files.at(name.c_str()).shot));
            (void)m_labels.Locate();
        } while (isAll);
    }
    void SaveClick()
    {
        if (m_random() % 2)
            Save();
        if (m_random() % 4 == 0)
            Restart();
        LookAtFiles();
        ReadPictures(true);
        Save();
    }
    void Save()
    {
        Load();
        RememberLook();
        m_saved = m_labels.GetLabels();
        std::set<XpString> names;
        for (BcLabel& label : m_saved) {
            if (!label.picture.missing && !label.isAside && !names.insert(label.picture.name).second)
                ADD_FAILURE() << "two labels for " << label.picture.name.c_str();
            if (label.key.IsEmpty())
                label.key.Format("%d", ++m_lastKey);
            label.stored = label.picture;
        }
        if (m_lastLook && !m_saved.empty()) {
            m_savedLook = m_lastLook->Describe(m_labels.GetSeen().first);
            m_savedPlace = m_place;
        }
        m_labels.SetSaved(m_saved);
    }
    void Load()
    {
        std::vector<BcLabel> labels = m_saved;
        if (m_savedPlace != m_place) // a copy, of which this computer remembers nothing
            for (BcLabel& label : labels)
                label.picture = label.picture.ForOthers();
        else if (!m_lastLook && !m_savedLook.IsEmpty())
            m_lastLook.emplace().Remember(m_savedLook);
        (void)m_labels.Load(labels);
    }
    void Wait(unsigned longest = 100)
    {
        m_now += int64_t(m_random() % longest + 1) * second + m_random() % second;
    }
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
            while (std::ranges::any_of(m_files, [&](const auto& file) { // numbers of deleted files are free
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
            content.subSecond = std::to_string(shot.frame).c_str();
        content.isFinal = shot.IsRaw();
        content.isPlain = !shot.pixels;
        return content;
    }

    static constexpr unsigned quick = 4; // seconds: a burst comes, and is copied, within a minute

    struct Home
    {
        Volume volume{};
        int place = 0;
        std::map<std::string, File> files{};
        BcFolderLabels labels{};
        std::optional<BcFolderFiles> lastLook{};
    };

    Volume m_volume;
    int m_place = 0; // another one for each copy of the folder
    Home m_home;     // the original folder, while a copy is in use
    std::mt19937 m_random;
    int64_t m_now = start;
    int64_t m_burst = start; // when a whole burst was written
    std::map<std::string, File> m_files;
    bool m_wasOpened = false;
    BcFolderLabels m_labels;
    std::optional<BcFolderFiles> m_lastLook; // the last look after which all pictures were found
    std::vector<BcLabel> m_saved;            // in the label file
    XpString m_savedLook;                    // the last look, as this computer remembers it
    int m_savedPlace = 0;
    int m_lastKey = 0;
};

} // namespace

// When files with both spellings are there, they are two pictures.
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

TEST(FollowPictures, ReadsNoOtherPictureWhenOneIsEdited)
{
    std::vector<BcKnownPicture> pictures;
    BcFolderFiles folder;
    for (const char* const name : {"1", "2", "3"}) {
        const int64_t born = start + std::atoi(name);
        XpFileFacts file{.size = 1, .written = born, .number = uint64_t(born), .born = born, .changed = born};
        pictures.push_back({name, file, {.pixels = name, .taken = "today"}, start + 9});
        if (pictures.size() == 1)
            file = {.size = 2, .written = start + second, .number = 7, .born = start + second};
        folder.Add(name, file, nullptr);
    }
    const BcPictureContent edited{.pixels = "edited", .taken = "today"};
    const auto found = BcFollowPictures(pictures, folder, [&](const XpString& name) {
        EXPECT_EQ(name, XpString("1"));
        return &edited;
    });
    EXPECT_EQ(found.front().name, "1");
}

TEST(FollowPictures, TellWhatWasMadeOfAPictureFromAnotherOne)
{
    struct Case
    {
        const char* name;
        BcPictureContent then, now; // in a new file with the same name
        bool isSame;
    };
    const Case cases[] = {
        {"painted", {.pixels = "a", .taken = "today"}, {.pixels = "b", .taken = "today"}, true},
        {"painted, all tags dropped",
         {.pixels = "a", .taken = "today", .subSecond = "17"},
         {.pixels = "b"},
         true},
        {"a scan, turned", {.pixels = "a"}, {.pixels = "b"}, true},
        {"a scan that got a date", {.pixels = "a"}, {.pixels = "a", .taken = "today"}, true},
        {"the camera's clock corrected",
         {.pixels = "a", .taken = "today"},
         {.pixels = "a", .taken = "yesterday", .subSecond = "17"},
         true},
        {"a photograph instead of a scan", {.pixels = "a"}, {.pixels = "b", .taken = "today"}, false},
        {"the next of its burst",
         {.pixels = "a", .taken = "today", .subSecond = "17"},
         {.pixels = "b", .taken = "today", .subSecond = "42"},
         false},
        {"a raw file of the first generation, converted",
         {.pixels = "a", .taken = "today", .subSecond = "17"},
         {.pixels = "b", .taken = "today", .subSecond = "17", .isFinal = true},
         true},
        {"another raw file",
         {.pixels = "a", .taken = "today", .isFinal = true},
         {.pixels = "b", .taken = "today", .isFinal = true},
         false},
    };
    for (const Case& c : cases) {
        BcFolderFiles folder;
        folder.Add("1", {.size = 2, .written = start, .number = 2, .born = start, .arrived = start}, nullptr);
        const XpFileFacts file{.size = 1, .written = start - 9, .number = 1, .born = start - 9};
        for (const int64_t seen : {start - 1, start + 7200 * second}) { // also when the clock was ahead
            const auto found = BcFollowPictures({{"1", file, c.then, seen}}, folder,
                                                [&](const XpString&) { return &c.now; });
            EXPECT_EQ(found.front().state, c.isSame ? BcWhereabouts::Found : BcWhereabouts::Gone)
                << c.name << ", seen " << seen;
        }
    }
}

// The picture that comes back was in the folder earlier, so it isn't an edited version of the marked one.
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

// Scripts write the edited picture beside the original, or under its name after they have moved it away. The
// program sees each step.
TEST(FollowPictures, FindWhatAScriptHasMadeOfThem)
{
    struct Case
    {
        const char* name;
        BcPictureContent now;
        int64_t born, named; // after the picture
        bool isMissing, isNameFree, isSame;
    };
    constexpr int64_t hour = 3600 * second;
    const BcPictureContent edited{.pixels = "b", .taken = "today"}, withoutDate{.pixels = "b"};
    const Case cases[] = {
        {"renamed", edited, hour, hour + hour, false, false, true},
        {"the next of its burst", edited, 5 * second, hour, false, false, false},
        {"renamed, all tags dropped", withoutDate, hour, hour + second, false, false, true},
        {"a scan that was there all along", withoutDate, hour, hour + hour, false, false, false},
        {"the original moved away", edited, hour, hour, true, true, true},
        {"another one had its name since", edited, hour, hour, true, false, false},
    };
    const XpFileFacts file{.size = 1, .written = start, .number = 1, .born = start, .changed = start};
    for (const Case& c : cases) {
        const int64_t born = start + c.born;
        const XpFileFacts later{
            .size = 2, .written = born, .number = 2, .born = born, .changed = start + c.named};
        BcFolderFiles before, folder;
        if (!c.isMissing) {
            before.Add("1.JPG", file, nullptr);
            before.Add("tmp.JPG", later, nullptr);
        }
        folder.Add("1.JPG", later, &before);
        BcKnownPicture picture{"1.JPG", file, {.pixels = "a", .taken = "today"}, before.lastArrival};
        picture.missing = c.isMissing;
        picture.isNameFree = c.isNameFree;
        const auto found = BcFollowPictures({picture}, folder, [&](const XpString&) { return &c.now; });
        EXPECT_EQ(found.front().state, c.isSame ? BcWhereabouts::Found : BcWhereabouts::Gone) << c.name;
    }
}

// The user deletes a picture and renumbers the others: the next one isn't an edited version of it.
TEST(FollowPictures, GiveNothingToTheNextOneThatGetsTheName)
{
    struct Case
    {
        const char* name;
        BcPictureContent now;
        int64_t written, born, named; // after the picture
        bool wasBeside, isMissing;
    };
    constexpr int64_t hour = 3600 * second;
    const BcPictureContent burst{.pixels = "b", .taken = "today"}, scan{.pixels = "b"};
    const BcPictureContent edited{.pixels = "b", .taken = "today", .subSecond = "17"};
    const Case cases[] = {
        {"of a burst that a cloud has brought in an hour", burst, 1, hour, hour + hour, true, false},
        {"of scans that were copied a moment ago", scan, -hour, second, 9 * second, true, false},
        {"of a burst, from another computer", burst, 1, hour, hour, false, true},
        {"an edited one, after the original was deleted", edited, hour, hour, hour + hour, true, true},
    };
    for (const Case& c : cases)
        for (const bool areBirthsKnown : {true, false}) {
            const int64_t born = areBirthsKnown ? start : 0;
            const XpFileFacts file{.size = 1, .written = start - hour, .number = 1, .born = born};
            const XpFileFacts next{.size = 2,
                                   .written = file.written + c.written,
                                   .number = 2,
                                   .born = born ? born + c.born : 0,
                                   .changed = start + c.named};
            BcFolderFiles before, folder;
            if (!c.isMissing)
                before.Add("1.JPG", file, nullptr);
            if (c.wasBeside)
                before.Add("2.JPG", next, nullptr);
            folder.Add("1.JPG", next, &before);
            BcKnownPicture picture{"1.JPG", file, c.now, before.lastArrival};
            picture.content.pixels = "a";
            picture.missing = picture.isNameFree = c.isMissing;
            const auto found = BcFollowPictures({picture}, folder, [&](const XpString&) { return &c.now; });
            EXPECT_EQ(found.front().state, BcWhereabouts::Gone) << c.name << ", births " << areBirthsKnown;
        }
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

// The camera's clock is corrected in new files, which are named after their dates. So each gets the name and
// the date that the next picture had.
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
    const BcPictureContent raw{.pixels = "sea", .taken = "1", .subSecond = "17", .isFinal = true};
    const BcPictureContent frame{.pixels = "sea", .taken = "1", .subSecond = "17"};
    const BcPictureContent edited{.pixels = "SEA", .taken = "1", .subSecond = "17"};
    const BcPictureContent otherRaw{.pixels = "sky", .taken = "1", .subSecond = "17", .isFinal = true};
    const BcPictureContent otherBlack{.pixels = "black", .taken = "2", .isPlain = true};
    const Case cases[] = {
        {"its date was corrected", sea, {{.pixels = "sea", .taken = "2"}}, false, true},
        {"or there are two", sea, {{.pixels = "sea", .taken = "2"}, {"sea", "3"}}, false, false},
        {"it and its copy", sea, {{.pixels = "sea", .taken = "2"}, {"sea", "2"}}, false, true},
        {"another black frame", black, {otherBlack}, false, false},
        {"edited", frame, {edited, {"sky", "1", "42"}}, false, true},
        {"or there are two", frame, {edited, {"Sea", "1", "17"}}, false, false},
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

// The folder was restored from a backup, and all got other names.
TEST(FollowPictures, TellAPictureFromItsCopyWithAnotherDate)
{
    const std::map<XpString, BcPictureContent> contents = {{"3", {.pixels = "sea", .taken = "1"}},
                                                           {"4", {.pixels = "sea", .taken = "2"}}};
    BcFolderFiles folder;
    for (const auto& [name, content] : contents)
        folder.Add(name, {.size = 1, .written = start + 1, .arrived = start + 1}, nullptr);
    const XpFileFacts file{.size = 1, .written = start};
    const auto found =
        BcFollowPictures({{"1", file, contents.at("4"), start}, {"2", file, contents.at("3"), start}}, folder,
                         [&](const XpString& name) { return &contents.at(name); });
    EXPECT_EQ(found.front().name, "4");
    EXPECT_EQ(found.back().name, "3");
}

// The clock of the camera is corrected in all pictures, and all are renamed, too.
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

// On a card, the files of a burst have the same date, and no numbers by which they could be known.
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
        {"the camera's clock corrected", 1, black, {"white", "3"}, true},
        {"turned, with its date kept", 2, {"turned", "1", "7"}, {"white", "3"}, true},
        {"another black frame", 1, black, otherBlack, false},
        {"the next one of that second", 2, {"blue", "1"}, {"white", "3"}, false},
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
            {{"1.JPG", file, {.pixels = "black", .taken = "1", .subSecond = "7"}, start}}, folder,
            [&](const XpString& name) { return name == "1.JPG" ? &c.now : &c.beside; });
        EXPECT_EQ(found.front().state, c.isSame ? BcWhereabouts::Found : BcWhereabouts::Gone) << c.name;
    }
}

// The other black frame was taken away, and has come back in place of the marked one. The program remembers
// from its last run that there were two.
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

// The share is mounted with other options now. Meanwhile the camera's clock was corrected.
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

// Some network shares know files only by their names. Raw files of one second have one size and date, and so
// have those that a program wrote at once.
TEST(FollowPictures, FindABurstOfRawFilesThatWasRenumbered)
{
    const std::map<XpString, BcPictureContent> contents = {
        {"1.KT2", {.pixels = "a"}}, {"2.KT2", {.pixels = "b"}}, {"3.KT2", {.pixels = "c"}}};
    const auto ask = [&](const XpString& name) { return &contents.at(name); };
    for (const int64_t written : {start, start + 1}) {
        const XpFileFacts file{.size = 1, .written = written, .arrived = start};
        BcFolderFiles before, renumbered, culled;
        for (const char* const name : {"2.KT2", "3.KT2", "4.KT2"})
            before.Add(name, file, nullptr);
        for (const char* const name : {"1.KT2", "2.KT2", "3.KT2"})
            renumbered.Add(name, file, &before);
        const BcKnownPicture marked{"3.KT2", file, contents.at("2.KT2"), start};
        EXPECT_EQ(BcFollowPictures({marked}, renumbered, ask).front().name, "2.KT2");

        culled.Add("2.KT2", file, &before); // was there all along, as a copy of the marked picture
        EXPECT_EQ(BcFollowPictures({marked}, culled, ask).front().state, BcWhereabouts::Gone);
    }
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

// The file may be either of two pictures that were copies of each other. One of them was missing before.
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

// New files get the numbers of deleted ones, and a copy has the date of its original.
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

TEST(FollowPictures, FindTheRawFileBesideOneThatWasMadeOfItAndGotItsNumber)
{
    const XpFileFacts file{.size = 1, .written = start + 1, .number = 7, .arrived = start};
    const BcPictureContent content{.pixels = "sea", .taken = "1", .isFinal = true};
    BcFolderFiles folder;
    folder.Add("2.PNX", {.size = 2, .written = start + 3, .number = 7, .arrived = start + 3}, nullptr);
    folder.Add("3.KT2", {.size = 1, .written = start + 4, .number = 8, .arrived = start + 4}, nullptr);
    const auto found = BcFollowPictures({{"1.KT2", file, content, start + 2, 1}}, folder,
                                        [&](const XpString&) { return &content; });
    EXPECT_EQ(found.front().name, "3.KT2");
}

namespace {

// Looks at the folder once, and notes in the picture what its label would remember.
void Look(BcKnownPicture& picture, const BcFolderFiles& folder, const BcPictureContent& now,
          BcWhereabouts::State expected)
{
    const auto found = BcFollowPictures({picture}, folder, [&](const XpString&) { return &now; });
    EXPECT_EQ(found.front().state, expected);
    picture.seen = found.front().seen;
    picture.missing = expected == BcWhereabouts::Gone;
}

} // namespace

// The copy was made after the stars were given.
TEST(FollowPictures, GiveNothingToTheCopyBesideADeletedPicture)
{
    const BcPictureContent content{.pixels = "sea"};
    const XpFileFacts file{.size = 1, .written = start, .arrived = start};
    XpFileFacts copy = file;
    copy.arrived += second;
    BcFolderFiles both, first, next;
    both.Add("1.JPG", file, nullptr);
    both.Add("1 (copy).JPG", copy, nullptr);
    first.Add("1 (copy).JPG", copy, &both);
    next.Add("1 (copy).JPG", copy, &first);
    BcKnownPicture picture{"1.JPG", file, content, start};
    Look(picture, both, content, BcWhereabouts::Found);
    Look(picture, first, content, BcWhereabouts::Gone);
    Look(picture, next, content, BcWhereabouts::Gone);
}

TEST(FollowPictures, FindAPictureThatWasStillOnItsWayBack)
{
    const BcPictureContent content{.pixels = "sea"};
    BcFolderFiles folder;
    folder.Add("2.JPG", {.size = 1, .written = start, .arrived = start + 1}, nullptr);
    BcKnownPicture picture{"1.JPG", {.size = 2, .written = start}, content, start};
    Look(picture, folder, {}, BcWhereabouts::Gone);
    Look(picture, folder, content, BcWhereabouts::Found);
}

// A folder that was copied to another computer while somebody had moved the picture away for a moment.
TEST(FollowPictures, PreferTheNameAmongCopiesOfAPictureThatIsBack)
{
    const BcPictureContent content{.pixels = "sea", .isFinal = true};
    const XpFileFacts file{.size = 1, .written = start, .arrived = start};
    BcFolderFiles folder;
    folder.Add("1 (copy).KT2", file, nullptr);
    folder.Add("1.KT2", file, nullptr);
    const auto found = BcFollowPictures({{"1.KT2", {.size = 1, .written = start}, content, 0, 1}}, folder,
                                        [&](const XpString&) { return &content; });
    EXPECT_EQ(found.front().name, "1.KT2");
}

// Two developments of one photograph.
TEST(FollowPictures, GiveAnEditedFileToNoneOfTwoThatItMayBe)
{
    const XpFileFacts file{.size = 1, .written = start};
    const BcPictureContent edited{.pixels = "edited", .taken = "1", .subSecond = "17"};
    BcFolderFiles folder;
    folder.Add("3.JPG", {.size = 2, .written = start + 1, .arrived = start + 1}, nullptr);
    const auto found =
        BcFollowPictures({{"1.JPG", file, {.pixels = "bright", .taken = "1", .subSecond = "17"}, start},
                          {"2.JPG", file, {.pixels = "dark", .taken = "1", .subSecond = "17"}, start}},
                         folder, [&](const XpString&) { return &edited; });
    for (const BcWhereabouts& picture : found)
        EXPECT_EQ(picture.state, BcWhereabouts::Gone);
}

TEST(FollowPictures, KnowAPictureThatWasNeverReadAfterAnEdit)
{
    const XpFileFacts file{.size = 1, .written = start, .number = 7, .born = start + 1};
    XpFileFacts now = file;
    now.size = 2;
    BcFolderFiles folder;
    folder.Add("1.JPG", now, nullptr);
    BcKnownPicture picture{"1.JPG", file, {}, start};
    Look(picture, folder, {.pixels = "sea", .taken = "today"}, BcWhereabouts::Found);
}

// All times are shifted when a memory card is mounted in another time zone. A single new picture may have a
// shifted time by chance.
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

class FollowPicturesOn : public testing::TestWithParam<Volume>
{
};

// LABEL_SEED=1000000 LABEL_SECONDS=3600 tries other random cases for an hour.
TEST_P(FollowPicturesOn, GivesEachItsStarsWhateverAPhotographerDoes)
{
    const char* const seconds = std::getenv("LABEL_SECONDS");
    const char* const first = std::getenv("LABEL_SEED");
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    int faults = 0;
    std::string shortest;
    int rounds = 0;
    for (unsigned seed = first ? unsigned(std::atoi(first)) : 1;
         rounds < 1000 || std::chrono::steady_clock::now() < end; ++seed, ++rounds) {
        SimulatedWorld world(GetParam(), seed);
        const std::string fault = Photographer(world, seed).Work(12);
        if (!fault.empty() && (++faults == 1 || fault.size() < shortest.size()))
            shortest = "seed " + std::to_string(seed) + "\n" + fault;
    }
    EXPECT_EQ(faults, 0) << "of " << rounds << " rounds, such as " << shortest;
    std::printf("%d rounds\n", rounds);
}

INSTANTIATE_TEST_SUITE_P(AllVolumes, FollowPicturesOn,
                         testing::Values(Volume::Disk, Volume::Card, Volume::Share, Volume::Cloud,
                                         Volume::Nas));
