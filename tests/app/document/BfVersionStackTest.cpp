#include "BfDocSummary.h"
#include "OpenPicture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::vector<xpint32> IdsOf(const BfVersionStack& stack)
{
    std::vector<xpint32> ids;
    for (unsigned i = 0; i < stack.GetCount(); ++i)
        ids.push_back(stack.GetIdAt(i));
    return ids;
}

} // namespace

TEST(BfVersionStack, TakesTheVersionsOfAFile)
{
    // The picture as shot, and the settings with which the camera has developed it.
    const auto image = OpenEngineImage(RawFile(RawFileOptions()).Bytes(), quor_velmic::VmImageTypePNX);
    ASSERT_EQ(image->GetVersionCount(), 2);
    quor_velmic::VmUserParameter version;
    version.Exposure = 150;
    version.date = "2011:02:03 09:05:07";
    ASSERT_EQ(image->AddVersion(version), 0);
    version.date = "";
    ASSERT_EQ(image->AddVersion(version), 0);
    image->SetCurrentVersion(2);

    BfDocSummary summary("/a.PNX");
    BfVersionStack& stack = summary.m_versionStack;
    EXPECT_TRUE(stack.IsSupported());
    stack.LoadFromFile(image.get());
    EXPECT_THAT(IdsOf(stack), ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(stack.GetCurrentId(), 2);
    EXPECT_EQ(stack.GetEditedId(), 2);
    EXPECT_EQ(stack.Find(2)->GetParameters()->GetUserParameter()->Exposure, 150);
    EXPECT_EQ(stack.Find(2)->GetModified().Format(), "2011:02:03 09:05:07");
    EXPECT_EQ(stack.Find(3)->GetModified().GetYear(), -1);
    EXPECT_FALSE(stack.GetAt(4));
    EXPECT_EQ(stack.GetIdAt(4), -1);

    stack.LoadFromFile(nullptr);
    EXPECT_EQ(stack.GetCount(), 0U);
    EXPECT_FALSE(BfDocSummary("/a.jpg").m_versionStack.IsSupported());
}

TEST(BfVersionStack, GivesEachNewVersionAnIdAboveAllOthers)
{
    BfVersionStack stack;
    BfVersionData source;
    source.GetParameters()->GetUserParameter()->Exposure = 30;
    for (int id = 0; id < 5; ++id)
        EXPECT_EQ(stack.Insert(source, true), id);
    stack.Erase(2);
    stack.Erase(3);
    EXPECT_EQ(stack.IndexOf(4), 2);
    EXPECT_EQ(stack.IndexOf(3), -1);
    EXPECT_EQ(stack.Insert(source, true), 5);

    // What was deleted comes back under its own id, as a copy with its own date.
    const auto deleted = stack.Find(1);
    XpDateTime date;
    date.Parse("2011:02:03 09:05:07", "%04d:%02d:%02d %02d:%02d:%02d");
    deleted->SetModified(date);
    stack.Erase(1);
    EXPECT_EQ(stack.Insert(*deleted, false), 1);
    EXPECT_EQ(stack.Find(1)->GetModified().GetYear(), 2011);
    deleted->GetParameters()->GetUserParameter()->Exposure = 0;
    EXPECT_EQ(stack.Find(1)->GetParameters()->GetUserParameter()->Exposure, 30);
    EXPECT_THAT(IdsOf(stack), ElementsAre(0, 1, 4, 5));
}

TEST(BfVersionData, FitsItsThumbnailIntoThePalette)
{
    struct Case
    {
        XpSize picture;
        XpSize thumbnail;
    };
    const Case cases[] = {
        {{3872, 2592}, {47, 32}}, {{2592, 3872}, {21, 32}}, {{480, 100}, {48, 10}}, {{1, 2000}, {1, 32}}};
    BfVersionData version;
    XpPixmapNSImageRGBA8 picture;
    for (const Case& c : cases) {
        ASSERT_EQ(picture.Create(c.picture.w, c.picture.h), XpOK);
        version.MakeThumbnail(&picture);
        const auto thumbnail = version.GetThumbnail();
        EXPECT_EQ((XpSize{thumbnail->width, thumbnail->height}), c.thumbnail);
    }
}
