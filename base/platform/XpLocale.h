#pragma once

#include "XpString.h"

#include <locale.h>

// What the user's system says about texts that are shown. No file format depends on it.
struct XpLocale
{
    XpString decimalSeparator;
    XpString dateTimeFormat; // as strftime takes it; a short date with the whole year, hours and minutes
    XpString language;       // of the interface: two letters
};

// As the environment has it now.
XpLocale XpReadSystemLocale();

// Any thread may call these. The system's locale is read only once, so that dates look the same within one
// run.
XpLocale XpGetLocale();
void XpSetLocale(const XpLocale& locale);

// While it lives, this thread's C functions write and read numbers with a decimal point.
class [[nodiscard]] XpPlainNumberScope
{
public:
    XpPlainNumberScope();
    ~XpPlainNumberScope();
    XpPlainNumberScope(const XpPlainNumberScope&) = delete;
    XpPlainNumberScope& operator=(const XpPlainNumberScope&) = delete;

private:
    locale_t m_previous;
};
