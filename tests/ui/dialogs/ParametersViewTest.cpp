#include "ParametersViewController.h"

#include "BfStringsManager.h"
#include "SingleSettings.h"

#include <QTreeWidget>
#include <gmock/gmock.h>

TEST(ParametersView, ShowsWhatIsSwitchedOn)
{
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
    ParametersViewController viewer;
    const QTreeWidget& table = *viewer.findChild<QTreeWidget*>();
    const auto getValue = [&](int row) { return table.topLevelItem(row)->text(1); };

    BfDevelopmentParameters settings;
    quor_velmic::VmUserParameter& block = *settings.GetUserParameter();
    block.Exposure = -150;
    block.enableKVD = 2;
    block.KVDAnkle = 40;
    block.enableNR = 1;
    block.nrGain = 20;
    block.DistortionCorrection = 2;
    viewer.setDataSet(settings);
    EXPECT_EQ(table.topLevelItemCount(), 27);
    EXPECT_EQ(getValue(0), "-0.50EV");
    EXPECT_EQ(table.topLevelItem(7)->text(0), "   Amount");
    EXPECT_EQ(getValue(7), "40");
    EXPECT_EQ(getValue(23), "60");
    EXPECT_EQ(getValue(26), "Off");

    viewer.setDataSet({});
    EXPECT_EQ(table.topLevelItemCount(), 26);
    EXPECT_EQ(getValue(7), "");
}

TEST(ParametersView, ShowsEachSetting)
{
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
    ParametersViewController viewer;
    const auto getTexts = [&](const BfDevelopmentParameters& settings) {
        viewer.setDataSet(settings);
        QStringList texts;
        for (QTreeWidgetItemIterator row(viewer.findChild<QTreeWidget*>()); *row; ++row)
            texts << (*row)->text(1);
        return texts;
    };
    BfDevelopmentParameters settings;
    quor_velmic::VmUserParameter& block = *settings.GetUserParameter();
    block.WhiteBalanceMode = 2; // with a temperature
    block.enableKVD = 2;        // with amounts, as the next one
    block.enableNR = 1;
    block.DistortionCorrection = 1;
    const QStringList before = getTexts(settings);
    std::vector<size_t> hidden;
    for (size_t i = 0; i < std::size(singleSettings); ++i) {
        BfDevelopmentParameters changed = settings;
        --(changed.GetUserParameter()->*singleSettings[i]);
        if (getTexts(changed) == before)
            hidden.push_back(i);
    }
    EXPECT_THAT(hidden, testing::SizeIs(4)) << "only where grey was picked";
}
