#include "FailingDisk.h"

#include "Application.h"
#include "PictureFile.h"
#include "RawFile.h"
#include "ScratchFolder.h"

#include <gmock/gmock.h>

// What a bad card or a broken connection hides isn't missing: it may be there the next time.

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string AsText(const std::vector<uint8_t>& bytes)
{
    return {bytes.begin(), bytes.end()};
}

std::string MakeRaw()
{
    RawFile raw({});
    raw.MakeRewritable();
    raw.AddVersion("First", "2024:01:02 10:00:00");
    return AsText(raw.Bytes());
}

const std::vector<uint8_t> grey(size_t{600} * 400 * 3, 128);

} // namespace

TEST(FailingDisk, LetsNoHalfPictureOpen)
{
    const std::pair<const char*, std::string> files[] = {
        {"a.jpg", AsText(EncodeJpeg(grey, 600, 400, 90))},
        {"a.tif", AsText(EncodeTiff(grey, 600, 400))},
        {"a.pnx", MakeRaw()},
    };
    Application application;
    const ScratchFolder folder;
    for (const auto& [name, bytes] : files) {
        const XpString path = folder.Write(name, bytes);
        for (const size_t place : {size_t{0}, size_t{60}, bytes.size() / 2, bytes.size() - 1}) {
            SCOPED_TRACE(std::string(name) + " from " + std::to_string(place));
            const FailingDisk disk(path, int64_t(place));
            EXPECT_FALSE(application.Open(path));
            EXPECT_THAT(application.log.TakeMessages(), ElementsAre(BfGetErrorString(XpErrFileRead, name)));
        }
        EXPECT_TRUE(application.Open(path)) << name;
        EXPECT_THAT(application.log.TakeMessages(), IsEmpty());
    }
}

// The next attempt would find all of the picture, so a part of it is worse than none.
TEST(FailingDisk, LetsAPictureOpenWholeOrNotAtAll)
{
    const std::pair<const char*, std::string> files[] = {
        {"a.jpg", AsText(EncodeJpeg(grey, 600, 400, 90))},
        {"a.tif", AsText(EncodeTiff(grey, 600, 400))},
        {"a.pnx", MakeRaw()},
    };
    Application application;
    const ScratchFolder folder;
    for (const auto& [name, bytes] : files) {
        const XpString path = folder.Write(name, bytes);
        for (int after = 0;; ++after) {
            SCOPED_TRACE(std::string(name) + " after " + std::to_string(after));
            const FailingOpening disk(path, after);
            const XpSharedPtr<BfDocument> document = application.Open(path);
            EXPECT_EQ(application.log.TakeMessages().size(), document ? 0U : 1U);
            if (document) {
                EXPECT_TRUE(document->GetImageInformation()->GetTagManager());
            }
            if (!disk.HasFailed())
                break;
        }
    }
}

// The tags are read again after a save. When that fails, the next save would lose them.
TEST(FailingDisk, LeavesADocumentItsTags)
{
    Application application;
    const ScratchFolder folder;
    const XpString path = folder.Write("a.jpg", AsText(EncodeJpeg(grey, 600, 400, 90)));
    const XpSharedPtr<BfDocument> document = application.Open(path);
    ASSERT_TRUE(document);
    for (int after = 0;; ++after) {
        const FailingOpening disk(path, after);
        const auto writer = std::make_shared<BfDocumentWriter>(BF_FILE_KIND_JPEG, true, XpColorSpaceSrgb, 90,
                                                               8, nullptr, 0, false);
        (void)Save(document, writer, path);
        EXPECT_TRUE(document->GetImageInformation()->GetTagManager()) << after;
        if (!disk.HasFailed())
            break;
    }
}

TEST(FailingDisk, LetsNoSaveLoseWhatCantBeRead)
{
    const std::string film(200000, 'f');
    const std::pair<int, std::string> files[] = {
        {BF_FILE_KIND_JPEG, AsText(EncodeJpeg(grey, 600, 400, 90)) + film},
        {BF_FILE_KIND_RAW, MakeRaw()},
    };
    Application application;
    const ScratchFolder folder;
    for (const auto& [kind, bytes] : files) {
        const char* const name = kind == BF_FILE_KIND_JPEG ? "a.jpg" : "a.pnx";
        SCOPED_TRACE(name);
        const XpString path = folder.Write(name, bytes);
        const XpSharedPtr<BfDocument> document = application.Open(path);
        ASSERT_TRUE(document);
        for (const size_t place : {size_t{0}, bytes.size() / 2, bytes.size() - 1}) {
            const FailingDisk disk(path, int64_t(place));
            EXPECT_NE(Save(document, MakeWriter(kind), path), XpOK) << place;
            EXPECT_THAT(application.log.TakeMessages(), ElementsAre(BfGetErrorString(XpErrFileRead, name)));
        }
        EXPECT_EQ(ReadWholeFile(path), bytes);
        EXPECT_EQ(Save(document, MakeWriter(kind), path), XpOK);
    }
}
