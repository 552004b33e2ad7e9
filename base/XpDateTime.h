#pragma once

#include "XpString.h"

#include <ctime>

// A local date and time between the years 100 and 9999, or none.
class XpDateTime
{
public:
    XpDateTime() = default;
    XpDateTime(const time_t& time) { *this = time; }
    XpDateTime& operator=(const time_t& time);

    static XpDateTime GetCurrentTime();

    // Reads year, month, day, hour, minute and second, as many as the scanf format has, but at least three.
    // After a failure, the value is as before, or invalid when the numbers are no date.
    bool Parse(const XpString& text, const XpString& format);

    XpString Format() const; // "2006:03:04 05:06:07"; one blank when invalid
    XpString GetLocaleString() const;
    time_t ToTime_t() const; // -1 when invalid

    // The weekday counts from Sunday, 0. False, and nothing written, when invalid.
    bool Split(int* year, int* month, int* day, int* hour, int* minute, int* second, int* weekday) const;

    // -1 when invalid.
    int GetYear() const;
    int GetMonth() const;
    int GetDay() const;
    int GetHour() const;
    int GetMinute() const;
    int GetSecond() const;

    // An invalid date compares as the last valid one that it held, or else as 1899-12-30.
    friend bool operator==(const XpDateTime& a, const XpDateTime& b)
    {
        return a.GetLinear() == b.GetLinear();
    }
    friend auto operator<=>(const XpDateTime& a, const XpDateTime& b)
    {
        return a.GetLinear() <=> b.GetLinear();
    }

private:
    bool Set(int year, int month, int day, int hour, int minute, int second);
    bool Split(tm& parts) const;
    double GetLinear() const;

    // Days since 1899-12-30. The fraction is the time of day; it counts away from zero, so that -1.25
    // is six o'clock on the 29th.
    double m_date = 0;
    bool m_valid = false;
};
