#include "XpDateTime.h"

#include "XpLocale.h"

#include <gtest/gtest.h>

namespace {

const char* const exif = "%04d:%02d:%02d %02d:%02d:%02d";

XpDateTime Read(const char* text)
{
    XpDateTime date;
    EXPECT_TRUE(date.Parse(text, exif)) << text;
    return date;
}

} // namespace

TEST(XpDateTime, ReadsBackWhatItWrites)
{
    for (const char* text :
         {"2006:03:04 05:06:07", "0100:01:01 00:00:00", "9999:12:31 23:59:59", "1899:12:29 06:00:00",
          "1899:12:30 00:00:00", "2004:02:29 23:59:59", "1800:07:08 23:59:59"})
        EXPECT_STREQ(Read(text).Format(), text);

    int year, month, day, hour, minute, second, weekday;
    ASSERT_TRUE(Read("2006:03:04 05:06:07").Split(&year, &month, &day, &hour, &minute, &second, &weekday));
    EXPECT_EQ(weekday, 6);
    ASSERT_TRUE(Read("1800:07:06 12:00:00").Split(&year, &month, &day, &hour, &minute, &second, &weekday));
    EXPECT_EQ(weekday, 0);
    EXPECT_STREQ(Read("2009:10:11").Format(), "2009:10:11 00:00:00");
}

TEST(XpDateTime, RefusesWhatIsNoDate)
{
    for (const char* text : {"2006:02:29 00:00:00", "99:01:01 00:00:00", "10000:01:01", "2006:13:01 00:00:00",
                             "2006:258:04 00:00:00", "2006:01:01 24:00:00", "0000:00:00 00:00:00"}) {
        XpDateTime date = Read("2006:03:04 05:06:07");
        EXPECT_FALSE(date.Parse(text, "%d:%d:%d %d:%d:%d")) << text;
        EXPECT_STREQ(date.Format(), " ");
        EXPECT_EQ(date.GetYear(), -1);
        EXPECT_EQ(date.ToTime_t(), -1);
        EXPECT_STREQ(date.GetLocaleString(), "");
    }
    XpDateTime kept = Read("2006:03:04 05:06:07");
    EXPECT_FALSE(kept.Parse("2009:10", exif));
    EXPECT_EQ(kept.GetYear(), 2006);
}

TEST(XpDateTime, OrdersDatesBefore1900)
{
    EXPECT_TRUE(Read("1899:12:29 00:00:00") < Read("1899:12:29 06:00:00"));
    EXPECT_TRUE(Read("1899:12:29 06:00:00") < Read("1899:12:30 00:00:00"));
    EXPECT_TRUE(Read("2000:01:01 00:00:00") > Read("1999:12:31 23:59:59"));
    EXPECT_TRUE(Read("2000:01:01 00:00:00") == Read("2000:01:01"));
}

TEST(XpDateTime, KeepsSystemTimesInSummerAndWinter)
{
    for (const time_t time : {time_t(1152000000), time_t(1137000001), time_t(4102444800)})
        EXPECT_EQ(XpDateTime(time).ToTime_t(), time);
}

TEST(XpDateTime, ShowsTheUsersFormat)
{
    const XpLocale before = XpGetLocale();
    XpLocale german = before;
    german.dateTimeFormat = "%d.%m.%Y %H:%M";
    XpSetLocale(german);
    EXPECT_STREQ(Read("2006:03:04 05:06:07").GetLocaleString(), "04.03.2006 05:06");
    XpSetLocale(before);
}
