#include "BfViewNavigator.h"

#include "ShownPicture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class NavigatorThreads : public ShownPicture
{
protected:
    Window<BfViewNavigator> m_navigator;
};

} // namespace

TEST_F(NavigatorThreads, ShowTheWholePictureAndWhatTheWindowShowsOfIt)
{
    m_settings.SetVisibleRect({100, 200, 500, 600});
    EXPECT_FALSE(m_navigator->GetThumbnailPixmap());
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    EXPECT_EQ(m_navigator->GetImageRect(), XpRect(0, 0, 1600, 1200));
    EXPECT_EQ(m_navigator->GetVisibleRect(), XpRect(100, 200, 500, 600));
    EXPECT_EQ(m_navigator->GetThumbnailPixmap()->GetWidth(), 1600);
    const XpSharedPtr<BfPixmap> small = ShowPixmap(200, 150, BF_RESOLUTION_SMALL);
    EXPECT_EQ(m_navigator->GetThumbnailPixmap(), small);
    (void)m_navigator.TakeCalls();

    // The small picture of a raw file has an event of its own.
    Post(BF_NOTIFY_RENDERING_COMPLETED, m_document);
    EXPECT_THAT(m_navigator.TakeCalls(), IsEmpty());
    Post(BF_NOTIFY_NAVIGATOR_IMAGE_UPDATED, m_document);
    EXPECT_THAT(m_navigator.TakeCalls(), ElementsAre(0));

    Post(BF_NOTIFY_DOCUMENT_CLOSED, m_document);
    EXPECT_FALSE(m_navigator->GetThumbnailPixmap());
}

TEST_F(NavigatorThreads, ScrollTheWindowWhileTheFrameFollowsTheMouse)
{
    Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    m_navigator->BeginDrag();
    m_navigator->DragTo({10, 20, 410, 320});
    m_navigator->DragTo({10, 20, 410, 320});
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_VISIBLE_RECT_CHANGED));
    m_settings.SetVisibleRect({11, 20, 411, 320}); // the window has its own idea of the last pixel
    Post(BF_NOTIFY_ZOOM_CHANGED, m_document);
    EXPECT_EQ(m_navigator->GetVisibleRect(), XpRect(10, 20, 410, 320));
    m_navigator->EndDrag();
    Post(BF_NOTIFY_ZOOM_CHANGED, m_document);
    EXPECT_EQ(m_navigator->GetVisibleRect(), XpRect(11, 20, 411, 320));

    // Back to where the last drag ended.
    m_navigator->DragTo({10, 20, 410, 320});
    EXPECT_EQ(m_settings.GetVisibleRect(), XpRect(10, 20, 410, 320));
}
