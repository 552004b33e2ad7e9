#include "ToneCurveView.h"

#include "DevToneCurvePaletteView.h"
#include "DevelopedDocument.h"
#include "WaitWithWindows.h"

#include <QComboBox>
#include <QPushButton>
#include <QTest>
#include <gmock/gmock.h>

#include <cmath>

using quor_velmic::VmCurvePoint;
using quor_velmic::VmToneCurve;
using Points = std::vector<VmCurvePoint>;

namespace {

constexpr int luminance = 3;

class ToneCurveEditor : public testing::Test
{
protected:
    ToneCurveEditor()
    {
        palette._initialize(picture.model);
        palette.show();
    }

    VmToneCurve& GetCurve(int channel = luminance)
    {
        return picture.GetSettings().toneCurves[size_t(channel)];
    }
    void Open(const Points& inner)
    {
        picture.Prepare([&](quor_velmic::VmUserParameter&) {
            GetCurve() = VmToneCurve();
            for (const VmCurvePoint& point : inner)
                GetCurve().AddPoint(point);
        });
        palette._updateControls();
        (void)picture.TakeSteps();
    }
    // Returns the points in hundredths, as exactly as pixels can tell them.
    std::vector<std::pair<int, int>> GetPoints()
    {
        std::vector<std::pair<int, int>> points;
        for (const VmCurvePoint& point : GetCurve().GetPoints())
            points.emplace_back(std::lround(point.x * 100), std::lround(point.y * 100));
        return points;
    }

    static QPoint At(const VmCurvePoint& point)
    {
        const auto place = [](double part) { return ToneCurveView::margin + int(std::lround(part * 258)); };
        return {place(point.x), place(1 - point.y)};
    }
    void Press(const VmCurvePoint& point) { QTest::mousePress(editor, Qt::LeftButton, {}, At(point)); }
    void Move(const VmCurvePoint& point) { QTest::mouseMove(editor, At(point)); }
    void Release(const VmCurvePoint& point) { QTest::mouseRelease(editor, Qt::LeftButton, {}, At(point)); }
    void Drag(const Points& way)
    {
        Press(way.front());
        for (const VmCurvePoint& point : way)
            Move(point);
        Release(way.back());
    }

    DevelopedDocument picture;
    DevToneCurvePaletteView palette;
    ToneCurveView* const editor = palette.findChild<ToneCurveView*>();
};

} // namespace

TEST_F(ToneCurveEditor, ChangesTheCurveByDragging)
{
    struct Case
    {
        const char* name;
        Points inner;
        Points way;
        std::vector<std::pair<int, int>> points;
        int steps;
    };
    const Points full{{.2, .2}, {.3, .3}, {.4, .4}, {.5, .5}, {.6, .6}, {.7, .7}, {.8, .8}};
    const Case cases[] = {
        {"far from everything", {}, {{.7, .2}, {.5, .5}}, {{0, 0}, {100, 100}}, 0},
        {"a click on the curve", {}, {{.5, .5}}, {{0, 0}, {50, 50}, {100, 100}}, 1},
        {"a new point, dragged", {}, {{.5, .5}, {.4, .7}}, {{0, 0}, {40, 70}, {100, 100}}, 1},
        {"a click on a point", {{.5, .6}}, {{.52, .6}}, {{0, 0}, {50, 60}, {100, 100}}, 0},
        {"a point past its neighbour",
         {{.3, .3}, {.6, .6}},
         {{.3, .3}, {.8, .4}},
         {{0, 0}, {60, 40}, {60, 60}, {100, 100}},
         1},
        {"out of the view", {{.5, .6}}, {{.5, .6}, {.5, 1.2}}, {{0, 0}, {100, 100}}, 1},
        {"out, and in again", {{.5, .6}}, {{.5, .6}, {.5, 1.2}, {.6, .7}}, {{0, 0}, {60, 70}, {100, 100}}, 1},
        {"the end, out of the view", {{.5, .5}}, {{1, 1}, {.7, 1.2}}, {{0, 0}, {50, 50}, {70, 100}}, 1},
        {"the end past its neighbour", {{.5, .5}}, {{0, 0}, {.9, .2}}, {{50, 20}, {50, 50}, {100, 100}}, 1},
        {"the handle of the black point", {}, {{0, .5}, {.2, .9}}, {{20, 0}, {100, 100}}, 1},
        {"the handle of the white point", {}, {{1, .5}, {.8, .1}}, {{0, 0}, {80, 100}}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Open(c.inner);
        Drag(c.way);
        EXPECT_EQ(GetPoints(), c.points);
        EXPECT_EQ(picture.TakeSteps(), c.steps);
    }

    Open(full);
    Drag({{.1, .1}}); // 9 points are the most, so this one takes hold of a neighbour or nothing
    EXPECT_EQ(GetCurve().GetPointCount(), 9);
    EXPECT_EQ(picture.TakeSteps(), 0);
}

TEST_F(ToneCurveEditor, RemovesInnerPointsByADoubleClick)
{
    Open({{.5, .6}});
    QTest::mouseDClick(editor, Qt::LeftButton, {}, At({.5, .6}));
    EXPECT_EQ(GetCurve().GetPointCount(), 2);
    EXPECT_EQ(picture.TakeSteps(), 1);
    QTest::mouseDClick(editor, Qt::LeftButton, {}, At({0, 0}));
    EXPECT_EQ(GetCurve().GetPointCount(), 2);
    EXPECT_EQ(picture.TakeSteps(), 0);
}

// A pause shows the picture as it is so far. It makes no step, also when the point goes back to its place.
TEST_F(ToneCurveEditor, ShowsThePictureWhenTheUserPauses)
{
    Open({{.5, .6}});
    const auto hasChanged = [&] { return GetPoints()[1] == std::pair(50, 80); };
    Press({.5, .6});
    Move({.5, .8});
    palette._updateControls(); // a refresh, in which the model doesn't know the new place yet
    EXPECT_FALSE(hasChanged());
    EXPECT_TRUE(WaitWithWindows(hasChanged));
    Move({.5, .6});
    Release({.5, .6});
    EXPECT_EQ(GetPoints()[1], std::pair(50, 60));
    EXPECT_EQ(picture.TakeSteps(), 0);

    Press({.5, .6});
    Move({.5, .8});
    EXPECT_TRUE(WaitWithWindows(hasChanged));
    Move({.5, .7});
    Release({.5, .7});
    EXPECT_EQ(GetPoints()[1], std::pair(50, 70));
    EXPECT_EQ(picture.TakeSteps(), 1);
}

TEST_F(ToneCurveEditor, EndsADragWithItsDocument)
{
    const auto other = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/other.PNX"));
    Press({.5, .5});
    Move({.5, .7});
    picture.model->SetDocument(other);
    Release({.5, .7});
    EXPECT_EQ(GetCurve().GetPointCount(), 2);
    EXPECT_FALSE(other->GetCommandHistory()->CanUndo());

    picture.model->SetDocument(picture.document);
    Press({.5, .5});
    Move({.5, .7});
    palette.setEnabled(false); // the version as shot was chosen
    Release({.5, .7});
    EXPECT_EQ(picture.TakeSteps(), 0);
    palette.setEnabled(true);
    Drag({{.5, .5}, {.5, .7}});
    EXPECT_EQ(picture.TakeSteps(), 1);
}

TEST_F(ToneCurveEditor, EditsTheChannelOfTheMenu)
{
    auto* menu = palette.findChild<QComboBox*>();
    const QList<QPushButton*> resets = palette.findChildren<QPushButton*>();
    menu->setFocus();
    QTest::keyClick(menu, Qt::Key_Down);
    EXPECT_EQ(menu->currentText(), "Red");
    Drag({{.5, .5}, {.5, .7}});
    EXPECT_EQ(GetCurve(0).GetPointCount(), 3);
    EXPECT_TRUE(GetCurve().IsIdentity());
    QTest::keyClick(menu, Qt::Key_Up);
    Drag({{.5, .5}, {.5, .7}});
    EXPECT_EQ(picture.TakeSteps(), 2);

    resets[0]->click();
    EXPECT_TRUE(GetCurve().IsIdentity());
    EXPECT_FALSE(GetCurve(0).IsIdentity());
    resets[1]->click();
    EXPECT_TRUE(GetCurve(0).IsIdentity());
    EXPECT_EQ(picture.TakeSteps(), 2);
}
