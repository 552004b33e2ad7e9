#include "BcFolderLabels.h"

#include <gtest/gtest.h>

TEST(FolderLabels, AreFoundAgainAfterASaveThoughOthersHaveGoneMeanwhile)
{
    BcFolderLabels labels;
    for (const char* const name : {"1.JPG", "2.JPG"})
        labels.SendAhead({.picture = {}, .rate = 5}, name);
    std::vector<BcLabel> saved = labels.GetLabels();
    for (BcLabel& label : saved)
        label.key = label.picture.name + "/1";
    labels.LetGo("1.JPG");
    labels.SetSaved(saved);
    const std::vector<BcLabel> left = labels.GetLabels();
    ASSERT_EQ(left.size(), 1U);
    EXPECT_EQ(left.front().key, XpString("2.JPG/1"));
}
