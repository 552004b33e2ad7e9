#include "BfViewImage.h"

#include "BfPointImage.h"
#include "ShownPicture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ImageViewThreads : public ShownPicture
{
protected:
    ImageViewThreads()
    {
        m_pane->SetDocument(m_document);
        m_copy->SetDocument(m_document);
        m_copy->SetImageIndex(1);
    }

    // The value of the next event with that code.
    template <class T>
    T TakeValue(bfNotificationCode code)
    {
        for (const auto& event : m_program.log.Take())
            if (const T* value = event->GetCode() == code ? event->template GetValueOf<T>() : nullptr)
                return *value;
        ADD_FAILURE() << code;
        return {};
    }

    Window<BfViewImage> m_pane;
    Window<BfViewImage> m_copy; // of the compare view
};

} // namespace

TEST_F(ImageViewThreads, FindThePictureBelowThePointer)
{
    const struct
    {
        double scale;
        XpPoint pointer, pixel;
    } cases[] = {
        {0.5, {10, 7}, {20, 14}}, {1, {3, 4}, {3, 4}},
        {3, {4, 4}, {1, 1}},      {4, {7, 8}, {1, 2}}, // the right edge of a pixel is still that pixel
        {4, {-1, 3}, {-1, 0}},
    };
    for (const auto& c : cases) {
        m_settings.SetScale(c.scale);
        m_pane->PostPixelInformation(c.pointer);
        const auto events = m_program.log.Take();
        ASSERT_FALSE(events.empty());
        const auto* request = dynamic_cast<const BfPointImage*>(events[0]->GetData().get());
        ASSERT_TRUE(request);
        EXPECT_EQ((XpPoint{request->x, request->y}), c.pixel) << c.scale;
        if (c.pixel.x < 0)
            continue;
        m_pane->PickGrayPoint(c.pointer);
        EXPECT_EQ(TakeValue<XpRect>(BF_NOTIFY_GRAY_POINT_PICKED), XpRect(c.pixel, {1, 1})) << c.scale;
    }

    m_settings.SetScale(0.5);
    EXPECT_EQ(m_pane->ViewRectToImageRect({-10, 500, 100, 700}), XpRect(0, 1000, 200, 1200));
    EXPECT_EQ(m_pane->GetScaledImageSize(), (XpSize{800, 600}));
    m_pane->PickGrayArea({10, 10, 10, 30});
    EXPECT_EQ(TakeValue<XpRect>(BF_NOTIFY_GRAY_POINT_PICKED), XpRect(20, 20, 21, 21));
}

TEST_F(ImageViewThreads, ZoomToADraggedRectangleOrByAStep)
{
    const struct
    {
        const char* name;
        double scale;
        XpRect rect;
        bool zoomIn;
        double expected;
    } cases[] = {
        {"click", 1, {100, 100, 100, 100}, true, 2},
        {"trembling click", 1, {100, 100, 103, 103}, false, 0.5},
        {"drag", 1, {100, 100, 500, 200}, true, 2},
        {"drag out", 1, {100, 100, 500, 200}, false, 0.5},
        {"far out", 0.1, {10, 10, 18, 16}, false, BfViewSettings::smallestScale},
        {"smallest", 0.05, {10, 10, 18, 16}, false, 0.05},
    };
    for (const auto& c : cases) {
        m_settings.SetFitScale(0.1);
        m_settings.SetScale(c.scale);
        m_settings.SetVisibleRect({0, 0, 800, 600});
        m_pane->ZoomWithTool(c.rect, c.zoomIn);
        EXPECT_DOUBLE_EQ(m_settings.GetScale(), c.expected) << c.name;
    }
    EXPECT_EQ(m_pane->GetInterpolationMode(), BF_INTERPOLATION_SMOOTH);
    m_settings.SetScale(1);
    EXPECT_EQ(m_pane->GetInterpolationMode(), BF_INTERPOLATION_NONE);
}

TEST_F(ImageViewThreads, TellTheirPanesWhatConcernsThem)
{
    const auto other = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/other.PNX"));
    const struct
    {
        bfNotificationCode code;
        XpSharedPtr<BfDocument> sender;
        std::vector<int> calls;
        bool doesCopyCare; // without a compare view
    } cases[] = {
        {BF_NOTIFY_DOCUMENT_LOADED, m_document, {BF_NOTIFY_DOCUMENT_LOADED}, false},
        {BF_NOTIFY_DEVELOPMENT_CHANGED, m_document, {}, false},
        {BF_NOTIFY_ZOOM_FIT, m_document, {BF_NOTIFY_ZOOM_FIT}, false},
        {BF_NOTIFY_IMAGE_UPDATED, m_document, {0}, false},
        {BF_NOTIFY_TWO_PANE_CHANGED, m_document, {BF_NOTIFY_TWO_PANE_CHANGED, 0}, true},
        {BF_NOTIFY_TOOL_CHANGED, other, {BF_NOTIFY_TOOL_CHANGED}, true},
        {BF_NOTIFY_ZOOM_FIT, other, {}, false},
        {BF_NOTIFY_ZOOM_FIT, nullptr, {}, false},
    };
    for (const auto& c : cases) {
        Post(c.code, c.sender);
        EXPECT_EQ(m_pane.TakeCalls(), c.calls) << c.code;
        EXPECT_EQ(m_copy.TakeCalls(), c.doesCopyCare ? c.calls : std::vector<int>()) << c.code;
    }
    // The last tile may have come a moment before the picture counted as complete.
    for (const int percent : {50, 100}) {
        const auto progress =
            std::make_shared<BfNotificationProgress>(m_document, BF_NOTIFY_RENDERING_PROGRESS, nullptr);
        progress->SetValue(percent);
        BfPostNotification(progress);
        (void)m_program.log.Take();
        EXPECT_EQ(m_pane.TakeCalls(), std::vector<int>(percent == 100 ? 1 : 0)) << percent;
    }
    m_settings.SetTwoPane(true);
    Post(BF_NOTIFY_ZOOM_FIT, m_document);
    EXPECT_THAT(m_copy.TakeCalls(), ElementsAre(BF_NOTIFY_ZOOM_FIT));

    (void)m_pane.TakeCalls();
    m_document->SetOpen(false);
    Post(BF_NOTIFY_ZOOM_FIT, m_document);
    EXPECT_THAT(m_pane.TakeCalls(), IsEmpty());
    EXPECT_TRUE(m_pane->GetImageRect().IsRectEmpty());
    EXPECT_FALSE(m_pane->GetDisplayPixmap());
}

TEST_F(ImageViewThreads, PaintNothingBeforeTheEngineHas)
{
    ASSERT_TRUE(m_document->GetImage(0)->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL));
    EXPECT_FALSE(m_pane->GetDisplayPixmap());
}

TEST_F(ImageViewThreads, ScrollOnlyThePanesThatAreShown)
{
    m_copy->SetVisibleRect({1, 2, 3, 4});
    EXPECT_TRUE(m_settings.GetVisibleRect().IsRectEmpty());
    m_pane->SetVisibleRect({1, 2, 3, 4});
    m_pane->SetVisibleRect({1, 2, 3, 4});
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_VISIBLE_RECT_CHANGED));
}
