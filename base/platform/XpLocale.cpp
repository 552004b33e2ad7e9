#include "XpLocale.h"

#include <cstdlib>
#include <initializer_list>
#include <langinfo.h>
#include <mutex>

namespace {

XpString ReadLanguage()
{
    for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(name);
        if (value && *value) {
            const std::string_view language = std::string_view(value).substr(0, 2);
            return language.size() == 2 && language != "C." && language != "PO" ? XpString(language) : "en";
        }
    }
    return "en";
}

struct Shared
{
    std::mutex mutex;
    XpLocale locale = XpReadSystemLocale();
};

// Never destroyed: threads that still run at the end of the program format texts too.
Shared& GetShared()
{
    static Shared& shared = *new Shared;
    return shared;
}

} // namespace

XpLocale XpReadSystemLocale()
{
    XpLocale result{".", "%Y-%m-%d %H:%M", ReadLanguage()};
    const locale_t system = newlocale(LC_ALL_MASK, "", locale_t());
    if (!system)
        return result;
    result.decimalSeparator = nl_langinfo_l(RADIXCHAR, system);
    XpString date = nl_langinfo_l(D_FMT, system);
    date.Replace("%D", "%m/%d/%Y");
    date.Replace("%O", "%"); // other digits than those of the year and the time
    for (const char* year : {"%C%y", "%Ey", "%y"})
        date.Replace(year, "%Y");
    result.dateTimeFormat = date + " %H:%M";
    freelocale(system);
    return result;
}

XpLocale XpGetLocale()
{
    Shared& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    return shared.locale;
}

void XpSetLocale(const XpLocale& locale)
{
    Shared& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    shared.locale = locale;
}

XpPlainNumberScope::XpPlainNumberScope()
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", locale_t());
    m_previous = uselocale(plain);
}

XpPlainNumberScope::~XpPlainNumberScope()
{
    uselocale(m_previous);
}
