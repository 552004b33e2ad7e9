#include "ParametersViewController.h"

#include "BfStringsManager.h"

#include <QTreeWidget>
#include <gtest/gtest.h>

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
