#include "XpDateTime.h"

#include "XpLocale.h"

#include <chrono>
#include <cmath>
#include <cstdio>

namespace {

constexpr std::chrono::sys_days dayZero{std::chrono::year{1899} / 12 / 30};
constexpr double first = -657434;            // 0100-01-01 00:00:00
constexpr double last = 2958465.99998842592; // 9999-12-31 23:59:59
constexpr int secondsPerDay = 86400;

} // namespace

XpDateTime& XpDateTime::operator=(const time_t& time)
{
    tm parts;
    if (localtime_r(&time, &parts))
        Set(parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec);
    return *this;
}

XpDateTime XpDateTime::GetCurrentTime()
{
    return XpDateTime(std::time(nullptr));
}

bool XpDateTime::Set(int year, int month, int day, int hour, int minute, int second)
{
    m_valid = year >= 100 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 && day <= 31 &&
              hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60;
    if (!m_valid)
        return false;
    const std::chrono::year_month_day date{std::chrono::year{year}, std::chrono::month(month),
                                           std::chrono::day(day)};
    m_valid = date.ok();
    if (m_valid) {
        const int number = (std::chrono::sys_days(date) - dayZero).count();
        const double time = (hour * 3600 + minute * 60 + second) / double(secondsPerDay);
        m_date = number >= 0 ? number + time : number - time;
    }
    return m_valid;
}

bool XpDateTime::Parse(const XpString& text, const XpString& format)
{
    int year = 0;
    int month = 0;
    int day = 0;
    int hour = 0;
    int minute = 0;
    int second = 0;
    return std::sscanf(text, format, &year, &month, &day, &hour, &minute, &second) >= 3 &&
           Set(year, month, day, hour, minute, second);
}

bool XpDateTime::Split(tm& parts) const
{
    if (!m_valid || !(m_date >= first && m_date <= last))
        return false;
    const int day = int(m_date);
    const std::chrono::sys_days date = dayZero + std::chrono::days(day);
    const std::chrono::year_month_day calendar(date);
    // Half a second makes up for the rounding of the fraction.
    const double time = std::fabs(m_date) + 0.5 / secondsPerDay;
    const int second = int((time - std::floor(time)) * secondsPerDay);
    parts = {};
    parts.tm_year = int(calendar.year()) - 1900;
    parts.tm_mon = int(unsigned(calendar.month())) - 1;
    parts.tm_mday = int(unsigned(calendar.day()));
    parts.tm_hour = second / 3600;
    parts.tm_min = second / 60 % 60;
    parts.tm_sec = second % 60;
    parts.tm_wday = int(std::chrono::weekday(date).c_encoding());
    parts.tm_isdst = -1;
    return true;
}

bool XpDateTime::Split(int* year, int* month, int* day, int* hour, int* minute, int* second,
                       int* weekday) const
{
    tm parts;
    if (!Split(parts))
        return false;
    *year = parts.tm_year + 1900;
    *month = parts.tm_mon + 1;
    *day = parts.tm_mday;
    *hour = parts.tm_hour;
    *minute = parts.tm_min;
    *second = parts.tm_sec;
    *weekday = parts.tm_wday;
    return true;
}

int XpDateTime::GetYear() const
{
    tm parts;
    return Split(parts) ? parts.tm_year + 1900 : -1;
}

int XpDateTime::GetMonth() const
{
    tm parts;
    return Split(parts) ? parts.tm_mon + 1 : -1;
}

int XpDateTime::GetDay() const
{
    tm parts;
    return Split(parts) ? parts.tm_mday : -1;
}

int XpDateTime::GetHour() const
{
    tm parts;
    return Split(parts) ? parts.tm_hour : -1;
}

int XpDateTime::GetMinute() const
{
    tm parts;
    return Split(parts) ? parts.tm_min : -1;
}

int XpDateTime::GetSecond() const
{
    tm parts;
    return Split(parts) ? parts.tm_sec : -1;
}

XpString XpDateTime::Format() const
{
    tm parts;
    if (!Split(parts))
        return " ";
    XpString text;
    text.Format("%04d:%02d:%02d %02d:%02d:%02d", parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday,
                parts.tm_hour, parts.tm_min, parts.tm_sec);
    return text;
}

XpString XpDateTime::GetLocaleString() const
{
    tm parts;
    if (!Split(parts))
        return {};
    char text[200];
    return XpString(
        std::string_view(text, std::strftime(text, sizeof text, XpGetLocale().dateTimeFormat, &parts)));
}

time_t XpDateTime::ToTime_t() const
{
    tm parts;
    return Split(parts) ? std::mktime(&parts) : -1;
}

double XpDateTime::GetLinear() const
{
    return m_date >= 0 ? m_date : 2 * std::ceil(m_date) - m_date;
}
