#include "XpPasteboard.h"

XpPasteboard& XpGetPasteboard()
{
    static XpPasteboard pasteboard{[](const XpString&, XpMemoryFile&) {},
                                   [](const XpString&, XpMemoryFile&) { return false; }};
    return pasteboard;
}
