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

// Each category by itself: one of them may name a locale that this machine doesn't have.
XpString AskSystem(int category, nl_item item, const char* otherwise)
{
    const locale_t system = newlocale(category, "", locale_t());
    if (!system)
        return otherwise;
    XpString answer = nl_langinfo_l(item, system);
    freelocale(system);
    return answer;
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
    XpString date = AskSystem(LC_TIME_MASK, D_FMT, "%Y-%m-%d");
    date.Replace("%D", "%m/%d/%Y");
    date.Replace("%O", "%"); // %O asks for other digits than the year and the time have
    for (const char* year : {"%C%y", "%Ey", "%y"})
        date.Replace(year, "%Y");
    return {AskSystem(LC_NUMERIC_MASK, RADIXCHAR, "."), date + " %H:%M", ReadLanguage()};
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
