#include "Application.h"

#include "BfDocumentReaderKTF.h"
#include "IVmImage.h"
#include "PictureFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmPlanar.h"
#include "XpFile.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageIoTiff.h"
#include "XpReadLock.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <stdexcept>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

XpString WriteBytes(const ScratchFolder& folder, const char* name, const std::vector<uint8_t>& bytes)
{
    return folder.Write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

const std::vector<uint8_t> grey(size_t{60} * 40 * 3, 128);

void MakeUniform(XpPixmapBase& pixmap, std::array<uint8_t, 3> colour)
{
    (void)pixmap.Create(60, 40);
    for (int i = 0; i < pixmap.bytes; ++i)
        pixmap.buffer[i] = colour[size_t(i) % 3];
}

// The tags say sRGB or Adobe RGB, and a profile may say something else.
XpString WriteColored(const ScratchFolder& folder, bool isTiff, bool adobeRgb,
                      const std::string& profileBytes)
{
    const XpString path = folder / (isTiff ? "a.tif" : "a.jpg");
    const XpString profilePath = folder.Write("profile", profileBytes);
    XpFile profile(profilePath);
    XpFile* const embedded = profileBytes.empty() ? nullptr : &profile;
    XpFile file(path);
    XpRect crop;
    XpResult result = profile.Open(XpOpenRead);
    if (result == XpOK)
        result = file.Open(XpOpenUpdate);
    if (result == XpOK && isTiff) {
        XpPixmapRGB8 pixmap;
        MakeUniform(pixmap, {160, 140, 130});
        result =
            XpImageIoTiff(adobeRgb, 8, "Test").Save(&pixmap, {}, &file, nullptr, &crop, 0, embedded, nullptr);
    } else if (result == XpOK) {
        XpPixmapYCbCr8 pixmap;
        MakeUniform(pixmap, {145, 120, 139});
        result = XpImageIoJpegYCbCr(adobeRgb, 90, "Test")
                     .Save(&pixmap, {}, &file, nullptr, &crop, 0, embedded, false, nullptr);
    }
    if (result != XpOK || file.Close() != XpOK)
        throw std::runtime_error("no picture with a profile");
    return path;
}

// Looks at the document while the user reads a question about it.
class PaintingWindow : public IBfNotificationObserver
{
public:
    void Update(const XpSharedPtr<BfNotification>& notification) override
    {
        if (const XpSharedPtr<BfDocument> document = notification->GetDocument())
            const XpReadLock lock(document->GetStateLock());
    }
};

MATCHER_P(HasText, text, "")
{
    return arg.Find(text) >= 0;
}

RawFile RawWithVersions()
{
    RawFile raw({});
    raw.AddVersion("", "2024:01:01 10:00:00");
    raw.AddVersion("First", "2024:01:02 10:00:00").Set(0x8024, TagType::SLong, {10});
    raw.AddVersion("Second", "2024:01:03 10:00:00").Set(0x8024, TagType::SLong, {20});
    raw.currentVersion = 1;
    return raw;
}

} // namespace

TEST(BfDocumentReader, FindsOutWhatTheColoursMean)
{
    const auto profile = [](const char* name) {
        return ReadWholeFile((LUVARA_RESOURCES "/" + std::string(name)).c_str());
    };
    // With red and green exchanged, it is a profile that the program doesn't know.
    std::string foreign = profile("WideGamutRGB.icc");
    std::swap_ranges(&foreign[foreign.find("rXYZ")], &foreign[foreign.find("rXYZ") + 4],
                     &foreign[foreign.find("gXYZ")]);
    std::string damaged = foreign;
    damaged[damaged.find("rTRC")] = '?';
    struct Case
    {
        const char* name;
        bool adobeRgbTags;
        std::string profile;
        bfPromptFlags answer;
        int colorSpace;
        size_t questions;
        std::array<int, 3> colour; // in that space
    };
    constexpr std::array ofFile = {160, 140, 130};
    const Case cases[] = {
        {"plain", false, "", BF_PROMPT_OK, 1, 0, ofFile},
        {"by the tags", true, "", BF_PROMPT_OK, 2, 0, ofFile},
        {"the profile wins", true, profile("Quor_sRGB.icc"), BF_PROMPT_OK, 1, 0, ofFile},
        {"wide gamut", false, profile("WideGamutRGB.icc"), BF_PROMPT_OK, 3, 0, ofFile},
        {"unknown, to Adobe RGB", false, foreign, BF_PROMPT_YES, 2, 1, {134, 166, 129}},
        {"unknown, to sRGB", true, foreign, BF_PROMPT_NO, 1, 1, {119, 167, 128}},
        {"damaged", false, damaged, BF_PROMPT_YES, 2, 1, ofFile},
    };
    PaintingWindow window;
    Application application;
    application.notifications.AddObserver(&window);
    const ScratchFolder folder;
    for (const Case& c : cases)
        for (const bool isTiff : {false, true}) {
            SCOPED_TRACE(std::string(c.name) + (isTiff ? ", TIFF" : ", JPEG"));
            application.log.SetAnswer(c.answer);
            const auto summary =
                std::make_shared<BfDocSummary>(WriteColored(folder, isTiff, c.adobeRgbTags, c.profile));
            const XpSharedPtr<BfDocument> document = application.Open(summary);
            ASSERT_TRUE(document);
            EXPECT_EQ(document->GetImageInformation()->GetColorSpace(), c.colorSpace);
            EXPECT_EQ(document->GetImageInformation()->GetDisplayColorSpace(), c.colorSpace);
            EXPECT_EQ(document->GetEngineImage()->GetColorSpace(), c.colorSpace);
            EXPECT_THAT(application.log.TakeMessages(), SizeIs(c.questions));
            for (size_t i = 0; i < 3; ++i)
                EXPECT_NEAR(document->GetEngineImage()->GetSourcePlanar()->GetRow(20)[i] / 257, c.colour[i],
                            2);
            // The tab remembers the answer, and that this is its picture.
            EXPECT_FALSE(BfDocumentReader::IsReplaced(*summary));
            summary->m_bClosedBefore = true;
            summary->m_bModified = true;
            const XpSharedPtr<BfDocument> again = application.Open(summary);
            ASSERT_TRUE(again);
            EXPECT_EQ(again->GetImageInformation()->GetColorSpace(), c.colorSpace);
            EXPECT_THAT(application.log.TakeMessages(), IsEmpty());
        }
}

TEST(BfDocumentReader, ShowsPicturesUpright)
{
    Application application;
    const ScratchFolder folder;
    struct Case
    {
        int exifOrientation;
        int quarterTurns;
        bool isMirrored;
    };
    const Case cases[] = {{1, 0, false}, {2, 0, true},  {3, 2, false}, {4, 2, true},
                          {5, 1, true},  {6, 3, false}, {7, 3, true},  {8, 1, false}};
    std::vector<uint8_t> whiteAtTheLeft(60 * 40 * 3);
    for (size_t i = 0; i < whiteAtTheLeft.size(); ++i)
        whiteAtTheLeft[i] = i / 3 % 60 < 30 ? 255 : 0;
    for (const auto& [exifOrientation, quarterTurns, isMirrored] : cases) {
        SCOPED_TRACE(exifOrientation);
        const PictureInformation information{.orientation = exifOrientation};
        const XpString paths[] = {
            WriteBytes(folder, "a.jpg", EncodeJpeg(whiteAtTheLeft, 60, 40, 90, information)),
            WriteBytes(folder, "a.tif", EncodeTiff(whiteAtTheLeft, 60, 40, information)),
        };
        for (const XpString& path : paths) {
            const XpSharedPtr<BfDocument> document = application.Open(path);
            ASSERT_TRUE(document);
            EXPECT_EQ(document->GetImageInformation()->GetOrientation(), quarterTurns);
            EXPECT_EQ(document->GetEngineImage()->GetSourcePlanar()->GetRow(0)[0] < 32768, isMirrored);
            const auto pixmap = document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL);
            ASSERT_TRUE(pixmap);
            EXPECT_EQ(pixmap->GetWidth(), quarterTurns % 2 ? 40 : 60);
            EXPECT_EQ(document->GetImage(0)->GetImageRect(BF_RESOLUTION_FULL), XpRect(0, 0, 60, 40));
        }
    }
}

TEST(BfDocumentReader, CutsTheShapesOfTheCameraOutOfARawFile)
{
    Application application;
    const ScratchFolder folder;
    RawFileOptions options;
    options.width = 960;
    options.height = 640;
    const XpString path = folder / "a.pnx";
    ASSERT_TRUE(RawFile(options).Save(path.c_str()));
    const XpSharedPtr<BfDocument> document = application.Open(path);
    ASSERT_TRUE(document);
    const BfImage& image = *document->GetImage(0);
    EXPECT_EQ(image.GetAspectRect(BF_RESOLUTION_FULL, BF_ASPECT_16_9), XpRect(0, 48, 960, 592));
    EXPECT_EQ(image.GetAspectRect(BF_RESOLUTION_FULL, BF_ASPECT_4_3), XpRect(53, 0, 906, 640));
    EXPECT_EQ(image.GetAspectRect(BF_RESOLUTION_FULL, BF_ASPECT_1_1), XpRect(160, 0, 800, 640));
}

TEST(BfDocumentReader, BringsBackWhatTheTabHasKept)
{
    Application application;
    const ScratchFolder folder;
    const XpString raw = folder / "a.pnx";
    ASSERT_TRUE(RawWithVersions().Save(raw.c_str()));
    const XpString jpeg = WriteBytes(folder, "a.jpg", EncodeJpeg(grey, 60, 40, 90));
    struct Case
    {
        XpString path;
        bool savedOver;
        XpRect kept;
        XpRect restored;
    };
    const Case cases[] = {
        {raw, false, {1, 2, 31, 32}, {1, 2, 31, 32}},
        {raw, true, {1, 2, 31, 32}, {1, 2, 31, 32}},
        {jpeg, false, {1, 2, 31, 32}, {1, 2, 31, 32}},
        {jpeg, true, {1, 2, 31, 32}, {0, 0, 60, 40}},    // the file holds another picture now
        {jpeg, false, {0, 0, 600, 400}, {0, 0, 60, 40}}, // so it does when another program has written it
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.path);
        const auto summary = std::make_shared<BfDocSummary>(c.path);
        ASSERT_TRUE(application.Open(summary));
        const unsigned versions = summary->m_versionStack.GetCount();
        summary->m_versionStack.Erase(2);
        summary->m_bClosedBefore = true;
        summary->m_bModified = true;
        summary->m_bSaved = c.savedOver;
        summary->m_orientation = 3;
        summary->m_fullImageRect = c.kept;
        summary->m_parameters.GetUserParameter()->Exposure = 77;
        (void)application.log.TakeCodes();

        const XpSharedPtr<BfDocument> document = application.Open(summary);
        ASSERT_TRUE(document);
        EXPECT_EQ(document->GetImageInformation()->GetOrientation(), 3);
        EXPECT_EQ(document->GetImage(0)->GetImageRect(BF_RESOLUTION_FULL), c.restored);
        EXPECT_EQ(document->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure, 77);
        EXPECT_EQ(summary->m_versionStack.GetCount(), versions ? versions - 1 : 0);
        EXPECT_THAT(application.log.TakeCodes(),
                    testing::IsSupersetOf({BF_NOTIFY_DOCUMENT_LOADED, BF_NOTIFY_DOCUMENT_MODIFIED}));
    }
}

TEST(BfDocumentReader, ShowsTheRequestedVersionOnce)
{
    Application application;
    const ScratchFolder folder;
    const XpString path = folder / "a.pnx";
    ASSERT_TRUE(RawWithVersions().Save(path.c_str()));
    const auto open = [&] {
        const XpSharedPtr<BfDocument> document = application.Open(path);
        const BfVersionStack& versions = *document->GetVersionStack();
        const auto* settings = document->GetImage(0)->GetDevelopmentParameters().GetUserParameter();
        EXPECT_EQ(settings->name,
                  versions.Find(versions.GetEditedId())->GetParameters()->GetUserParameter()->name)
            << "the next edit would write the settings of one version into another";
        return versions.GetEditedId();
    };
    gRequestedVersionByPath[path] = 2;
    EXPECT_EQ(open(), 2);
    EXPECT_EQ(open(), 1);
    gRequestedVersionByPath[path] = 9;
    EXPECT_EQ(open(), 1) << "there is no such version";
    EXPECT_TRUE(gRequestedVersionByPath.empty());
}

// After a save over itself, or when another program has changed the file, the same document is read again.
TEST(BfDocumentReaderThreads, ReadsAFileAgainWhileItDevelops)
{
    Application application;
    const ScratchFolder folder;
    const auto summary = std::make_shared<BfDocSummary>(folder / "a.pnx");
    const XpSharedPtr<BfDocument> document = BfDocument::Create(summary);
    BfDocument::SetCurrent(document);
    for (const int width : {64, 960, 64}) {
        RawFileOptions options;
        options.width = width;
        RawFile raw(options);
        raw.AddStyle("Vivid");
        ASSERT_TRUE(raw.Save(summary->m_filePath.c_str()));
        ASSERT_EQ(BfDocumentReaderKTF().Read(document), XpOK);
        EXPECT_THAT(document->GetImage(0)->GetDevelopmentParameters().GetColorModes(), ElementsAre(1, 4));
        document->StartRendering();
        document->WaitForFullRendering();
        EXPECT_EQ(document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL)->GetWidth(), width);
        document->StartRendering();
    }
    BfDocument::SetCurrent(nullptr);
}

TEST(BfDocumentReader, SaysWhyAFileDoesNotOpen)
{
    const ScratchFolder folder;
    const std::vector<uint8_t> whole = EncodeTiff(grey, 60, 40);
    const std::vector<uint8_t> half(whole.begin(), whole.begin() + ptrdiff_t(whole.size() / 2));
    const XpString pack =
        "tiffcp -c lzw " + WriteBytes(folder, "whole.tif", whole) + " " + (folder / "packed.tif");
    ASSERT_EQ(std::system(pack), 0);
    const XpString atEnd = folder / "atEnd.tif"; // with its tags behind the pixels
    ASSERT_EQ(std::system("tiffcp -c none " + (folder / "whole.tif") + " " + atEnd), 0);
    const std::string bytes = ReadWholeFile(atEnd);
    std::string fine(ReadWholeFile(WriteBytes(folder, "plain.jpg", EncodeJpeg(grey, 60, 40, 90))));
    fine[fine.find("\xFF\xC0") + 4] = 12; // bits
    struct Case
    {
        XpString path;
        XpResult result;
        const char* message;
    };
    const Case cases[] = {
        {folder.Write("a.pnx", "no raw file"), XpErrImageUnsupported, "could not be read as a picture"},
        {folder.Write("a.tif", "no TIFF file"), XpErrImageUnsupported, "could not be read as a picture"},
        {folder / "gone.pnx", XpErrFileNotFound, "gone.pnx” cannot be found"},
        {folder / "gone.jpg", XpErrFileNotFound, "gone.jpg” cannot be found"},
        {WriteBytes(folder, "half.tif", half), XpErrFileEndOfFile, "ends too early"},
        {folder.Write("halfAtEnd.tif", bytes.substr(0, bytes.size() / 2)), XpErrFileEndOfFile,
         "ends too early"},
        {folder.Write("most.tif", bytes.substr(0, bytes.size() - 40)), XpErrFileEndOfFile, "ends too early"},
        {folder / "packed.tif", XpErrImageLayout, "does not support"},
        {folder.Write("fine.jpg", fine), XpErrImageLayout, "does not support"},
    };
    Application application;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.path);
        EXPECT_FALSE(application.Open(c.path));
        EXPECT_THAT(application.log.TakeMessages(), ElementsAre(HasText(c.message)));
        EXPECT_THAT(application.log.TakeCodes(), testing::Not(testing::Contains(BF_NOTIFY_DOCUMENT_LOADED)));
    }
}

TEST(BfDocumentReader, MendsATiffFileOnlyWhenTheUserAgrees)
{
    const ScratchFolder folder;
    std::vector<uint8_t> bytes = EncodeTiff(grey, 60, 40);
    const size_t size = bytes.size();
    bytes.resize(size - 7);
    const XpString path = WriteBytes(folder, "a.tif", bytes);
    Application application;
    application.log.SetAnswer(BF_PROMPT_NO);
    EXPECT_FALSE(application.Open(path));
    EXPECT_EQ(ReadWholeFile(path).size(), size - 7);
    (void)application.log.TakeMessages();
    application.log.SetAnswer(BF_PROMPT_YES);
    const XpSharedPtr<BfDocument> document = application.Open(path);
    ASSERT_TRUE(document);
    EXPECT_EQ(ReadWholeFile(path).size(), size);
    EXPECT_THAT(application.log.TakeMessages(), SizeIs(2));
    // Without the lost bytes, the engine would leave the last row black.
    quor_velmic::VmPlanar& plane = *document->GetEngineImage()->GetSourcePlanar();
    EXPECT_NE(plane.GetRow(39)[0], 0);
}
