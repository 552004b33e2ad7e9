#include "BcFolderLabels.h"

#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <ctime>

namespace {

int GetMarks(const BcFolderLabels& labels, const char* name)
{
    xpint32 rate = 0, color = 0;
    (void)labels.GetMarks(name, &rate, &color);
    return rate * 10 + color;
}

void Save(BcFolderLabels& labels, const ScratchFolder& folder)
{
    BcLabelFile file(folder.GetPath());
    (void)file.Read();
    std::vector<BcLabel> saved = labels.GetLabels();
    ASSERT_EQ(file.Write(&saved), XpOK);
    labels.SetSaved(saved);
}

void Open(BcFolderLabels& labels, const ScratchFolder& folder, const BcFolderFiles& files)
{
    BcLabelFile file(folder.GetPath());
    ASSERT_EQ(file.Read(), XpOK);
    (void)labels.Load(file.GetLabels());
    labels.SetFiles(files, {"1.JPG"});
    (void)labels.Locate();
}

// Looks at a folder in which 1.JPG has this size; 0 when there is no file.
void Look(BcFolderLabels& labels, int size)
{
    BcFolderFiles files;
    if (size)
        files.Add("1.JPG", {.size = size, .written = size}, nullptr);
    labels.SetFiles(files, {"1.JPG"});
    (void)labels.Locate();
}

} // namespace

// The window still shows the old name when the user clicks.
TEST(FolderLabels, GoToAFileThatWasRenamedRightBeforeTheClick)
{
    const XpFileFacts file{.size = 1, .written = 1, .number = 7, .born = 1};
    for (const bool isMarked : {true, false}) {
        BcFolderFiles before, now;
        before.Add("1.JPG", file, nullptr);
        now.Add("2.JPG", file, &before);
        BcFolderLabels labels;
        if (isMarked)
            labels.Load({{.picture = {"1.JPG", file}, .rate = 2, .color = 4}});
        labels.SetFiles(before, {"1.JPG"});
        (void)labels.Locate();
        labels.SetRate("1.JPG", 5);
        labels.SetFiles(now, {"1.JPG", "2.JPG"});
        (void)labels.Locate();
        EXPECT_EQ(GetMarks(labels, "2.JPG"), isMarked ? 54 : 50);
        EXPECT_EQ(GetMarks(labels, "1.JPG"), 0);
    }
}

// The labels don't know the old name: the folder had no marks yet, or the file had just come.
TEST(FolderLabels, GoToTheFileThatWasShownThoughItsOldNameIsNotKnown)
{
    const XpFileFacts shown{.size = 1, .written = 1, .number = 7, .born = 1};
    struct Case
    {
        const char* what;
        const char* name;
        XpFileFacts file;
        const char* expected;
    };
    const Case cases[] = {
        {"renamed", "2.JPG", shown, "2.JPG"},
        {"saved anew", "1.JPG", {.size = 2, .written = 2, .number = 8, .born = 2}, "1.JPG"},
        {"another one with its number", "2.JPG", {.size = 2, .written = 2, .number = 7, .born = 2}, "1.JPG"},
    };
    for (const Case& c : cases) {
        BcFolderFiles now;
        now.Add(c.name, c.file, nullptr);
        BcFolderLabels labels;
        labels.SetRate("1.JPG", 5, shown);
        labels.SetFiles(now, {"1.JPG"});
        (void)labels.Locate();
        EXPECT_EQ(GetMarks(labels, c.expected), 50) << c.what;
    }
}

// Import programs rename each picture, and the next one gets the old name. Or pictures exchange theirs.
TEST(FolderLabels, GoToTheFilesThatWereShownThoughOthersHaveTheirNames)
{
    const XpFileFacts first{.size = 1, .written = 1, .number = 7, .born = 1};
    const XpFileFacts second{.size = 2, .written = 2, .number = 8, .born = 2};
    const XpFileFacts third{.size = 3, .written = 3, .number = 9, .born = 3};
    // Raw files of a burst, copied back from a backup.
    const XpFileFacts restored{.size = 1, .written = 1, .number = 8, .born = 4};
    const XpFileFacts restoredNext{.size = 1, .written = 1, .number = 7, .born = 5};
    const auto forgetBirth = [](XpFileFacts file) { // as on a server
        file.born = 0;
        return file;
    };
    struct Case
    {
        const char* what;
        std::map<XpString, XpFileFacts> seen, shown, now;
        std::map<XpString, int> expected; // 3 stars for the first, 4 for the second
    };
    const Case cases[] = {
        {"next one",
         {},
         {{"1.JPG", first}},
         {{"1.JPG", second}, {"2.JPG", first}},
         {{"1.JPG", 0}, {"2.JPG", 30}}},
        {"exchanged",
         {{"1.JPG", first}, {"2.JPG", second}},
         {{"1.JPG", first}, {"2.JPG", second}},
         {{"1.JPG", second}, {"2.JPG", first}},
         {{"1.JPG", 40}, {"2.JPG", 30}}},
        {"renumbered",
         {{"1.JPG", first}, {"2.JPG", second}, {"3.JPG", third}},
         {{"1.JPG", first}, {"2.JPG", second}},
         {{"2.JPG", first}, {"3.JPG", second}, {"4.JPG", third}},
         {{"2.JPG", 30}, {"3.JPG", 40}, {"4.JPG", 0}}},
        {"later of two",
         {{"1.JPG", first}},
         {{"1.JPG", second}},
         {{"2.JPG", first}, {"3.JPG", second}},
         {{"2.JPG", 0}, {"3.JPG", 40}}},
        {"restored",
         {{"1.JPG", first}},
         {{"1.JPG", first}},
         {{"1.JPG", restored}, {"2.JPG", restoredNext}},
         {{"1.JPG", 30}, {"2.JPG", 0}}},
        {"restored on a server",
         {},
         {{"1.JPG", forgetBirth(first)}},
         {{"1.JPG", forgetBirth(restored)}, {"2.JPG", forgetBirth(restoredNext)}},
         {{"1.JPG", 30}, {"2.JPG", 0}}},
    };
    for (const Case& c : cases) {
        BcFolderFiles before, now;
        for (const auto& [name, file] : c.seen)
            before.Add(name, file, nullptr);
        std::set<XpString> names;
        for (const auto& [name, file] : c.now) {
            now.Add(name, file, &before);
            names.insert(name);
        }
        BcFolderLabels labels;
        labels.SetFiles(before, {});
        (void)labels.Locate();
        for (const auto& [name, file] : c.shown) {
            labels.SetRate(name, file.number == first.number ? 3 : 4, file);
            names.insert(name);
        }
        labels.SetFiles(now, names);
        (void)labels.Locate();
        for (const auto& [name, marks] : c.expected)
            EXPECT_EQ(GetMarks(labels, name.c_str()), marks) << c.what << ", " << name.c_str();
    }
}

// A slow server may not have answered yet when the labels are saved.
TEST(FolderLabels, StayWhereTheyWereGivenUntilSomebodyLooks)
{
    const XpFileFacts file{.size = 1, .written = 1, .number = 7, .born = 1};
    for (const char* const seenLast : {"1.JPG", "2.JPG"}) { // by the labels; the window has the other name
        const char* const clicked = *seenLast == '1' ? "2.JPG" : "1.JPG";
        BcFolderFiles before, now;
        before.Add(seenLast, file, nullptr);
        now.Add("2.JPG", file, &before);
        BcFolderLabels labels;
        labels.SendAhead({.picture = {}, .rate = 2, .color = 4}, seenLast);
        labels.SetFiles(before, {seenLast});
        (void)labels.Confirm(seenLast, file, {});
        labels.SetRate(clicked, 5, file);
        const ScratchFolder folder;
        Save(labels, folder);
        EXPECT_EQ(GetMarks(labels, clicked), 50);
        EXPECT_EQ(GetMarks(labels, seenLast), 24);
        labels.SetFiles(now, {"1.JPG", "2.JPG"});
        (void)labels.Locate();
        EXPECT_EQ(GetMarks(labels, "2.JPG"), 54) << seenLast;
        EXPECT_EQ(GetMarks(labels, "1.JPG"), 0) << seenLast;
    }
}

// The clicked picture isn't read yet, and may be the marked one that is missing. So the label file has the
// click under the name of the file, which is then renamed.
TEST(FolderLabels, StayWithARenamedPictureWhenTheyAreReadAgain)
{
    const XpFileFacts file{.size = 1, .written = 1, .number = 7, .born = 1};
    const XpFileFacts gone{.size = 2, .written = 2, .number = 8, .born = 2};
    BcFolderFiles none, before, now;
    before.Add("1.JPG", file, &none);
    now.Add("2.JPG", file, &before);
    const ScratchFolder folder;
    BcFolderLabels labels;
    (void)labels.Load({{.picture = {"3.JPG", gone, {.pixels = "sea", .taken = "1"}}, .rate = 2}});
    labels.SetFiles(before, {});
    (void)labels.Locate();
    labels.SetRate("1.JPG", 5, file);
    Save(labels, folder);
    labels.SetFiles(now, {"1.JPG", "2.JPG"});
    (void)labels.Locate();
    EXPECT_TRUE(labels.HasClicks());
    for (int i = 0; i < 2; ++i) {
        BcLabelFile stored(folder.GetPath());
        ASSERT_EQ(stored.Read(), XpOK);
        (void)labels.Load(stored.GetLabels());
        EXPECT_EQ(GetMarks(labels, "2.JPG"), 50);
        EXPECT_EQ(GetMarks(labels, "1.JPG"), 0);
        Save(labels, folder);
    }
    labels.SetRate("1.JPG", 3, file); // the window still has the old name
    labels.SetFiles(now, {"1.JPG", "2.JPG"});
    (void)labels.Locate();
    EXPECT_EQ(GetMarks(labels, "2.JPG"), 30);
}

// On a busy computer, the labels are saved before the program looks at the folder again, in which all
// pictures were renumbered.
TEST(FolderLabels, AreSavedForTheFileThatWasClicked)
{
    const XpFileFacts clicked{.size = 1, .written = 1, .number = 1, .born = 1};
    BcFolderFiles before, now;
    before.Add("1.JPG", clicked, nullptr);
    now.Add("1.JPG", {.size = 2, .written = 2, .number = 2, .born = 2}, nullptr);
    now.Add("2.JPG", clicked, nullptr);
    BcFolderLabels labels, next;
    labels.SetFiles(before, {"1.JPG"});
    (void)labels.Locate();
    labels.SetRate("1.JPG", 5);
    (void)next.Load(labels.GetLabels());
    next.SetFiles(now, {"1.JPG", "2.JPG"});
    (void)next.Locate();
    EXPECT_EQ(GetMarks(next, "1.JPG"), 0);
    EXPECT_EQ(GetMarks(next, "2.JPG"), 50);
}

// Until the picture is known, the grid shows the stars in its file.
TEST(FolderLabels, TellThatStarsAreDueOnceThePictureIsKnown)
{
    const BcPictureContent sea{.pixels = "sea", .taken = "1"};
    const XpFileFacts file{.size = 2, .written = 2};
    BcFolderFiles files;
    files.Add("1.PNX", file, nullptr);
    BcFolderLabels labels;
    BcLabel label{.picture = {"1.PNX", {.size = 1, .written = 1}, sea}, .rate = 3};
    label.picture.isRateDue = true;
    (void)labels.Load({label});
    labels.SetFiles(files, {"1.PNX"});
    (void)labels.Locate();
    EXPECT_FALSE(labels.IsRateDue("1.PNX"));
    EXPECT_TRUE(labels.SetContent("1.PNX", file, sea));
    EXPECT_TRUE(labels.Locate());
    EXPECT_TRUE(labels.IsRateDue("1.PNX"));
}

// On a slow server, the user clicks long before the pictures are read. There, files have no numbers.
TEST(FolderLabels, StayWithTheNameUntilThePictureIsRead)
{
    const BcPictureContent sea{.pixels = "sea", .taken = "1"};
    const BcPictureContent turned{.pixels = "SEA", .taken = "1"};
    const BcPictureContent other{.pixels = "sky", .taken = "2"};
    struct Case
    {
        const char* name;
        BcPictureContent now;
        int marks;
    };
    const Case cases[] = {{"as it was", sea, 56}, {"turned", turned, 56}, {"another one", other, 4}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const ScratchFolder folder;
        const XpFileFacts file{.size = 2, .written = 2};
        BcFolderFiles files;
        files.Add("1.JPG", file, nullptr);
        BcFolderLabels before;
        BcLabel label{.picture = {"1.JPG", {.size = 1, .written = 1}, sea}, .rate = 5, .color = 2};
        (void)before.Load({label});
        Save(before, folder);

        BcFolderLabels labels;
        Open(labels, folder, files);
        EXPECT_EQ(GetMarks(labels, "1.JPG"), 52);
        labels.SetColors("1.JPG", 4, 4);
        EXPECT_TRUE(labels.HasClicks());
        Save(labels, folder);
        EXPECT_FALSE(labels.HasClicks()) << "the user may quit";

        BcFolderLabels next;
        Open(next, folder, files);
        for (BcFolderLabels* const either : {&labels, &next}) {
            EXPECT_EQ(GetMarks(*either, "1.JPG"), 56);
            EXPECT_TRUE(either->SetContent("1.JPG", file, c.now));
            (void)either->Locate();
            EXPECT_EQ(GetMarks(*either, "1.JPG"), c.marks);
            EXPECT_FALSE(either->HasClicks());
        }
        // When another picture has taken the name, the label of the former one waits for its return.
        Save(next, folder);
        BcLabelFile stored(folder.GetPath());
        ASSERT_EQ(stored.Read(), XpOK);
        for (const BcLabel& each : stored.GetLabels())
            EXPECT_EQ(each.rate * 10 + each.color, each.picture.missing ? 52 : c.marks);
    }
}

// A slow server needs seconds to save the labels, and their picture may be found in that time. The user must
// not be told then that they are lost.
TEST(FolderLabels, AreSavedThoughTheirPictureIsFoundMeanwhile)
{
    for (const bool isMarked : {true, false}) {
        BcFolderLabels labels;
        if (isMarked)
            (void)labels.Load({{.picture = {"1.JPG", {.size = 1, .written = 1}}, .rate = 2}});
        labels.SetRate("1.JPG", 5);
        std::vector<BcLabel> saved = labels.GetLabels();
        for (BcLabel& label : saved)
            label.key = label.picture.name;
        Look(labels, 1);
        EXPECT_TRUE(labels.HasClicks());
        labels.SetSaved(saved);
        EXPECT_FALSE(labels.HasClicks());
        EXPECT_TRUE(labels.HasNews()) << "whose they are";

        saved = labels.GetLabels();
        labels.SetRate("1.JPG", 4);
        Look(labels, 1);
        labels.SetSaved(saved);
        EXPECT_TRUE(labels.HasClicks()) << "the last one";
    }
}

// The program was closed before it had written the stars into the pictures. Since then, other pictures, which
// have stars of their own, may have got the names.
TEST(FolderLabels, AreNoNewerThanThoseOfAPictureInDoubt)
{
    const BcPictureContent sea{.pixels = "sea", .taken = "1"}, other{.pixels = "sky", .taken = "2"};
    const XpFileFacts file{.size = 2, .written = 2};
    BcFolderFiles files;
    files.Add("1.JPG", file, nullptr);
    for (const bool isKnown : {true, false}) // or the click was saved before its picture was known
        for (const bool isSame : {true, false}) {
            BcLabel label{.picture = {"1.JPG", {.size = 1, .written = 1}, sea}, .rate = 5};
            label.picture.isRateDue = isKnown;
            if (!isKnown)
                label.doubtful = {.rate = 4, .isSaved = true};
            BcFolderLabels labels;
            (void)labels.Load({label});
            labels.SetFiles(files, {"1.JPG"});
            (void)labels.Locate();
            EXPECT_FALSE(labels.IsRateDue("1.JPG"));
            EXPECT_TRUE(labels.SetContent("1.JPG", file, isSame ? sea : other));
            (void)labels.Locate();
            EXPECT_EQ(labels.IsRateDue("1.JPG"), isSame || !isKnown);
        }
}

TEST(FolderLabels, AreFoundAgainAfterASaveThoughOthersHaveGoneMeanwhile)
{
    BcFolderLabels labels;
    for (const char* const name : {"1.JPG", "2.JPG"})
        labels.SendAhead({.picture = {}, .rate = 5}, name);
    std::vector<BcLabel> saved = labels.GetLabels();
    for (BcLabel& label : saved)
        label.key = label.picture.name + "/1";
    labels.LetGo("1.JPG");
    labels.SetSaved(saved);
    const std::vector<BcLabel> left = labels.GetLabels();
    ASSERT_EQ(left.size(), 1U);
    EXPECT_EQ(left.front().key, XpString("2.JPG/1"));
}

TEST(FolderLabels, StayWhenAnotherPictureIsSentAheadDuringASave)
{
    BcFolderLabels labels, others;
    for (BcFolderLabels* const either : {&labels, &others})
        either->SendAhead({.picture = {}, .rate = either == &labels ? 3 : 5}, "1.JPG");
    std::vector<BcLabel> saved = labels.GetLabels();
    saved.front().key = "1.JPG/1";
    labels.SendAhead(others.GetLabels().front(), "2.JPG");
    labels.SetSaved(saved);
    const std::vector<BcLabel> left = labels.GetLabels();
    EXPECT_EQ(left.size(), 2U);
    for (const BcLabel& label : left)
        EXPECT_EQ(label.key, XpString(label.rate == 3 ? "1.JPG/1" : ""));
}

// A memory card was full, and the same pictures are copied to it once more.
TEST(FolderLabels, CanOnlyBeLostWithAPictureThatArrives)
{
    const XpFileFacts file{.size = 1, .written = 1};
    for (const bool arrives : {true, false}) {
        BcLabel label{.picture = {"1.JPG", file, {.pixels = "sea", .taken = "1"}}, .rate = 5};
        const ScratchFolder folder;
        BcFolderLabels labels;
        labels.SendAhead(label, "1.JPG");
        Save(labels, folder);
        labels.LetGo("1.JPG");
        EXPECT_FALSE(labels.HasClicks());

        label.rate = 3;
        labels.SendAhead(label, "1.JPG");
        if (arrives)
            (void)labels.Confirm("1.JPG", file, label.picture.content);
        else
            labels.LetGo("1.JPG");
        EXPECT_EQ(labels.HasClicks(), arrives);
        EXPECT_EQ(GetMarks(labels, "1.JPG"), arrives ? 30 : 0);

        // Another program may bring the picture later. The older stars must not be written over those in its
        // file.
        BcFolderFiles files;
        files.Add("1.JPG", file, nullptr);
        Open(labels, folder, files);
        (void)labels.SetContent("1.JPG", file, label.picture.content);
        (void)labels.Locate();
        EXPECT_EQ(GetMarks(labels, "1.JPG"), 30);
    }
}

// Moves all labels there, back, and there again. If each picture were compared with all labels, ten times as
// many would take a hundred times as long.
TEST(FolderLabels, MoveAsQuicklyAmongThousands)
{
    const auto move = [](int count) {
        std::vector<BcLabel> labels;
        for (int i = 1; i <= count; ++i) {
            const XpString number = std::to_string(i).c_str();
            const XpFileFacts file{.size = i, .written = i, .number = uint64_t(i), .born = i};
            labels.push_back({.picture = {number + ".JPG", file, {.pixels = number}}, .rate = i % 5 + 1});
        }
        BcFolderLabels here, there;
        (void)here.Load(labels);
        const std::clock_t start = std::clock();
        for (const bool isBack : {false, true, false}) {
            BcFolderLabels& from = isBack ? there : here;
            BcFolderLabels& to = isBack ? here : there;
            for (const BcLabel& label : labels)
                to.SendAhead(label, label.picture.name);
            if (isBack) { // they are saved once in a while
                std::vector<BcLabel> saved = to.GetLabels();
                for (BcLabel& label : saved)
                    label.key = label.picture.name;
                to.SetSaved(saved);
                (void)to.Load(saved);
            }
            for (const BcLabel& label : labels) {
                (void)to.Confirm(label.picture.name, label.picture.file, label.picture.content);
                to.SetRateWritten(label.picture.name, label.rate, label.picture.file);
                (void)from.LetGo(label.picture.name);
            }
        }
        const std::clock_t time = std::clock() - start;
        for (const BcLabel& label : labels)
            EXPECT_EQ(GetMarks(there, label.picture.name), label.rate * 10);
        return time;
    };
    EXPECT_LT(move(10'000), 40 * move(1000));
}

TEST(FolderLabels, AreFoundAfterStarsWereWrittenIntoOnePicture)
{
    const XpFileFacts before{.size = 1, .written = 1, .number = 1, .born = 1};
    const XpFileFacts written{.size = 1, .written = 2, .number = 2, .born = 2};
    for (const bool wasAnySearched : {true, false}) {
        BcFolderFiles files;
        files.Add("1.PNX", before, nullptr);
        BcFolderLabels labels;
        (void)labels.Load({{.picture = {"1.PNX", before}, .rate = 5}});
        labels.SendAhead({.picture = {}, .rate = 3}, "2.PNX");
        labels.SetFiles(files, {"1.PNX"});
        (void)labels.Locate();
        if (wasAnySearched)
            (void)labels.LetGo("3.PNX");
        labels.SetRateWritten("1.PNX", 5, written);
        (void)labels.LetGo("1.PNX");
        labels.SendAhead({.picture = {"1.PNX", written}, .rate = 5}, "4.PNX"); // it comes back
        (void)labels.LetGo("2.PNX");                                           // and this one never came
        EXPECT_EQ(labels.GetLabels().size(), 1U);
    }
}

// A picture that is moved in that moment must take its labels along.
TEST(FolderLabels, AreThereWhileTheLabelFileIsReadAgain)
{
    BcFolderLabels labels;
    Look(labels, 1);
    labels.SetRate("1.JPG", 5);
    Look(labels, 1);
    (void)labels.Load({});
    EXPECT_EQ(GetMarks(labels, "1.JPG"), 50);
}

TEST(FolderLabels, GoWithAPictureThatIsDeletedRightAfterTheClick)
{
    BcFolderLabels labels;
    Look(labels, 1);
    labels.SetRate("1.JPG", 5);
    labels.LetGo("1.JPG");
    Look(labels, 0);
    Look(labels, 2);
    EXPECT_EQ(GetMarks(labels, "1.JPG"), 0) << "a new picture";
}

// Two programs are at work on one folder, and the other one has read the picture, or knows only its name.
TEST(FolderLabels, AreAsAnotherProgramHasGivenThemSince)
{
    const BcKnownPicture picture{"1.JPG", {.size = 1, .written = 1}, {.pixels = "sea", .taken = "1"}};
    const XpFileFacts file{.size = 2, .written = 2};
    for (const bool isRead : {true, false}) {
        BcFolderLabels labels;
        (void)labels.Load({{.picture = picture, .rate = 5, .key = "1.JPG", .stored = picture}});
        BcFolderFiles files;
        files.Add("1.jpg", file, nullptr); // as a memory card spells it
        labels.SetFiles(files, {"1.jpg"});
        (void)labels.Locate();
        labels.SetRate("1.jpg", 3);
        std::vector<BcLabel> saved = labels.GetLabels();
        saved.front().stored = saved.front().picture;
        labels.SetSaved(saved);
        (void)labels.Load(saved);
        EXPECT_EQ(GetMarks(labels, "1.jpg"), 30);

        BcLabel& label = saved.front();
        if (isRead)
            label = {.picture = {"1.jpg", file, picture.content}, .rate = 1, .key = "1.JPG"};
        else
            label.doubtful.rate = 1;
        (void)labels.Load(saved);
        EXPECT_EQ(GetMarks(labels, "1.jpg"), 10);
    }
}

TEST(FolderLabels, GivenInDoubtAreSeenByAnotherProgram)
{
    const BcKnownPicture picture{"1.JPG", {.size = 1, .written = 1}, {.pixels = "sea", .taken = "1"}};
    BcLabel label{.picture = picture, .rate = 5, .key = "1.JPG", .stored = picture};
    BcFolderLabels labels;
    (void)labels.Load({label});
    label.doubtful = {.rate = 3, .isSaved = true};
    (void)labels.Load({label});
    EXPECT_EQ(GetMarks(labels, "1.JPG"), 30);
}

TEST(FolderLabels, OfAProgramThatKnowsOnlyNamesCountInDoubt)
{
    const ScratchFolder folder;
    BcLabelFile file(folder.GetPath());
    std::vector<BcLabel> labels{{.picture = {.name = "1.JPG"},
                                 .rate = 5,
                                 .color = 2,
                                 .doubtful = {.rate = {}, .color = 4, .changedColors = 4}}};
    ASSERT_EQ(file.Write(&labels), XpOK);
    std::string text = ReadWholeFile(file.GetPath());
    text.replace(text.find("<integer>5"), 10, "<integer>1");
    text.replace(text.find("<integer>6"), 10, "<integer>5");
    folder.Write("QMXLabelInfo.xml", text);
    ASSERT_EQ(file.Read(), XpOK);
    BcLabel label = file.GetLabels().front();
    label.doubtful.PutInto(&label.rate, &label.color);
    EXPECT_EQ(label.rate * 10 + label.color, 15);
}

// All of them would take many times the memory that the file takes.
TEST(FolderLabels, AreNotReadFromMillionsOfEntries)
{
    const ScratchFolder folder;
    std::string entries;
    for (int i = 0; i <= 1'000'000; ++i)
        entries += "<key>" + std::to_string(i) + "</key><true/>";
    folder.Write("QMXLabelInfo.xml", "<plist><dict>" + entries + "</dict></plist>");
    EXPECT_EQ(BcLabelFile(folder.GetPath()).Read(), XpErrIniLoad);
}

// A copy got the name of its original, which is in the trash.
TEST(FolderLabels, StayAwayWhenTheUserTakesThemAway)
{
    const BcPictureContent sea{.pixels = "sea", .taken = "1"};
    const XpFileFacts original{.size = 1, .written = 1, .number = 1, .born = 1};
    const XpFileFacts copy{.size = 1, .written = 2, .number = 2, .born = 2};
    std::vector<BcLabel> saved{{.picture = {"1.JPG", original, sea, 9, 9}, .rate = 5, .key = "1.JPG/1"},
                               {.picture = {"1.JPG", copy, sea, 9}, .rate = 3, .key = "1.JPG"}};
    BcFolderLabels labels;
    (void)labels.Load(saved);
    const auto look = [&] {
        BcFolderFiles files;
        files.Add("1.JPG", copy, nullptr);
        labels.SetFiles(files, {"1.JPG"});
        (void)labels.Locate();
        for (const XpString& name : std::set<XpString>(labels.GetQuestions()))
            EXPECT_TRUE(labels.SetContent(name, copy, sea));
        (void)labels.Locate();
        return GetMarks(labels, "1.JPG");
    };
    EXPECT_EQ(look(), 30);
    labels.SetRate("1.JPG", 0);
    EXPECT_EQ(look(), 0);
    labels.SetRateWritten("1.JPG", 0, {});
    EXPECT_EQ(look(), 0);
    EXPECT_EQ(look(), 0);
}
