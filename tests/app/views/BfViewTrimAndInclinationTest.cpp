#include "BfViewTrimAndInclination.h"

#include "ShownPicture.h"

#include <cmath>
#include <random>

using View = BfViewTrimAndInclination;

namespace {

class TrimAndInclination : public ShownPicture
{
protected:
    TrimAndInclination() { m_dialog->InitializeWithDocument(m_document); }

    void Open(xpint32 width, xpint32 height)
    {
        ShowPixmap(width, height, BF_RESOLUTION_FULL);
        m_dialog->InitializeWithDocument(m_document);
    }
    XpRect Drag(unsigned handle, int dx, int dy)
    {
        m_dialog->SetDragHandle(handle);
        m_dialog->DragHandle(dx, dy);
        return m_dialog->GetTrimRect();
    }

    Window<View> m_dialog; // a picture of 1600 x 1200: 3 pixels for a view unit
};

} // namespace

TEST_F(TrimAndInclination, FitThePictureIntoItsArea)
{
    const struct
    {
        XpSize picture;
        XpRect place;
    } cases[] = {{{1500, 1000}, {0, 0, 600, 400}},
                 {{2000, 1000}, {0, 50, 600, 350}},
                 {{500, 1000}, {200, 0, 400, 400}}};
    for (const auto& [picture, place] : cases) {
        Open(picture.w, picture.h);
        EXPECT_EQ(m_dialog->GetImageDrawRect(), place) << picture.w;
        EXPECT_EQ(m_dialog->GetTrimDrawRect(), place) << picture.w;
        EXPECT_EQ(m_dialog->GetTrimRect(), XpRect({}, picture));
    }
}

TEST_F(TrimAndInclination, MakeTheLargestFrameOfARatio)
{
    const struct
    {
        XpSize picture;
        float ratio;
        XpRect frame; // empty when there is none
    } cases[] = {
        {{1600, 1200}, 16.0F / 9, {0, 150, 1600, 1050}},
        {{1600, 1200}, 3.0F / 4, {350, 0, 1250, 1200}},
        {{1600, 1200}, 0, {400, 300, 1200, 900}},
        {{150, 150}, 16.0F / 9, {}},
        {{150, 150}, 0, {}},
    };
    for (const auto& [picture, ratio, frame] : cases) {
        Open(picture.w, picture.h);
        EXPECT_EQ(m_dialog->SetAspectRatio(ratio), !frame.IsRectEmpty()) << picture.w << " " << ratio;
        EXPECT_EQ(m_dialog->GetTrimRect(), frame.IsRectEmpty() ? XpRect({}, picture) : frame);
    }
}

TEST_F(TrimAndInclination, MoveTheEdgesOfTheDraggedHandle)
{
    const XpRect start(400, 300, 1200, 900);
    const struct
    {
        unsigned handle;
        int dx, dy;
        XpRect frame;
    } cases[] = {
        {View::Left, 10, 10, {430, 300, 1200, 900}},
        {View::Top, 10, 10, {400, 330, 1200, 900}},
        {View::Right, 10, 10, {400, 300, 1230, 900}},
        {View::Bottom, 10, 10, {400, 300, 1200, 930}},
        {View::TopLeft, -10, -10, {370, 270, 1200, 900}},
        {View::BottomRight, 500, 500, {400, 300, 1600, 1200}}, // the end of the picture
        {View::TopRight, -500, 500, {400, 800, 500, 900}},     // the smallest frame
        {View::Frame, -500, 10, {0, 330, 800, 930}},
    };
    for (const auto& [handle, dx, dy, frame] : cases) {
        (void)m_dialog->SetAspectRatio(0);
        ASSERT_EQ(m_dialog->GetTrimRect(), start);
        EXPECT_EQ(Drag(handle, dx, dy), frame) << handle;
    }
    // The other edge follows to a height of 883.1 pixels.
    ASSERT_TRUE(m_dialog->SetAspectRatio(16.0F / 9));
    EXPECT_EQ(Drag(View::TopLeft, 10, 0), XpRect(30, 166, 1600, 1050));
    // The square of a handle lies around the corner that it moves.
    const XpRect corner = m_dialog->GetHandlePoint(View::BottomRight);
    EXPECT_EQ(corner.left + 4, m_dialog->GetTrimDrawRect().right);
    EXPECT_EQ(corner.top + 4, m_dialog->GetTrimDrawRect().bottom);
    // Rounding takes a row from the smallest frame. At the end of the picture, it can't get that back.
    Open(160, 120);
    ASSERT_TRUE(m_dialog->SetAspectRatio(3.0F / 2));
    Drag(View::TopLeft, 36, 0);
    Drag(View::Right, -41, 0);
    Drag(View::Frame, -62, 56);
    EXPECT_EQ(Drag(View::BottomRight, -26, 0), XpRect(0, 21, 150, 120));
}

TEST_F(TrimAndInclination, KeepTheFrameSoundWhateverIsDragged)
{
    Open(1583, 1187);
    std::mt19937 random(7);
    const auto pick = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    for (const View::AspectRatio& choice : View::GetAspectRatios()) {
        const float ratio = choice.GetValue();
        ASSERT_TRUE(m_dialog->SetAspectRatio(ratio));
        for (int step = 0; step < 2000; ++step) {
            const auto handle = unsigned(pick(0, View::Frame));
            const XpRect frame = Drag(handle, pick(-80, 80), pick(-80, 80));
            const XpSize size = frame.Size();
            ASSERT_TRUE(frame.left >= 0 && frame.top >= 0 && frame.right <= 1583 && frame.bottom <= 1187)
                << choice.width << " " << handle << " " << frame.left << " " << frame.top << " " << size.w
                << " " << size.h;
            ASSERT_GE(std::min(size.w, size.h), View::smallestSide - 1) << choice.width << " " << handle;
            if (ratio != 0) {
                ASSERT_NEAR(float(size.w), float(size.h) * ratio, 2 * std::max(ratio, 1.0F)) << handle;
            }
        }
    }
}

TEST_F(TrimAndInclination, TakeTypedSizes)
{
    m_dialog->SetTrimSize(50, true);
    EXPECT_EQ(m_dialog->GetTrimRect(), XpRect(750, 0, 850, 1200));
    ASSERT_TRUE(m_dialog->SetAspectRatio(1.5F));
    m_dialog->SetTrimSize(9999, false);
    EXPECT_EQ(m_dialog->GetTrimRect().Size(), (XpSize{1600, 1066}));
    m_dialog->SetTrimSize(600, true);
    EXPECT_EQ(m_dialog->GetTrimRect(), XpRect(500, 400, 1100, 800));
    m_dialog->SetTrimSize(100, false); // 150 x 100
    m_dialog->SetTrimSize(100, true);  // would be 66 high
    EXPECT_EQ(m_dialog->GetTrimRect().Size(), (XpSize{150, 100}));
}

TEST_F(TrimAndInclination, RoundAngles)
{
    const std::pair<double, double> cases[] = {
        {3.14159, 3.1}, {12, 10}, {-10.4, -10}, {-0.04, 0}, {0.05, 0.1}};
    for (const auto& [typed, angle] : cases) {
        m_dialog->SetInclination(typed);
        EXPECT_DOUBLE_EQ(m_dialog->GetInclination(), angle) << typed;
        EXPECT_FALSE(std::signbit(m_dialog->GetInclination()) && angle == 0);
    }
}

TEST_F(TrimAndInclination, BeginWithWhatWasConfirmed)
{
    ASSERT_TRUE(m_dialog->SetAspectRatio(1.5F));
    const XpRect frame = Drag(View::TopLeft, 50, 0);
    m_dialog->SetInclination(1.5);
    m_dialog->Close(true, false, 4);
    (void)m_dialog->SetAspectRatio(1);
    m_dialog->SetInclination(-3);

    m_dialog->ResetParameters();
    EXPECT_EQ(m_dialog->GetTrimRect(), frame);
    EXPECT_EQ(m_dialog->GetInclination(), 1.5);
    const XpSize dragged = Drag(View::Left, -20, 0).Size();
    EXPECT_NEAR(dragged.w / 1.5, dragged.h, 1) << "the ratio, too";

    Open(700, 300); // for which the frame is too large
    EXPECT_EQ(m_dialog->GetTrimRect(), XpRect(125, 0, 575, 300));
    m_dialog->ClearTrimmingStatus();
    m_dialog->ResetParameters();
    EXPECT_EQ(m_dialog->GetTrimRect(), XpRect(0, 0, 700, 300));
    EXPECT_EQ(m_dialog->GetInclination(), 0);
}
