#include "BfViewHistogram.h"

#include "BcLbViewController.h"
#include "PictureFile.h"
#include "ScratchFolder.h"
#include "ShownPicture.h"
#include "WaitFor.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class HistogramThreads : public ShownPicture
{
protected:
    HistogramThreads() { EXPECT_EQ(m_histogram->CreateImage(258, 100), XpOK); }

    // A picture in one grey, as the development leaves it.
    void Develop(xpint8u grey)
    {
        const auto picture = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
        EXPECT_EQ(picture->Resize(16, 12), XpOK);
        std::fill_n(picture->GetXpPixmap()->buffer, picture->GetXpPixmap()->bytes, grey);
        m_document->GetImage(0)->SetPixmap(picture, BF_RESOLUTION_PREVIEW);
    }
    // Whether a value occurs at all.
    bool Shows(int value) const
    {
        return m_histogram->GetImage()->GetXpPixmap()->Row(50)[4 * (value + 1)] != 0x26;
    }

    Window<BfViewHistogram> m_histogram;
};

} // namespace

TEST_F(HistogramThreads, FollowTheDevelopmentOfTheCurrentDocument)
{
    Develop(40);
    Post(BF_NOTIFY_HISTOGRAM_UPDATED, m_document);
    EXPECT_THAT(m_histogram.TakeCalls(), IsEmpty()); // it isn't loaded yet
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    EXPECT_TRUE(Shows(40));
    Develop(90);
    Post(BF_NOTIFY_HISTOGRAM_UPDATED, m_document);
    EXPECT_TRUE(Shows(90));
    EXPECT_FALSE(Shows(40));
    EXPECT_THAT(m_histogram.TakeCalls(), ElementsAre(0, 0));

    // A document of a batch.
    Post(BF_NOTIFY_DOCUMENT_LOADED, BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/b.PNX")));
    EXPECT_THAT(m_histogram.TakeCalls(), IsEmpty());
    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_FALSE(Shows(90));
    EXPECT_FALSE(m_histogram->GetDocument()); // which needs much memory
}

TEST(LightboxHistogramThreads, FollowThePictureInTheLargePreview)
{
    const ScratchFolder folder;
    const auto jpeg = EncodeJpeg(std::vector<uint8_t>(size_t{64} * 48 * 3, 200), 64, 48, 95);
    const XpString path = folder.Write("grey.JPG", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
    EventLog log;
    BfOperationSettings settings;
    settings.SetViewMode(BF_VIEW_MODE_LIGHTBOX);
    BfConfiguration configuration;
    BcLbViewController lightbox; // outlives the notifications
    BfNotificationManager notifications;
    notifications.AddObserver(&lightbox);
    notifications.AddObserver(&log);
    Window<BfViewHistogram> histogram;
    EXPECT_EQ(histogram->CreateImageForLightbox(258, 112), XpOK);

    const auto shows = [&](int value) {
        return histogram->GetImage()->GetXpPixmap()->Row(50)[4 * (value + 1)] != 0x26;
    };
    lightbox.SetCurrentFile(path);
    EXPECT_TRUE(WaitFor([&] { return shows(200); }));
    EXPECT_THAT(histogram.TakeCalls(), Contains(0));
    lightbox.SetCurrentFile({});
    EXPECT_TRUE(WaitFor([&] { return !shows(200); }));
}
