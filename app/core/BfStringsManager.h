#pragma once

#include "BfSingleInstance.h"
#include "XpColorSpace.h"
#include "XpFormatText.h"
#include "XpStringsManager.h"

// The texts of the program, from "Strings.xml". Filled on the main thread before others use it, and then
// read by any thread.
class BfStringsManager : public XpStringsManager, public BfSingleInstance<BfStringsManager>
{
public:
    // The text of a key with its placeholders filled; empty when it is missing.
    template <class... Arguments>
    XpString FormatString(const char* key, const Arguments&... arguments) const
    {
        return LimitLength(XpFormatText(GetString(key), arguments...));
    }
    // The message for a result code. Most messages name a file: pass its name as the argument.
    template <class... Arguments>
    XpString FormatErrorMessage(int code, const Arguments&... arguments) const
    {
        return LimitLength(XpFormatText(FindErrorText(code), arguments...));
    }

private:
    XpString FindErrorText(int code) const;
    static XpString LimitLength(const XpString& text);
};

inline BfStringsManager* BfGetStringsManager() // null when there is none: all texts are then empty
{
    return BfStringsManager::GetInstance();
}

// The text at a path, such as "Strings/ApplicationName".
XpString BfGetString(const char* path);
// The text of a key in a section, or the section's text "Other".
XpString BfGetString(const char* section, const char* key);

template <class... Arguments>
XpString BfFormatString(const char* key, const Arguments&... arguments)
{
    const BfStringsManager* strings = BfGetStringsManager();
    return strings ? strings->FormatString(key, arguments...) : XpString();
}

template <class... Arguments>
XpString BfGetErrorString(int code, const Arguments&... arguments)
{
    const BfStringsManager* strings = BfGetStringsManager();
    return strings ? strings->FormatErrorMessage(code, arguments...) : XpString();
}

// The name that the user sees; empty for an unknown colour space.
XpString BfGetColorSpaceName(XpColorSpace colorSpace);
