#include "XpStringsManager.h"

#include "XpIniValues.h"

namespace {

constexpr int longestAliasChain = 32;

const XpString* GetText(const XpIniElement* element)
{
    return element && element->GetIniNodeType() == XpIniNodeString
               ? &static_cast<const XpIniString*>(element)->GetText()
               : nullptr;
}

const XpString* FindInSection(const XpIniElement* section, std::string_view key)
{
    if (!section || section->GetIniNodeType() != XpIniNodeDict)
        return nullptr;
    const XpString* text = GetText(section->Find(key));
    return text ? text : GetText(section->Find("Other"));
}

const XpString* FindByPath(const XpIniElement& table, std::string_view path)
{
    const XpIniElement* element = table.Find(path);
    return GetText(element && element->GetIniNodeType() == XpIniNodeDict ? element->Find("Name") : element);
}

// Follows the aliases of a text. `section` is the path of the dictionary that holds it. A text at the root of
// the table has none, so a relative alias there is a text like any other.
XpString Resolve(const XpIniElement& table, std::string_view section, bool hasSection, const XpString* text)
{
    for (int i = 0; text && i < longestAliasChain; ++i) {
        const std::string_view view = text->GetView();
        if (view.starts_with("::/")) {
            const std::string_view path = view.substr(3);
            const size_t slash = path.rfind('/');
            hasSection = slash != path.npos;
            section = path.substr(0, hasSection ? slash : 0);
            text = FindByPath(table, path);
        } else if (view.starts_with("::") && hasSection) {
            text = FindInSection(table.Find(section), view.substr(2));
        } else {
            return *text;
        }
    }
    return {};
}

} // namespace

XpString XpStringsManager::GetString(const char* path) const
{
    const std::string_view view = path;
    const size_t slash = view.rfind('/');
    const bool hasSection = slash != view.npos;
    return Resolve(m_table, view.substr(0, hasSection ? slash : 0), hasSection, FindByPath(m_table, view));
}

XpString XpStringsManager::GetString(const char* section, const char* key) const
{
    return Resolve(m_table, section, true, FindInSection(m_table.Find(section), key));
}
