#include "XpFormatText.h"

#include <algorithm>

namespace {

// Returns the letter of the argument that a placeholder takes, or 0 for an unknown one. `text` begins behind
// the percent sign; the placeholder is removed from it.
char TakePlaceholder(std::string_view& text)
{
    const auto skip = [&](std::string_view characters) {
        text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
    };
    skip("-+ #0");
    skip("0123456789");
    if (text.starts_with('.')) {
        text.remove_prefix(1);
        skip("0123456789");
    }
    const bool isLong = text.starts_with('l');
    skip("l");
    if (text.empty())
        return 0;
    const char conversion = text.front();
    text.remove_prefix(1);
    if (std::string_view("diuxXc").find(conversion) != std::string_view::npos)
        return isLong ? 'l' : 'd';
    if (std::string_view("fFeEgG").find(conversion) != std::string_view::npos)
        return 'f';
    return conversion == 's' && !isLong ? 's' : 0;
}

} // namespace

bool XpPlaceholdersMatch(std::string_view text, std::string_view arguments)
{
    for (size_t percent; (percent = text.find('%')) != text.npos;) {
        text.remove_prefix(percent + 1);
        if (text.starts_with('%')) {
            text.remove_prefix(1);
            continue;
        }
        if (arguments.empty() || TakePlaceholder(text) != arguments.front())
            return false;
        arguments.remove_prefix(1);
    }
    return true;
}
