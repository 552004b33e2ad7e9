#include "BfViewDevelopment.h"

#include "BfCommandUnfinished.h"
#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "ScratchFolder.h"
#include "ShownPicture.h"
#include "XpStandardFolders.h"

#include <gmock/gmock.h>

using quor_velmic::VmToneCurve;
using quor_velmic::VmUserParameter;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A document and the palettes' model of it. There are no notifications: what the model knows, it knows at
// once.
class Development : public testing::Test
{
protected:
    Development()
    {
        for (int id = 0; id < 2; ++id)
            m_versions.Insert(BfVersionData(), true);
        m_versions.SetEditedId(1);
        BfDocument::SetCurrent(m_document);
        m_palettes->Update(MakeEvent(BF_NOTIFY_DOCUMENT_LOADED, m_document));
        (void)m_palettes.TakeCalls();
    }
    ~Development() override { BfDocument::SetCurrent({}); }

    BfDevelopmentParameters& GetParameters() { return m_document->GetImage(0)->GetDevelopmentParameters(); }
    VmUserParameter& GetSettings() { return *GetParameters().GetUserParameter(); }
    // Changes the document behind the model's back.
    template <class Change>
    void Prepare(Change change)
    {
        change(GetParameters());
        m_palettes->RefreshParameters(m_document);
    }

    // Ends the gesture and returns the code of its command, or 0 when there was none since the last call.
    int TakeStep()
    {
        m_palettes->ApplyDevelopment();
        const XpSharedPtr<BfCommand> step = m_history.PeekUndo();
        m_history.Clear();
        return step ? step->GetId() : 0;
    }

    BfOperationSettings m_operationSettings;
    BfConfiguration m_configuration;
    BfDocumentController m_controller;
    const XpSharedPtr<BfDocument> m_document =
        BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    BfCommandHistory& m_history = *m_document->GetCommandHistory();
    BfVersionStack& m_versions = *m_document->GetVersionStack();
    Window<BfViewDevelopment> m_palettes;
};

VmToneCurve MakeCurve(double x, double y)
{
    VmToneCurve curve;
    curve.AddPoint({x, y});
    return curve;
}

} // namespace

TEST_F(Development, MakesOneStepOfAGesture)
{
    for (const int exposure : {10, 20, 30})
        m_palettes->SetExposure(exposure);
    m_palettes->ApplyDevelopment();
    m_palettes->SetExposure(30);
    m_palettes->SetFlagHueTurnBlock(0); // a radio button
    m_palettes->SetExposure(40);
    EXPECT_EQ(m_history.GetUndoCount(), 3);
    EXPECT_EQ(m_controller.MultiUndo(m_document, 2), XpOK);
    EXPECT_EQ(GetSettings().Exposure, 30);
    EXPECT_EQ(GetSettings().FlagHueTurnBlock, 1);
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(GetSettings().Exposure, 0);
}

TEST_F(Development, NeverDropsQuickInput)
{
    m_palettes->SetContrast(20);
    EXPECT_EQ(m_palettes->GetContrast(), 20);
    m_palettes->SetContrast(0);
    EXPECT_EQ(GetSettings().Contrast, 0);

    m_palettes->SetContrast(40);
    m_palettes->ApplyDevelopment();
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    EXPECT_EQ(m_palettes->GetContrast(), 40); // not told yet
    m_palettes->SetContrast(40);
    EXPECT_EQ(GetSettings().Contrast, 40);
}

TEST_F(Development, ChangesTheSettingThatItNames)
{
    const struct
    {
        void (BfViewDevelopment::*set)(int);
        int (BfViewDevelopment::*get)() const;
        int32_t VmUserParameter::*setting;
        int command;
    } cases[] = {
        {&BfViewDevelopment::SetSaturation, &BfViewDevelopment::GetSaturation, &VmUserParameter::Saturation,
         10009},
        {&BfViewDevelopment::SetContrast, &BfViewDevelopment::GetContrast, &VmUserParameter::Contrast, 10010},
        {&BfViewDevelopment::SetExposure, &BfViewDevelopment::GetExposure, &VmUserParameter::Exposure, 10011},
        {&BfViewDevelopment::SetApConGain, &BfViewDevelopment::GetApConGain, &VmUserParameter::ApConGain,
         10012},
        {&BfViewDevelopment::SetOverShoot, &BfViewDevelopment::GetOverShoot, &VmUserParameter::OverShoot,
         10013},
        {&BfViewDevelopment::SetUnderShoot, &BfViewDevelopment::GetUnderShoot, &VmUserParameter::UnderShoot,
         10014},
        {&BfViewDevelopment::SetThreshold, &BfViewDevelopment::GetThreshold, &VmUserParameter::Threshold,
         10015},
        {&BfViewDevelopment::SetNrGain, &BfViewDevelopment::GetNrGain, &VmUserParameter::nrGain, 10016},
        {&BfViewDevelopment::SetNrEdge, &BfViewDevelopment::GetNrEdge, &VmUserParameter::nrEdge, 10017},
        {&BfViewDevelopment::SetHue, &BfViewDevelopment::GetHue, &VmUserParameter::Hue, 10018},
        {&BfViewDevelopment::SetDistortionCorrection, &BfViewDevelopment::GetDistortionCorrection,
         &VmUserParameter::DistortionCorrection, 10030},
        {&BfViewDevelopment::SetNrChroma, &BfViewDevelopment::GetNrChroma, &VmUserParameter::nrChroma, 10033},
        {&BfViewDevelopment::SetFlagHueTurnBlock, &BfViewDevelopment::GetFlagHueTurnBlock,
         &VmUserParameter::FlagHueTurnBlock, 10034},
        {&BfViewDevelopment::SetEnableNR, &BfViewDevelopment::GetEnableNR, &VmUserParameter::enableNR, 10038},
        {&BfViewDevelopment::SetTemperatureAdjust, &BfViewDevelopment::GetTemperatureAdjust,
         &VmUserParameter::TemperatureAdjust, 10007},
        {&BfViewDevelopment::SetColorRendering, &BfViewDevelopment::GetColorRendering,
         &VmUserParameter::ColorRendering, 10008},
    };
    int value = 2;
    for (const auto& c : cases) {
        ((*m_palettes).*c.set)(++value);
        EXPECT_EQ(GetSettings().*c.setting, value);
        EXPECT_EQ(((*m_palettes).*c.get)(), value);
        EXPECT_EQ(TakeStep(), c.command);
    }
}

TEST_F(Development, ChoosesTheWhiteBalance)
{
    m_versions.GetAt(0)->GetParameters()->GetUserParameter()->TemperatureAdjust = 7;
    Prepare([](BfDevelopmentParameters& parameters) { parameters.GetUserParameter()->WhiteBalanceMode = 2; });
    EXPECT_EQ(m_palettes->GetWhiteBalanceType(), BF_WHITE_BALANCE_TEMPERATURE);
    m_palettes->SetWhiteBalanceType(BF_WHITE_BALANCE_CAMERA);
    EXPECT_EQ(TakeStep(), BF_COMMAND_DEVELOP_WB_MODE);
    EXPECT_EQ(GetSettings().WhiteBalanceMode, 1);
    EXPECT_EQ(GetSettings().TemperatureAdjust, 7);

    m_palettes->SetWhiteBalanceType(BF_WHITE_BALANCE_PRESET);
    EXPECT_EQ(GetSettings().WhiteBalanceMode, 13);
    m_palettes->SetWhiteBalancePreset(9);
    EXPECT_EQ(m_history.GetUndoCount(), 2);
    m_palettes->SetColorTemperature(5200);
    EXPECT_EQ(GetSettings().WhiteBalanceMode, 2);
    EXPECT_EQ(GetSettings().ColorTemperature, 5200);
    EXPECT_EQ(m_palettes->GetWhiteBalancePreset(), 9);

    (void)TakeStep();
    m_palettes->SetWhiteBalanceType(BF_WHITE_BALANCE_GRAY_POINT);
    EXPECT_EQ(TakeStep(), 0);
    EXPECT_EQ(m_palettes->GetGrayPickMode(), BF_PICK_DONE);
}

TEST_F(Development, MeasuresGreyWhereTheUserClicked)
{
    m_palettes->StartGrayPick(false);
    const auto pick = MakeEvent(BF_NOTIFY_GRAY_POINT_PICKED, m_document, BfMakeData(XpRect(10, 20, 11, 22)));
    m_palettes->Update(pick);
    EXPECT_TRUE(pick->IsHandled());
    EXPECT_EQ(m_palettes->GetWhiteBalanceType(), BF_WHITE_BALANCE_GRAY_POINT);
    EXPECT_THAT((std::array{GetSettings().GrayPointX0, GetSettings().GrayPointY0, GetSettings().GrayPointX1,
                            GetSettings().GrayPointY1}),
                ElementsAre(10, 20, 10, 21));
    EXPECT_EQ(m_palettes->GetGrayPickMode(), BF_PICK_GRAY_POINT); // until the grey looks right
    EXPECT_EQ(TakeStep(), BF_COMMAND_DEVELOP_WB_GRAY_POINT);
}

TEST_F(Development, KeepsACurveOnlyWhenItHasChanged)
{
    m_palettes->SelectToneCurveChannel(3);
    m_palettes->SetExposure(10);
    m_palettes->ApplyDevelopment();
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);

    // A long click leaves the step to redo alone.
    const VmToneCurve before = *m_palettes->GetActiveToneCurve();
    m_palettes->UpdateToneCurves(before);
    m_palettes->DiscardToneCurveEdit();
    EXPECT_TRUE(m_history.CanRedo());

    // Away, long enough for the picture to follow, and back to the same place.
    m_palettes->UpdateToneCurves(MakeCurve(0.5, 0.7));
    EXPECT_EQ(GetSettings().toneCurves[3].GetPointCount(), 3);
    m_palettes->DiscardToneCurveEdit();
    EXPECT_EQ(GetSettings().toneCurves[3].GetPoints(), before.GetPoints());
    EXPECT_EQ(m_palettes->GetToneCurveAt(0).GetPoints(), before.GetPoints());
    EXPECT_EQ(m_versions.Find(1)->GetParameters()->GetToneCurve(3)->GetPointCount(), 2);
    EXPECT_FALSE(m_history.CanUndo());

    for (const double y : {0.6, 0.7, 0.8})
        m_palettes->UpdateToneCurves(MakeCurve(0.5, y));
    m_palettes->CommitToneCurves(MakeCurve(0.5, 0.9));
    m_palettes->SelectToneCurveChannel(0);
    m_palettes->CommitToneCurves(MakeCurve(0.2, 0.1));
    EXPECT_EQ(m_history.GetUndoCount(), 2);
    m_palettes->ResetActiveToneCurve();
    EXPECT_TRUE(GetSettings().toneCurves[0].IsIdentity());
    EXPECT_FALSE(GetSettings().toneCurves[3].IsIdentity());
    m_palettes->ResetAllToneCurves();
    EXPECT_TRUE(GetSettings().HasIdentityToneCurves());
    EXPECT_EQ(m_history.GetUndoCount(), 4);
}

TEST_F(Development, OrdersTheToneCurvesByTheLastChosenChannel)
{
    const auto order = [&] {
        std::vector<int> channels;
        for (int i = 0; i < m_palettes->GetToneCurveChannelCount(); ++i)
            channels.push_back(m_palettes->GetToneCurveChannelAt(i));
        return channels;
    };
    m_palettes->SelectToneCurveChannel(2);
    m_palettes->SelectToneCurveChannel(2);
    EXPECT_THAT(order(), ElementsAre(2, 0, 1, 3));

    VmToneCurve curve;
    while (curve.GetPointCount() < 8)
        curve.AddPoint({curve.GetPointCount() / 10.0, 0.5});
    m_palettes->UpdateToneCurves(curve);
    EXPECT_TRUE(m_palettes->CanAddToneCurvePoint());
    curve.AddPoint({0.95, 0.5});
    m_palettes->UpdateToneCurves(curve);
    EXPECT_FALSE(m_palettes->CanAddToneCurvePoint());
    m_document->SetOpen(false);
    EXPECT_THAT(order(), IsEmpty());
    EXPECT_FALSE(m_palettes->GetActiveToneCurve());
}

TEST_F(Development, ChangesNoiseReductionByItsOption)
{
    const struct
    {
        const char* name;
        int option, gain, chroma, edge, command;
        std::array<int, 4> expected; // on, gain, chroma, edge
    } cases[] = {
        {"off already", 0, 30, 30, 30, 0, {0, 0, 0, 0}},
        {"automatic", 1, 0, 0, 0, BF_COMMAND_DEVELOP_NR_ENABLE, {1, 0, 0, 0}},
        {"manual with the same amounts", 2, 0, 0, 0, BF_COMMAND_DEVELOP_NR_ENABLE, {1, 0, 0, 0}},
        {"one amount", 2, 0, 20, 0, BF_COMMAND_DEVELOP_NR_CHROMA, {1, 0, 20, 0}},
        {"two amounts", 2, 10, 40, 0, BF_COMMAND_DEVELOP_NR_GAIN, {1, 10, 20, 0}},
        {"off", 0, 10, 20, 0, BF_COMMAND_DEVELOP_NR_ENABLE, {0, 10, 20, 0}},
    };
    for (const auto& c : cases) {
        m_palettes->SetNoiseReduction(c.option, c.gain, c.chroma, c.edge);
        const VmUserParameter& settings = GetSettings();
        EXPECT_THAT((std::array{settings.enableNR, settings.nrGain, settings.nrChroma, settings.nrEdge}),
                    testing::ElementsAreArray(c.expected))
            << c.name;
        EXPECT_EQ(m_palettes->GetNrOption(), c.option) << c.name;
        EXPECT_EQ(TakeStep(), c.command) << c.name;
    }
}

TEST_F(Development, ChangesTheDynamicRangeByItsMode)
{
    const struct
    {
        const char* name;
        std::array<int, 4> values; // mode, ankle, shoulder, shadow detail
        int command;
    } cases[] = {
        {"automatic", {1, 10, 20, 30}, BF_COMMAND_DEVELOP_KVD},
        {"manual", {2, 11, 20, 30}, BF_COMMAND_DEVELOP_KVD},
        {"ankle", {2, 12, 20, 30}, BF_COMMAND_DEVELOP_KVD_ANKLE},
        {"shoulder", {2, 12, 22, 30}, BF_COMMAND_DEVELOP_KVD_SHOULDER},
        {"shadows", {2, 12, 22, 33}, BF_COMMAND_DEVELOP_KVD_SHADOW_DETAIL},
        {"two", {2, 12, 23, 34}, BF_COMMAND_DEVELOP_KVD},
    };
    std::array<int, 4> values{};
    const auto get = [&] {
        m_palettes->GetKVD(&values[0], &values[1], &values[2], &values[3]);
        return values;
    };
    for (const auto& c : cases) {
        m_palettes->SetKVD(c.values[0], c.values[1], c.values[2], c.values[3]);
        EXPECT_EQ(get(), c.values) << c.name;
        EXPECT_EQ(TakeStep(), c.command) << c.name;
    }
    m_palettes->SetKVD(1, 12, 23, 34);
    (void)TakeStep();
    m_palettes->SetKVD(1, 50, 50, 50); // the camera's own amounts count
    EXPECT_EQ(get(), (std::array{1, 12, 23, 34}));
    EXPECT_EQ(TakeStep(), 0);
}

TEST_F(Development, ChangesOneOfTheThreeShadingValues)
{
    m_palettes->SetPeripheralIllumination(70, 5, 6);
    EXPECT_EQ(TakeStep(), BF_COMMAND_DEVELOP_SHADING_RADIUS);
    m_palettes->SetCentralStrength(8);
    EXPECT_EQ(TakeStep(), BF_COMMAND_DEVELOP_SHADING_RADIUS);
    m_palettes->SetPeripheralStrength(-1);
    m_palettes->SetPeripheralIllumination(70, -1, 6);
    EXPECT_EQ(TakeStep(), 0);
    std::array<int, 3> values{};
    m_palettes->GetPeripheralIllumination(&values[0], &values[1], &values[2]);
    EXPECT_THAT(values, ElementsAre(70, 8, 6));
}

TEST_F(Development, OffersThePictureStylesOfTheImage)
{
    Prepare([](BfDevelopmentParameters& parameters) {
        parameters.AddColorMode(2, XpColorSpaceUnknown);
        parameters.AddColorMode(5, XpColorSpaceUnknown);
        parameters.SetColorModeByNum(2);
    });
    EXPECT_EQ(m_palettes->GetColorModeCount(), 2);
    EXPECT_EQ(m_palettes->GetColorModeAt(1), 5);
    EXPECT_EQ(m_palettes->GetColorModeAt(2), 0);
    m_palettes->SetColorMode(2);
    EXPECT_EQ(TakeStep(), 0);
    m_palettes->SetColorMode(5);
    EXPECT_EQ(m_palettes->GetColorMode(), 5);
    EXPECT_EQ(TakeStep(), BF_COMMAND_COLOR_MODE);
}

TEST_F(Development, KeepsTheStepsToRedoWhenNoOtherVersionIsChosen)
{
    m_palettes->SetExposure(10);
    m_palettes->ApplyDevelopment();
    EXPECT_EQ(m_controller.Undo(m_document), XpOK);
    m_palettes->EditVersion(1);
    m_palettes->ChangeCurrentVersion(0);
    EXPECT_TRUE(m_history.CanRedo());

    m_palettes->AddVersion(1);
    EXPECT_EQ(m_versions.GetEditedId(), 2);
    m_palettes->ChangeCurrentVersion(2);
    m_palettes->EditVersion(0);
    m_palettes->DeleteVersion(2);
    EXPECT_EQ(m_history.GetUndoCount(), 4);
    EXPECT_EQ(m_controller.MultiUndo(m_document, 4), XpOK);
    EXPECT_EQ(m_versions.GetEditedId(), 1);
    EXPECT_EQ(m_versions.GetCount(), 2u);
}

TEST_F(Development, FollowsTheCurrentDocumentAlone)
{
    const auto other = BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/batch.PNX"));
    other->GetImage(0)->GetDevelopmentParameters().GetUserParameter()->Exposure = 99;
    for (const bfNotificationCode code : {BF_NOTIFY_DOCUMENT_LOADED, BF_NOTIFY_DEVELOPMENT_CHANGED,
                                          BF_NOTIFY_VERSION_STACK_CHANGED, BF_NOTIFY_DOCUMENT_CLOSED})
        m_palettes->Update(MakeEvent(code, other));
    EXPECT_THAT(m_palettes.TakeCalls(), IsEmpty());
    EXPECT_EQ(m_palettes->GetDocument(), m_document);
    EXPECT_EQ(m_palettes->GetExposure(), 0);

    GetSettings().Exposure = 10;
    m_palettes->Update(MakeEvent(BF_NOTIFY_DEVELOPMENT_CHANGED, m_document));
    m_palettes->Update(MakeEvent(BF_NOTIFY_VERSION_STACK_CHANGED, m_document));
    m_palettes->Update(MakeEvent(BF_NOTIFY_DOCUMENT_CLOSED, m_document));
    EXPECT_THAT(m_palettes.TakeCalls(), ElementsAre(0, BF_NOTIFY_VERSION_STACK_CHANGED, 0, 0));
    m_palettes->SetExposure(20);
    EXPECT_EQ(m_palettes->GetExposure(), 10);
    EXPECT_EQ(GetSettings().Exposure, 10);
}

namespace {

class StoredSettingsThreads : public ShownPicture
{
protected:
    StoredSettingsThreads()
    {
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(name);
        setenv("HOME", m_home.GetPath(), 1);
        Post(BF_NOTIFY_DOCUMENT_LOADED, m_document);
    }

    const ScratchFolder m_home;
    Window<BfViewDevelopment> m_palettes;
};

} // namespace

TEST_F(StoredSettingsThreads, AreKeptInThePoolAndAppliedAtOnce)
{
    m_palettes->SetExposure(150);
    m_palettes->SaveParametersToFile(XpGetSettingsFolder() + "/Evening.xml");
    ASSERT_EQ(m_palettes->GetParameterPoolCount(), 1);
    EXPECT_EQ(m_palettes->GetParameterPoolItem(0)->GetName(), "Evening");

    m_palettes->SetExposure(0);
    m_palettes->ApplyDevelopment();
    m_palettes->ApplyParameterPoolItem(0);
    EXPECT_EQ(m_palettes->GetExposure(), 150);
    EXPECT_EQ(m_document->GetCommandHistory()->PeekUndo()->GetId(), BF_COMMAND_DEVELOP_APPLY_ALL);
    m_palettes->ApplyParameterPoolItem(1);
    m_palettes->DeleteParameterPoolItem(1);
    m_palettes->DeleteParameterPoolItem(0);
    EXPECT_EQ(m_palettes->GetParameterPoolCount(), 0);
    EXPECT_THAT(m_program.log.TakeMessages(), IsEmpty());

    m_palettes->SaveParametersToFile(m_home / "missing/Evening.xml");
    const std::vector<XpString> messages = m_program.log.TakeMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_GE(messages[0].Find("Evening.xml"), 0);
}

TEST_F(StoredSettingsThreads, EndThePickingOfAGreyPointWithAZoom)
{
    m_palettes->StartGrayPick(true);
    EXPECT_EQ(m_palettes->GetGrayPickMode(), BF_PICK_GRAY_AREA);
    (void)m_palettes.TakeCalls();
    BfPostEvent(m_document, BF_NOTIFY_ZOOM_CHANGED);
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_ZOOM_CHANGED, BF_NOTIFY_TOOL_CHANGED));
    EXPECT_EQ(m_palettes->GetGrayPickMode(), BF_PICK_NONE);
    EXPECT_THAT(m_palettes.TakeCalls(), ElementsAre(0)) << "the palette's button is not pressed any more";
    BfPostEvent(m_document, BF_NOTIFY_ZOOM_CHANGED);
    EXPECT_THAT(m_program.log.TakeCodes(), ElementsAre(BF_NOTIFY_ZOOM_CHANGED));
}
