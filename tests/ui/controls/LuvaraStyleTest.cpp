#include "Look.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <gtest/gtest.h>

// Qt lays the rows out anew while the list is open, and then gives the size of the whole list as theirs.
TEST(LuvaraStyle, KeepsTheRowsOfAnOpenListLow)
{
    QComboBox list;
    list.addItems({"No filter", "Unrated", "One star or more", "Two stars or more"});
    list.show();
    for (int time = 0; time < 2; ++time) {
        list.showPopup();
        list.view()->doItemsLayout();
        EXPECT_EQ(list.view()->visualRect(list.model()->index(1, 0)).height(), Look::listRowHeight) << time;
        list.hidePopup();
    }
}
