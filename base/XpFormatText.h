#pragma once

#include "XpString.h"

#include <type_traits>

// Whether printf can fill the placeholders of a text with these arguments, one letter each: s a text, d
// an int, l a 64-bit integer, f a real. The text may leave out the last ones.
bool XpPlaceholdersMatch(std::string_view text, std::string_view arguments);

namespace XpFormatTextDetail {

template <class T>
constexpr bool IsText = std::is_convertible_v<T, const char*>;
template <class T>
constexpr char LetterOf = IsText<T>                     ? 's'
                          : std::is_floating_point_v<T> ? 'f'
                          : sizeof(T) == 8              ? 'l'
                                                        : 'd';

template <class T>
auto ToPlain(const T& argument)
{
    if constexpr (IsText<T>)
        return static_cast<const char*>(argument);
    else
        return argument;
}

} // namespace XpFormatTextDetail

// Fills the placeholders of a text that comes from a table. The compiler can't check such a text: if its
// placeholders don't fit the arguments, it's returned as it stands.
template <class... Arguments>
XpString XpFormatText(const XpString& text, const Arguments&... arguments)
{
    constexpr char letters[] = {XpFormatTextDetail::LetterOf<Arguments>..., '\0'};
    if (!XpPlaceholdersMatch(text.GetView(), letters))
        return text;
    XpString result;
    result.Format(text, XpFormatTextDetail::ToPlain(arguments)...);
    return result;
}
