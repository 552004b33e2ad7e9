#include "Application.h"

#include "BfDocumentWriterImplJPEG.h"
#include "ChildProcess.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "PictureFile.h"
#include "RawFile.h"
#include "Scene.h"
#include "ScratchFolder.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "XpFile.h"
#include "XpImageIoJpeg.h"
#include "XpImageIoTiff.h"
#include "XpMemoryFile.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cmath>
#include <functional>
#include <future>
#include <stdexcept>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

// Whatever happens while a picture is saved: the old file or the complete new one is there, and the user
// knows.

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int rawWidth = 320;
constexpr int rawHeight = 240;

RawFile CameraFile()
{
    RawFileOptions options;
    options.width = rawWidth;
    options.height = rawHeight;
    RawFile raw(options);
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {96, 128}); // small previews make for quick saves
    return raw;
}

XpString WriteCameraFile(const ScratchFolder& folder, const char* name)
{
    const XpString path = folder / name;
    if (!CameraFile().Save(path.c_str()))
        throw std::runtime_error("no raw file");
    return path;
}

// Red grows to the right, green downwards, so that each colour tells its place.
std::vector<uint8_t> Gradient(int width, int height)
{
    std::vector<uint8_t> rgb;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (const int value : {64 + x * 128 / width, 64 + y * 128 / height, 128})
                rgb.push_back(static_cast<uint8_t>(value));
    return rgb;
}

// Returns a segment of a JPEG file.
std::string Segment(char marker, const std::string& content)
{
    const size_t length = content.size() + 2;
    return std::string{'\xFF', marker, char(length >> 8), char(length)} + content;
}

XpPoint PlaceInGradient(const uint16_t* pixel, int width, int height)
{
    return {((pixel[0] >> 8) - 64) * width / 128, ((pixel[1] >> 8) - 64) * height / 128};
}

XpString WriteTiff(const ScratchFolder& folder, const char* name, XpSize size, int exifOrientation = 1)
{
    const std::vector<uint8_t> bytes =
        EncodeTiff(Gradient(size.w, size.h), size.w, size.h, {.orientation = exifOrientation});
    return folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

std::unique_ptr<XpPixmapRGB16> ReadTiff(const XpString& path)
{
    XpFile file(path);
    return file.Open(XpOpenRead) == XpOK ? XpImageIoTiff().LoadRGB16(&file, 0, nullptr, nullptr, nullptr)
                                         : nullptr;
}

std::unique_ptr<quor_velmic::IVmImage> ReadRaw(const XpString& path)
{
    std::unique_ptr<quor_velmic::IVmImage> image;
    const quor_velmic::FileHandle file(fopen(path, "rb"));
    const bool isRead =
        OpenImage(image, file.get(), quor_velmic::VmImageTypePNX) == 0 && image->Load(file.get()) == 0;
    return isRead ? std::move(image) : nullptr;
}

bool IsComplete(const XpString& path)
{
    switch (BfGetFileKind(path)) {
    case BF_FILE_KIND_RAW:
        return ReadRaw(path) != nullptr;
    case BF_FILE_KIND_JPEG:
        return XpImageIoJpeg().Load(path, 1, nullptr, false, false) != nullptr;
    default:
        return ReadTiff(path) != nullptr;
    }
}

struct Format
{
    int type;
    const char* target;
};
constexpr Format formats[] = {
    {BF_FILE_KIND_RAW, "b.pnx"}, {BF_FILE_KIND_JPEG, "b.jpg"}, {BF_FILE_KIND_TIFF, "b.tif"}};

// While it saves a picture over its own file, somebody gives that three stars.
class SaveWithNewStars : public BfDocumentWriterImplJPEG
{
public:
    SaveWithNewStars(BfDocumentWriter* owner, int givenAt)
        : BfDocumentWriterImplJPEG(owner, true, {XpColorSpaceSrgb, {}, 0, false, 90, 8}), m_givenAt(givenAt)
    {
    }
    int OnProgress(int percent) override
    {
        const int result = BfDocumentWriterImplJPEG::OnProgress(percent);
        if (percent < m_givenAt || m_giving.valid())
            return result;
        m_giving = std::async(std::launch::async, [path = GetPath()] {
            return XpImageIo::CreateByPathname(path)->SetRating(path, 3);
        });
        (void)m_giving.wait_for(std::chrono::milliseconds(200)); // it may have to wait for the save
        return result;
    }
    XpResult GetAnswer() { return m_giving.get(); }

private:
    const int m_givenAt;
    std::future<XpResult> m_giving;
};

} // namespace

TEST(BfDocumentWriter, KeepsTheOldFileAndSaysSoWhenASaveFails)
{
    struct Case
    {
        const char* name;
        std::array<int, 3> results; // one for each format
        const char* message;        // for the user
        std::function<void(const XpString& folder, const XpString& target)> spoil;
    };
    const auto withPermissions = [](mode_t ofFolder, mode_t ofTarget) {
        return [=](const XpString& folder, const XpString& target) {
            chmod(target, ofTarget);
            chmod(folder, ofFolder);
            ChildProcess::GiveUpRoot();
        };
    };
    constexpr std::array<int, 3> denied = {XpErrFileAccessDenied, XpErrFileAccessDenied,
                                           XpErrFileAccessDenied};
    constexpr const char* writeProtected = "could not be written";
    std::vector<Case> cases = {
        {"full disk",
         {XpErrFileWrite, XpErrFile, XpErrFileWrite},
         "“b.",
         [](const XpString&, const XpString&) { ChildProcess::LimitFileSize(2000); }},
        {"read-only folder", denied, writeProtected, withPermissions(0555, 0666)},
        {"read-only file", denied, writeProtected, withPermissions(0777, 0444)},
    };
    // A folder like /tmp takes new files, but none may replace a file of another user.
    const bool isRoot = geteuid() == 0;
    if (isRoot)
        cases.push_back({"failing rename",
                         {XpErrFileWrite, XpErrFileCopyMove, XpErrFileCopyMove},
                         writeProtected,
                         withPermissions(01777, 0666)});

    for (const Case& c : cases)
        for (size_t i = 0; i < std::size(formats); ++i) {
            const Format& format = formats[i];
            SCOPED_TRACE(std::string(c.name) + ", " + format.target);
            const ScratchFolder folder;
            const XpString source = WriteCameraFile(folder, "a.pnx");
            const XpString target = folder.Write(format.target, "the only picture of that day");
            ChildProcess saving([&] {
                Application application;
                const XpSharedPtr<BfDocument> document = application.Open(source);
                c.spoil(folder.GetPath(), target);
                const int result = Save(document, MakeWriter(format.type), target);
                const std::vector<XpString> messages = application.log.TakeMessages();
                const bool isTold = messages.size() == 1 && messages[0].Find(c.message) >= 0;
                // Only the changes to a raw file would be lost: an export can be repeated in another place.
                const bool isHelped = c.message != writeProtected || (messages[0].Find("“Save as…”") >= 0) ==
                                                                         (format.type == BF_FILE_KIND_RAW);
                return isTold && isHelped ? result : -result;
            });
            EXPECT_EQ(saving.Wait(), c.results[i]);
            EXPECT_EQ(ReadWholeFile(target), "the only picture of that day");
            EXPECT_EQ(folder.List(), std::string("a.pnx ") + format.target + " ");
        }
    if (!isRoot)
        GTEST_SKIP() << "all passed but one: only root can make somebody else's file";
}

TEST(BfDocumentWriter, LeavesTheOldOrTheCompleteFileWhenCancelledAtAnyMoment)
{
    using std::chrono::steady_clock;
    Application application;
    const ScratchFolder folder("/dev/shm"); // so many files would keep a disk busy for long
    const XpSharedPtr<BfDocument> document = application.Open(WriteCameraFile(folder, "a.pnx"));
    ASSERT_TRUE(document);
    for (const Format& format : formats) {
        SCOPED_TRACE(format.target);
        const XpString target = folder / format.target;
        const auto start = steady_clock::now();
        ASSERT_EQ(Save(document, MakeWriter(format.type), target), XpOK);
        const auto duration = steady_clock::now() - start;
        (void)application.log.TakeCodes();

        constexpr int moments = 8;
        for (int i = 0; i < moments; ++i) {
            folder.Write(format.target, "old");
            const auto writer = MakeWriter(format.type);
            ASSERT_EQ(writer->Store(document, target), XpOK);
            std::this_thread::sleep_for(duration * i / moments);
            BfPostEvent(document, BF_NOTIFY_PROGRESS_ABORT, BfMakeData(BF_COMMAND_SAVE));
            const XpResult result = writer->Wait();
            EXPECT_TRUE(result == XpOK || result == BfSaveCancelled) << result;
            EXPECT_TRUE(result == XpOK ? IsComplete(target) : ReadWholeFile(target) == "old");
            EXPECT_EQ(folder.List(), std::string("a.pnx ") + format.target + " ");
            EXPECT_THAT(
                application.log.TakeCodes(),
                testing::Contains(result == XpOK ? BF_NOTIFY_FILE_SAVED : BF_NOTIFY_SAVE_FINISHED).Times(1));
        }
        unlink(target);
    }
    EXPECT_THAT(application.log.TakeMessages(), IsEmpty());
}

TEST(BfDocumentWriter, StopsAtOnceWhenCancelledBeforeItBegins)
{
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> document = application.Open(WriteCameraFile(folder, "a.pnx"));
    for (const Format& format : formats) {
        const auto writer = MakeWriter(format.type);
        writer->Cancel();
        EXPECT_EQ(Save(document, writer, folder / format.target), BfSaveCancelled) << format.target;
    }
    EXPECT_EQ(folder.List(), "a.pnx ");
}

// Two tabs, and a batch beside them, may write into one folder or even onto one file.
TEST(BfDocumentWriterThreads, WritesCompleteFilesSideBySide)
{
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> documents[] = {
        application.Open(WriteCameraFile(folder, "a.pnx")),
        application.Open(WriteTiff(folder, "c.tif", {300, 200})),
    };
    for (const Format& format : {formats[1], formats[2]}) {
        std::vector<XpSharedPtr<BfDocumentWriter>> writers;
        for (const XpSharedPtr<BfDocument>& document : documents) {
            writers.push_back(MakeWriter(format.type));
            ASSERT_EQ(writers.back()->Store(document, folder / format.target), XpOK);
        }
        for (const auto& writer : writers)
            EXPECT_EQ(writer->Wait(), XpOK);
        EXPECT_TRUE(IsComplete(folder / format.target));
    }
    EXPECT_EQ(folder.List(), "a.pnx b.jpg b.tif c.tif ");
}

TEST(BfDocumentWriterThreads, WritesTheSamePictureWhileTheDisplayDevelops)
{
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> document = application.Open(WriteTiff(folder, "a.tif", {600, 450}));
    BfDocument::SetCurrent(document);
    ASSERT_EQ(Save(document, MakeWriter(BF_FILE_KIND_TIFF), folder / "quiet.tif"), XpOK);
    const auto writer = MakeWriter(BF_FILE_KIND_TIFF);
    ASSERT_EQ(writer->Store(document, folder / "busy.tif"), XpOK);
    while (!writer->IsFinished())
        document->StartRendering();
    document->StopRendering();
    BfDocument::SetCurrent(nullptr);
    EXPECT_EQ(writer->Wait(), XpOK);
    const auto quiet = ReadTiff(folder / "quiet.tif");
    const auto busy = ReadTiff(folder / "busy.tif");
    ASSERT_TRUE(quiet && busy && quiet->bytes == busy->bytes);
    EXPECT_EQ(memcmp(quiet->buffer, busy->buffer, size_t(quiet->bytes)), 0);
}

// The window may close while a save runs.
TEST(BfDocumentWriterThreads, FinishesTheFileBeforeItGoes)
{
    Application application;
    const ScratchFolder folder;
    XpSharedPtr<BfDocument> document = application.Open(WriteCameraFile(folder, "a.pnx"));
    for (const Format& format : formats) {
        document->SetWriter(MakeWriter(format.type));
        ASSERT_EQ(document->GetWriter()->Store(document, folder / format.target), XpOK);
        document->SetWriter(nullptr);
        EXPECT_TRUE(IsComplete(folder / format.target));
    }
    (void)application.log.Take(); // the events name the document
    EXPECT_EQ(document.use_count(), 1) << "a document that nobody can free";
}

TEST(BfDocumentWriter, KeepsAllVersionsOfARawFile)
{
    Application application;
    const ScratchFolder folder;
    RawFile raw = CameraFile();
    raw.AddVersion("", "2024:01:01 10:00:00");
    raw.AddVersion("First", "2024:01:02 10:00:00").Set(0x8024, TagType::SLong, {10});
    raw.AddVersion("Second", "").Set(0x8024, TagType::SLong, {20});
    raw.currentVersion = 1;
    const XpString path = folder / "a.pnx";
    ASSERT_TRUE(raw.Save(path.c_str()));
    const auto original = ReadRaw(path);

    const XpSharedPtr<BfDocument> document = application.Open(path);
    ASSERT_TRUE(document);
    BfVersionStack& versions = *document->GetVersionStack();
    ASSERT_EQ(versions.GetCount(), 3U);
    const xpint32 added = versions.Insert(*versions.Find(1), true);
    versions.Find(added)->GetParameters()->GetUserParameter()->Exposure = 300;
    versions.SetCurrentId(added);
    // The version as shot stays in the file, though it is deleted here.
    versions.Erase(BfVersionStack::AsShotVersionId());
    document->GetImageInformation()->SetOrientation(1);
    ASSERT_EQ(Save(document, MakeWriter(BF_FILE_KIND_RAW), path), XpOK);

    const auto saved = ReadRaw(path);
    ASSERT_TRUE(saved);
    ASSERT_EQ(saved->GetVersionCount(), 4);
    EXPECT_EQ(saved->GetCurrentVersion(), 3);
    EXPECT_EQ(saved->GetVersion(3)->Exposure, 300);
    EXPECT_EQ(saved->GetVersion(1)->date, "2024:01:02 10:00:00");
    EXPECT_EQ(saved->GetVersion(2)->date, "");
    EXPECT_EQ(saved->GetVersion(2)->KVDShoulder, original->GetVersion(2)->KVDShoulder);
    EXPECT_EQ(saved->GetRotation(), 1);
    for (int y = 0; y < original->GetHeight(); ++y)
        ASSERT_EQ(memcmp(saved->GetSourcePlanar()->GetRow(y), original->GetSourcePlanar()->GetRow(y),
                         size_t(original->GetWidth()) * 2),
                  0)
            << "row " << y;
}

TEST(BfDocumentWriter, SaysThatAPictureIsTooLarge)
{
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> document = application.Open(WriteTiff(folder, "a.tif", {65501, 8}));
    ASSERT_TRUE(document);
    EXPECT_EQ(Save(document, MakeWriter(BF_FILE_KIND_JPEG), folder / "b.jpg"), XpErrImageCodec);
    EXPECT_THAT(application.log.TakeMessages(),
                ElementsAre(BfFormatString("Errors/File/TooLargeForJpeg", "b.jpg")));
    EXPECT_EQ(Save(document, MakeWriter(BF_FILE_KIND_TIFF), folder / "b.tif"), XpOK);
    EXPECT_EQ(folder.List(), "a.tif b.tif ");
}

TEST(BfDocumentWriter, SavesNothingWhereADiskWas)
{
    Application application;
    const ScratchFolder folder;
    WriteTiff(folder, "disk/a.tif", {60, 40});
    const XpSharedPtr<BfDocument> document = application.Open(folder / "disk/a.tif");
    ASSERT_TRUE(document);
    ASSERT_EQ(rename(folder / "disk", folder / "pulled out"), 0);
    // Pictures can still be saved in any other folder, and the user has to know that.
    const XpString message = BfFormatString("Errors/File/OriginalGone", "a.tif");
    EXPECT_EQ(Save(document, MakeWriter(BF_FILE_KIND_TIFF), folder / "disk/a.tif"), XpErrFileNotFound);
    EXPECT_THAT(application.log.TakeMessages(), ElementsAre(message));
    ASSERT_EQ(mkdir(folder / "disk", 0777), 0);
    for (const Format& format : {formats[1], formats[2]}) {
        EXPECT_EQ(Save(document, MakeWriter(format.type), folder / "disk" + "/" + format.target),
                  XpErrFileNotFound);
        EXPECT_THAT(application.log.TakeMessages(), ElementsAre(message));
        EXPECT_EQ(Save(document, MakeWriter(format.type), folder / format.target), XpOK) << "elsewhere";
    }
    EXPECT_EQ(folder.List(), "b.jpg b.tif disk pulled out pulled out/a.tif ");
}

TEST(BfDocumentWriter, KeepsStarsThatAreGivenDuringASave)
{
    Application application;
    const ScratchFolder folder;
    RawFile raw = CameraFile();
    raw.makerNote.Set(0x2002, TagType::Long, {1});
    ASSERT_TRUE(raw.Save((folder / "a.pnx").c_str()));
    const XpString path = folder / "b.jpg";
    for (const int givenAt : {50, 100}) { // 100: the new file is about to take the place of the old one
        SCOPED_TRACE(givenAt);
        ASSERT_EQ(Save(application.Open(folder / "a.pnx"), MakeWriter(BF_FILE_KIND_JPEG), path), XpOK);
        BfDocumentWriter owner(BF_FILE_KIND_NONE, true, XpColorSpaceSrgb, 0, 0, nullptr, 0, false);
        auto save = std::make_unique<SaveWithNewStars>(&owner, givenAt);
        ASSERT_EQ(save->Start(application.Open(path), path), XpOK);
        save->Finish();
        EXPECT_EQ(owner.GetResult(), XpOK);
        EXPECT_EQ(save->GetAnswer(), XpOK);
        application.notifications.RemoveAndDeleteObserver(std::move(save));
        uint32_t stars = 0;
        EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK);
        EXPECT_EQ(stars, 3U);
    }
}

// The stars lie in the maker note, which nobody reads when it is too long: the large preview of a JPEG file,
// which lies there too, must not go along.
TEST(BfDocumentWriter, KeepsStarsFromFormatToFormat)
{
    Application application;
    const ScratchFolder folder;
    RawFileOptions options;
    options.width = rawWidth;
    options.height = rawHeight;
    for (int i = 0; i < rawWidth * rawHeight; ++i)
        options.mosaic.push_back(uint16_t(1000 + i * 7919 % 9000)); // makes for large files
    RawFile raw(options);
    raw.MakeRewritable();
    raw.makerNote.Set(0x2002, TagType::Long, {4});
    ASSERT_TRUE(raw.Save((folder / "a.pnx").c_str()));
    XpString source = folder / "a.pnx";
    for (const char* name : {"b.jpg", "c.tif", "d.tif", "e.jpg"}) {
        const XpString path = folder / name;
        ASSERT_EQ(Save(application.Open(source), MakeWriter(BfGetFileKind(path)), path), XpOK);
        uint32_t stars = 0;
        EXPECT_EQ(XpImageIo::CreateByPathname(path)->GetRating(path, &stars), XpOK) << name;
        EXPECT_EQ(stars, 4U) << name;
        source = path;
    }
}

// Another program puts files of the same size under each other's names.
TEST(BfDocumentWriter, NeverWritesTheSamplesOfAnotherPicture)
{
    Application application;
    const ScratchFolder folder;
    const XpString path = WriteCameraFile(folder, "a.pnx");
    const XpSharedPtr<BfDocument> document = application.Open(path);
    ASSERT_TRUE(document);
    RawFileOptions options = MakeVariedOptions(rawWidth, rawHeight);
    RawFile other(options);
    other.MakeRewritable();
    ASSERT_TRUE(other.Save(path.c_str()));
    const std::string before = ReadWholeFile(path);
    for (const char* target : {"a.pnx", "b.pnx"}) {
        EXPECT_EQ(Save(document, MakeWriter(BF_FILE_KIND_RAW), folder / target), XpErrImageReplaced);
        EXPECT_THAT(application.log.TakeMessages(),
                    ElementsAre(BfGetErrorString(XpErrImageReplaced, "a.pnx")));
    }
    EXPECT_TRUE(ReadWholeFile(path) == before);
    EXPECT_EQ(folder.List(), "a.pnx ");
}

// Rectangles are those that the user drew on the picture as it is shown; files hold it as the sensor lay.
TEST(BfDocumentWriter, WritesTheAreaThatTheUserDrew)
{
    struct Case
    {
        int exifOrientation;
        XpRect drawn;
        bool trim;
        XpSize size;
        XpPoint start; // of the written picture in the source
        int written;   // orientation
    };
    const Case cases[] = {
        {1, {}, true, {600, 400}, {0, 0}, 1},
        {1, {10, 20, 110, 70}, true, {100, 50}, {10, 20}, 1},
        {8, {10, 20, 110, 70}, true, {50, 100}, {530, 10}, 8},
        {3, {10, 20, 110, 70}, true, {100, 50}, {490, 330}, 3},
        {6, {10, 20, 110, 70}, true, {50, 100}, {20, 290}, 6},
        {6, {0, 0, 200, 300}, false, {300, 200}, {0, 0}, 6},
        {2, {}, true, {600, 400}, {599, 0}, 1},
        {5, {10, 20, 110, 70}, true, {50, 100}, {69, 10}, 8},
    };
    Application application;
    const ScratchFolder folder;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.exifOrientation);
        const XpSharedPtr<BfDocument> document =
            application.Open(WriteTiff(folder, "a.tif", {600, 400}, c.exifOrientation));
        ASSERT_TRUE(document);
        const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_TIFF, false, XpColorSpaceSrgb, 0,
                                                               8, &c.drawn, 0, c.trim);
        ASSERT_EQ(Save(document, writer, folder / "b.tif"), XpOK);

        const auto picture = ReadTiff(folder / "b.tif");
        ASSERT_TRUE(picture);
        EXPECT_EQ((XpSize{picture->width, picture->height}), c.size);
        const XpPoint start = PlaceInGradient(picture->Row(0), 600, 400);
        EXPECT_NEAR(start.x, c.start.x, 12);
        EXPECT_NEAR(start.y, c.start.y, 8);
        EXPECT_EQ(XpImageIoTiff().GetTiffTagManager(folder / "b.tif")->GetIFD(0)->GetShort(274), c.written);
    }
}

// Titles, keywords and comments that other programs have put into a picture.
TEST(BfDocumentWriter, TakesAlongWhatOtherProgramsHaveStored)
{
    const std::string comment = Segment('\xFE', "A comment");
    const std::string title =
        Segment('\xE1', std::string("http://ns.adobe.com/xap/1.0/\0<x:xmpmeta>A title</x:xmpmeta>", 59));
    const std::string secondTitle =
        Segment('\xE1', std::string("http://ns.adobe.com/xap/1.0/\0<x:xmpmeta/>", 41));
    const std::string keyword = Segment('\xED', std::string("Photoshop 3.0\0"
                                                            "8BIM\4\4\0\0\0\0\0\10\x1C\2\x19\0\3Elk",
                                                            34));
    const std::string unknown = Segment('\xEB', std::string(65533, 'j'));
    const std::string coding = Segment('\xEE', std::string("Adobe\0\x64\0\0\0\0\1", 12));
    const std::vector<uint8_t> encoded = EncodeJpeg(Gradient(60, 40), 60, 40, 90);
    std::string bytes(encoded.begin(), encoded.end());
    bytes.insert(2, comment + title + coding + secondTitle + keyword + unknown);

    struct Case
    {
        const char* from;
        const char* to;
        int type;
        std::vector<std::string> kept;
    };
    const Case cases[] = {
        {"a.jpg", "b.jpg", BF_FILE_KIND_JPEG, {comment, title, secondTitle, keyword, unknown}},
        {"a.jpg", "b.tif", BF_FILE_KIND_TIFF, {title.substr(33), keyword.substr(18)}},
        {"b.tif", "c.jpg", BF_FILE_KIND_JPEG, {title, keyword}},
    };
    Application application;
    const ScratchFolder folder;
    folder.Write("a.jpg", bytes);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.to);
        const auto writer =
            std::make_shared<BfDocumentWriter>(c.type, false, XpColorSpaceSrgb, 90, 8, nullptr, 0, false);
        ASSERT_EQ(Save(application.Open(folder / c.from), writer, folder / c.to), XpOK);
        const std::string written = ReadWholeFile(folder / c.to);
        for (const std::string& part : c.kept)
            EXPECT_NE(written.find(part), std::string::npos) << part.substr(0, 40);
        EXPECT_EQ(written.find(coding), std::string::npos);
        EXPECT_TRUE(application.Open(folder / c.to));
    }
}

// Scans tell how large they print, and when they were made, but no camera.
TEST(BfDocumentWriter, LeavesWhatAPictureSaysOfItselfInItsOwnFile)
{
    const auto withResolution = [](const char* numbers) { // version, unit, and two of 16 bits
        const std::vector<uint8_t> encoded = EncodeJpeg(Gradient(60, 40), 60, 40, 90);
        std::string bytes(encoded.begin(), encoded.end());
        bytes.erase(2, 2 + size_t(encoded[4]) * 256 + encoded[5]); // the tags
        return bytes.insert(2, std::string("\xFF\xE0\0\x10JFIF\0", 9) + std::string(numbers, 9));
    };
    const auto scan = [](std::vector<std::pair<uint16_t, XpTiffRational>> resolution, uint16_t unit) {
        XpTiffTagManager tags;
        tags.Clear();
        XpTiffTagIFD& ifd = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
        for (const auto& [tag, value] : resolution)
            ifd.SetRational(tag, value.numerator, value.denominator);
        if (unit)
            ifd.SetShort(296, unit);
        ifd.SetAscii(306, "1998:05:06 07:08:09");
        XpPixmapRGB8 pixels;
        XpMemoryFile file;
        XpRect crop;
        EXPECT_EQ(pixels.CreateZeroed(60, 40), XpOK);
        // The scanner's software saves over its own file, which keeps its date and resolution.
        EXPECT_EQ(XpImageIoTiff(false, 8, "Scanner")
                      .Save(&pixels, std::make_shared<XpTiffTagManager>(tags), &file, nullptr, &crop, 0,
                            nullptr, nullptr, {}, true),
                  XpOK);
        return std::string(file.GetBuffer(), size_t(file.GetSize()));
    };
    struct Case
    {
        const char* name;
        std::string bytes;
        const char* across;
        const char* down;
        int unit;
        const char* date;
    };
    const Case cases[] = {
        {"inch.jpg", withResolution("\1\1\1\x04\xB0\x02\x58\0"), "1200/1", "600/1", 2, ""},
        {"cm.jpg", withResolution("\1\1\2\0\x76\0\x76\0"), "118/1", "118/1", 3, ""},
        {"shape.jpg", withResolution("\1\1\0\0\2\0\1\0"), "2/1", "1/1", 1, ""},
        {"none.jpg", withResolution("\1\1\0\0\1\0\1\0"), "", "", 0, ""},
        {"inch.tif", scan({{282, {1200, 1}}, {283, {24001, 10}}}, 2), "1200/1", "24001/10", 2,
         "1998:05:06 07:08:09"},
        {"none.tif", scan({}, 0), "", "", 0, "1998:05:06 07:08:09"},
    };
    Application application;
    const ScratchFolder folder;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const XpString path = folder.Write(c.name, c.bytes);
        const XpString copy = folder / (XpString("copy of ") + c.name);
        const XpSharedPtr<BfDocument> document = application.Open(path);
        ASSERT_TRUE(document);
        for (const XpString& target : {copy, path})
            ASSERT_EQ(Save(document, MakeWriter(BfGetFileKind(path)), target), XpOK);

        const auto tags = XpImageIo::CreateByPathname(path)->GetTiffTagManager(path);
        const XpTiffTagIFD& ifd0 = *tags->GetIFD(0);
        const auto read = [&](uint16_t tag) {
            return ifd0.HasTag(tag) ? ifd0.FindTag(tag)->ToString() : XpString();
        };
        EXPECT_EQ(read(282), c.across);
        EXPECT_EQ(read(283), c.down);
        EXPECT_EQ(ifd0.GetShort(296), c.unit);
        EXPECT_EQ(read(306), c.date);
        for (const uint16_t invented : {270, 271, 272, 36867, 36868})
            EXPECT_FALSE(ifd0.HasTag(invented) || tags->GetExifIFD()->HasTag(invented)) << invented;

        const auto copied = XpImageIo::CreateByPathname(copy)->GetTiffTagManager(copy);
        EXPECT_EQ(copied->GetIFD(0)->FindTag(282)->ToString(), "350/1");
        EXPECT_TRUE(copied->GetExifIFD()->HasTag(36867));
    }
}

TEST(BfDocumentWriter, KeepsTheFilmOfAMovingPicture)
{
    const std::string promise = "<x GCamera:MotionPhoto=\"1\" Length=\"9000\"/>";
    const std::string segment = std::string("http://ns.adobe.com/xap/1.0/\0", 29) + promise;
    const std::string film = std::string("\0\0\0\x18", 4) + "ftyp" + std::string(8992, 'f');
    const std::vector<uint8_t> jpeg = EncodeJpeg(Gradient(120, 80), 120, 80, 90);
    std::string bytes(jpeg.begin(), jpeg.end());
    bytes.insert(2, std::string("\xFF\xE1\0", 3) + char(segment.size() + 2) + segment);

    const XpRect half(0, 0, 60, 40);
    struct Case
    {
        const char* target;
        bool isOwnFile;
        const XpRect* size;
        bool isKept;
    };
    Application application;
    const ScratchFolder folder;
    const XpString source = folder.Write("a.jpg", bytes + film);
    for (const Case& c : {Case{"b.jpg", false, nullptr, true}, Case{"c.jpg", false, &half, false},
                          Case{"a.jpg", true, &half, true}}) {
        SCOPED_TRACE(c.target);
        const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_JPEG, c.isOwnFile,
                                                               XpColorSpaceSrgb, 90, 8, c.size, 0, false);
        ASSERT_EQ(Save(application.Open(source), writer, folder / c.target), XpOK);
        const std::string written = ReadWholeFile(folder / c.target);
        EXPECT_EQ(written.ends_with(film), c.isKept);
        EXPECT_EQ(written.find(promise) != std::string::npos, c.isKept);
        EXPECT_NE(written.find("Length=\"9000\""), std::string::npos) << "the rest of the segment stays";
        EXPECT_TRUE(application.Open(folder / c.target));
    }
}

// Whoever trims a picture before giving it away believes that the rest is gone.
TEST(BfDocumentWriter, TakesOnlyTextsAlongWithATrimmedPicture)
{
    const std::string hidden(2000, 'q'); // stands for a picture
    const std::string xmpName("http://ns.adobe.com/xap/1.0/\0", 29);
    const std::string id(32, 'D');
    const auto xmp = [](const std::string& inside) {
        return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
               "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
               "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:g='elsewhere' " +
               inside + "</rdf:Description></rdf:RDF></x:xmpmeta>";
    };
    const std::string more = xmp("g:depth='" + hidden + "'><dc:title>In the wood</dc:title>");
    const auto captions = [](int number, const std::string& text) {
        return std::string{'\x1C', 2, char(number), char(text.size() >> 8), char(text.size())} + text;
    };
    const std::string preview = std::string("\x1C\2\xCA\x80\4\0\0\7\xD0", 9) + hidden;
    const std::string block = captions(25, "Elk") + preview + captions(120, "An elk");
    const auto resource = [](int number, const std::string& bytes) {
        return std::string("8BIM") + char(number >> 8) + char(number) + std::string(4, '\0') +
               char(bytes.size() >> 8) + char(bytes.size()) + bytes + std::string(bytes.size() % 2, '\0');
    };
    XpTiffTagManager tags;
    tags.Clear();
    XpTiffTagIFD& ifd0 = *tags.GetRoot()->AddIFD(std::make_unique<XpTiffTagIFD>());
    ifd0.SetAscii(315, ("The artist" + std::string(2000, ' ') + "of the elk").c_str());
    ifd0.SetUndefined(50828, hidden.data(), int32_t(hidden.size()));
    auto exif = std::make_unique<XpTiffTagDataIFD>(uint16_t{34665});
    XpTiffTagIFD& details = *exif->AddIFD(std::make_unique<XpTiffTagIFD>());
    details.SetUndefined(37500, ("Other" + hidden).data(), 1900); // the record of another maker
    details.SetAscii(42036, "The lens");
    ifd0.AddTag(std::move(exif));
    XpMemoryFile written;
    const int64_t size = tags.Write(&written);

    const std::string credentials = Segment('\xEB', "JP\2\x11" + hidden);
    const std::vector<uint8_t> jpeg = EncodeJpeg(Gradient(120, 80), 120, 80, 90);
    std::string bytes(jpeg.begin(), jpeg.end());
    bytes.erase(2, 2 + size_t(bytes[4]) * 256 + static_cast<unsigned char>(bytes[5])); // its tags
    bytes.insert(
        2, Segment('\xE1', std::string("Exif\0\0", 6) + std::string(written.GetBuffer(), size_t(size))) +
               Segment('\xE1', xmpName + xmp("g:next='" + id + "'><g:small>" + hidden +
                                             "</g:small><dc:creator>The author</dc:creator>")) +
               Segment('\xE1', std::string("http://ns.adobe.com/xmp/extension/\0", 35) + id +
                                   std::string{0, 0, char(more.size() >> 8), char(more.size()), 0, 0, 0, 0} +
                                   more) +
               Segment('\xE3', "\xFF\xD8\xFF" + hidden) + credentials +
               Segment('\xED', std::string("Photoshop 3.0\0", 14) + resource(1058, hidden) +
                                   resource(1028, block) + resource(1034, "\1")) +
               Segment('\xFE', "A comment"));
    Application application;
    const ScratchFolder folder;
    folder.Write("a.jpg", bytes + "film" + hidden);
    const std::vector<std::string> texts = {"The artist",           "of the elk",  "The lens",
                                            "The author",           "In the wood", captions(25, "Elk"),
                                            captions(120, "An elk")};

    const XpRect part(10, 10, 60, 40);
    const XpRect all(0, 0, 120, 80);
    struct Case
    {
        const char* from;
        const char* to;
        const XpRect* trim;
    };
    const Case cases[] = {
        {"a.jpg", "whole.tif", nullptr}, {"a.jpg", "b.jpg", &part},     {"a.jpg", "b.tif", &part},
        {"whole.tif", "c.jpg", &part},   {"whole.tif", "c.tif", &part}, {"a.jpg", "whole.jpg", nullptr},
        {"a.jpg", "all.jpg", &all},      {"a.jpg", "a.jpg", &part},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.from) + " to " + c.to);
        const auto writer = std::make_shared<BfDocumentWriter>(BfGetFileKind(c.to), false, XpColorSpaceSrgb,
                                                               90, 8, c.trim, 0, c.trim != nullptr);
        ASSERT_EQ(Save(application.Open(folder / c.from), writer, folder / c.to), XpOK);
        const std::string file = ReadWholeFile(folder / c.to);
        for (const std::string& text : texts)
            EXPECT_NE(file.find(text), std::string::npos) << text;
        EXPECT_EQ(file.find(hidden.substr(0, 500)) == std::string::npos, c.trim == &part);
        EXPECT_EQ(file.find(credentials.substr(4, 20)), std::string::npos) << "they vouch for other pixels";
        EXPECT_TRUE(application.Open(folder / c.to));
    }
}

// An editor's history can be longer than the segments of JPEG files.
TEST(BfDocumentWriter, KeepsTitlesBesideALongHistory)
{
    std::string history;
    for (int i = 0; i < 5000; ++i)
        history += "<rdf:li>changed a little</rdf:li>";
    const std::string xmp =
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:g='elsewhere'>"
        "<g:History><rdf:Seq>" +
        history +
        "</rdf:Seq></g:History><dc:title>In the wood</dc:title></rdf:Description></rdf:RDF></x:xmpmeta>";
    XpTiffTagManager tags;
    tags.Clear();
    tags.GetRoot()
        ->AddIFD(std::make_unique<XpTiffTagIFD>())
        ->SetUndefined(700, xmp.data(), int32_t(xmp.size()));
    XpPixmapRGB8 pixels;
    ASSERT_EQ(pixels.CreateZeroed(60, 40), XpOK);
    XpMemoryFile tif;
    XpRect crop;
    ASSERT_EQ(XpImageIoTiff(false, 8, "Editor")
                  .Save(&pixels, std::make_shared<XpTiffTagManager>(tags), &tif, nullptr, &crop, 0, nullptr,
                        nullptr),
              XpOK);
    Application application;
    const ScratchFolder folder;
    folder.Write("a.tif", {tif.GetBuffer(), size_t(tif.GetSize())});
    XpString source = folder / "a.tif";
    for (const char* name : {"b.jpg", "c.jpg", "d.tif"}) {
        const XpString path = folder / name;
        ASSERT_EQ(Save(application.Open(source), MakeWriter(BfGetFileKind(path)), path), XpOK);
        EXPECT_NE(ReadWholeFile(path).find("<dc:title>In the wood</dc:title></rdf:Description></rdf:RDF>"),
                  std::string::npos)
            << name;
        source = path;
    }
}

TEST(BfDocumentWriter, SaysWhatTheColoursMean)
{
    struct Case
    {
        int type;
        XpColorSpace colorSpace;
        XpString profile;
        int exifColorSpace;
    };
    const Case cases[] = {
        {BF_FILE_KIND_JPEG, XpColorSpaceSrgb, "", 1},
        {BF_FILE_KIND_JPEG, XpColorSpaceAdobeRgb, "Adobe RGB 1998 (Quor Corporation)", 65535},
        {BF_FILE_KIND_JPEG, XpColorSpaceWideGamut, "Wide Gamut RGB", 65535},
        {BF_FILE_KIND_TIFF, XpColorSpaceSrgb, "", 1},
        {BF_FILE_KIND_TIFF, XpColorSpaceAdobeRgb, "Adobe RGB 1998 (Quor Corporation)", 65535},
        {BF_FILE_KIND_TIFF, XpColorSpaceWideGamut, "Wide Gamut RGB", 65535},
    };
    ASSERT_EQ(setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1), 0);
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> document = application.Open(WriteCameraFile(folder, "a.pnx"));
    for (const Case& c : cases) {
        const XpString path = folder / (c.type == BF_FILE_KIND_JPEG ? "b.jpg" : "b.tif");
        SCOPED_TRACE(std::string(path) + std::to_string(c.colorSpace));
        const auto writer =
            std::make_shared<BfDocumentWriter>(c.type, false, c.colorSpace, 90, 16, nullptr, 0, false);
        ASSERT_EQ(Save(document, writer, path), XpOK);
        const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
        const auto profile = codec->GetICCProfile(path);
        EXPECT_EQ(profile ? profile->GetDescription() : XpString(), c.profile);
        EXPECT_EQ(codec->GetTiffTagManager(path)->GetExifIFD()->GetShort(40961), c.exifColorSpace);
        // The program itself understands what it writes.
        const XpSharedPtr<BfDocument> written = application.Open(path);
        ASSERT_TRUE(written);
        EXPECT_EQ(written->GetImageInformation()->GetColorSpace(), c.colorSpace);
    }
    EXPECT_THAT(application.log.TakeMessages(), IsEmpty());
}

TEST(BfDocumentWriter, KeepsColoursOverManySavesAsJpeg)
{
    struct Case
    {
        const char* name;
        std::vector<uint8_t> rgb;
        double decibels;
    };
    constexpr XpSize size{480, 320};
    const Case cases[] = {
        {"grey", std::vector<uint8_t>(size_t{3} * size.w * size.h, 128), 1000},
        {"shadow", std::vector<uint8_t>(size_t{3} * size.w * size.h, 12), 1000},
        {"photograph", AsRgb8(StillLife, size.w, size.h), 37},
    };
    Application application;
    const ScratchFolder folder;
    const XpString path = folder / "a.jpg";
    for (const Case& c : cases) {
        const std::vector<uint8_t> jpeg = EncodeJpeg(c.rgb, size.w, size.h, 90);
        folder.Write("a.jpg", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
        const auto first = XpImageIoJpeg().Load(path, 1, nullptr, false, false);
        for (int i = 0; i < 12; ++i)
            ASSERT_EQ(Save(application.Open(path), MakeWriter(BF_FILE_KIND_JPEG), path), XpOK);
        const auto last = XpImageIoJpeg().Load(path, 1, nullptr, false, false);
        ASSERT_TRUE(first && last);
        double squares = 0;
        for (xpint32 i = 0; i < first->bytes; ++i)
            squares += std::pow(first->buffer[i] - last->buffer[i], 2);
        const double decibels =
            squares > 0 ? 10 * std::log10(255 * 255 * 3.0 * size.w * size.h / squares) : 1000;
        EXPECT_GE(decibels, c.decibels) << c.name;
    }
}

TEST(BfDocumentWriter, ReportsEachStepInOrder)
{
    Application application;
    const ScratchFolder folder;
    const XpSharedPtr<BfDocument> document = application.Open(WriteTiff(folder, "a.tif", {60, 40}));
    (void)application.log.TakeCodes();
    const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_TIFF, true, XpColorSpaceSrgb, 0, 8,
                                                           nullptr, 0, false);
    ASSERT_EQ(Save(document, writer, folder / "a.tif"), XpOK);
    // The window shows the progress of the save between these two.
    const std::vector<int> events = application.log.TakeCodes();
    ASSERT_FALSE(events.empty());
    EXPECT_EQ(events.front(), BF_NOTIFY_IMAGE_UPDATED);
    EXPECT_EQ(events.back(), BF_NOTIFY_FILE_SAVED);
    EXPECT_EQ(document->GetImageInformation()->GetTagManager()->GetIFD(0)->GetAscii(305), "Luvara");
}
