#include "DesktopEntry.h"

#include "BfConfiguration.h"
#include "XpDir.h"
#include "XpFileQueries.h"
#include "XpLocale.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"
#include "XpTextFile.h"
#include "XpUserDefaults.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace {

constexpr int64_t largestEntry = 1 << 20; // in bytes: entries hold their names in all languages
constexpr char ownId[] = "luvara.desktop";
constexpr char searchedKey[] = "CheckPhotoshop"; // can't be renamed: users' defaults have it

using Values = std::map<std::string, std::string>;

// Reads the group that describes the application; other groups are its further actions.
Values ReadValues(const XpString& path)
{
    std::istringstream lines(XpReadTextFile(path, largestEntry));
    Values values;
    bool isMainGroup = false;
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with('['))
            isMainGroup = line.starts_with("[Desktop Entry]");
        const size_t equals = line.find('=');
        if (!isMainGroup || equals == std::string::npos || line.starts_with('#'))
            continue;
        const size_t value = line.find_first_not_of(' ', equals + 1);
        std::string key = line.substr(0, equals);
        key.erase(key.find_last_not_of(' ') + 1);
        values[key] = value == std::string::npos ? "" : line.substr(value);
    }
    return values;
}

std::string Unescape(const std::string& value)
{
    static constexpr std::pair<char, char> escapes[] = {{'s', ' '}, {'n', '\n'}, {'t', '\t'}, {'r', '\r'}};
    std::string text;
    for (size_t i = 0; i < value.size(); ++i) {
        if (value[i] != '\\' || i + 1 == value.size()) {
            text += value[i];
            continue;
        }
        const char letter = value[++i];
        const auto* escape = std::ranges::find(escapes, letter, &std::pair<char, char>::first);
        text += escape == std::end(escapes) ? letter : escape->second;
    }
    return text;
}

std::vector<XpString> SplitList(const std::string& value)
{
    std::vector<XpString> entries;
    std::istringstream list(value);
    for (std::string entry; std::getline(list, entry, ';');)
        if (!entry.empty())
            entries.emplace_back(entry);
    return entries;
}

// Words stand between blanks, or in quotes, where a backslash guards the next character.
std::vector<XpString> SplitCommand(const std::string& command)
{
    std::vector<XpString> words;
    std::string word;
    bool isQuoted = false;
    bool hasWord = false;
    for (size_t i = 0; i < command.size(); ++i) {
        const char letter = command[i];
        if (letter == ' ' && !isQuoted) {
            if (hasWord)
                words.emplace_back(word);
            word.clear();
            hasWord = false;
            continue;
        }
        hasWord = true;
        if (letter == '"')
            isQuoted = !isQuoted;
        else if (letter == '\\' && isQuoted && i + 1 < command.size())
            word += command[++i];
        else
            word += letter;
    }
    if (hasWord)
        words.emplace_back(word);
    return words;
}

XpString MakeUrl(const XpString& path)
{
    return "file://" + XpEscapePath(path);
}

// Returns the path as a shell must find it behind `before`, the beginning of its line, to take it for nothing
// but a path. Most paths stay as they are: the line may be for something else than a shell.
std::string QuoteForShell(const std::string& path, std::string_view before)
{
    std::string ends(1, '\0'); // of the quotes and brackets in which the path stands
    for (size_t i = 0; i < before.size(); ++i) {
        const char letter = before[i];
        const char end = ends.back();
        if (letter == '`' && end != '\'') {
            // A line of its own begins here, in which backslashes guard these letters.
            const std::string_view guarded = end == '"' ? "\\$`\"" : "\\$`";
            std::string line;
            for (++i; i < before.size() && before[i] != '`'; ++i) {
                if (before[i] == '\\' && i + 1 < before.size() && guarded.find(before[i + 1]) != guarded.npos)
                    ++i;
                line += before[i];
            }
            if (i < before.size())
                continue; // it has ended before the path
            std::string quoted;
            for (const char each : QuoteForShell(path, line))
                quoted += (each == '\\' || each == '`' ? "\\" : "") + std::string(1, each);
            return quoted;
        }
        if (letter == '\\' && end != '\'')
            ++i;
        else if (letter == end)
            ends.pop_back();
        else if (end != '\'' && (letter == '"' || (letter == '\'' && end != '"')))
            ends += letter;
        else if (end != '\'' && letter == '(' && (end != '"' || before[i - 1] == '$'))
            ends += ')';
    }
    const char quote = ends.back();
    std::string quoted;
    for (const char letter : path) {
        if (quote == '"' && std::string_view("\\\"$`").find(letter) != std::string_view::npos)
            quoted += '\\';
        quoted += quote != '"' && letter == '\'' ? "'\\''" : std::string(1, letter);
    }
    const bool isPlain = path.find_first_of(" \t\n\\\"'`$&|;<>(){}[]*?!^~#") == path.npos;
    return quote == '"' || quote == '\'' || isPlain ? quoted : "'" + quoted + "'";
}

// Places are "%" and a letter. Those that aren't known come from older desktops and stay empty.
std::string FillPlaces(std::string_view word, const std::map<char, std::string>& places, bool& hasFile)
{
    // Some entries hand a whole line to a shell, as in: bash -c "editor %f"
    const bool isLine = word.find(' ') != std::string_view::npos;
    std::string filled;
    for (size_t i = 0; i < word.size(); ++i) {
        if (word[i] != '%' || i + 1 == word.size()) {
            filled += word[i];
            continue;
        }
        const auto place = places.find(word[++i]);
        const bool isPath = word[i] == 'f' || word[i] == 'F';
        if (place != places.end())
            filled += isLine && isPath ? QuoteForShell(place->second, word.substr(0, i - 1)) : place->second;
        hasFile = hasFile || std::string_view("fFuU").find(word[i]) != std::string_view::npos;
    }
    return filled;
}

// Adds the entries below a folder to `paths`, by id: the path from the first folder, with "-" for each "/".
// An entry that is there already hides later ones with the same id.
void FindEntries(const XpString& folder, const XpString& prefix, std::map<XpString, XpString>& paths)
{
    XpDir dir(folder);
    if (dir.BeginEnum(XpDirEnumDirectories | XpDirEnumFiles, "") != XpOK)
        return;
    while (const XpSharedPtr<XpAbstractFSObj> entry = dir.GetNextEntry()) {
        const XpString path = entry->GetFullPath();
        const XpString id = prefix + XpGetFileName(path);
        if (entry->IsDir())
            FindEntries(path, id + "-", paths);
        else if (XpGetExtension(path) == ".desktop")
            paths.emplace(id, path);
    }
}

bool Contains(const std::vector<XpString>& list, const char* entry)
{
    return std::ranges::find(list, XpString(entry)) != list.end();
}

} // namespace

std::optional<DesktopEntry> DesktopEntry::Read(const XpString& path)
{
    if (XpGetExtension(path) != ".desktop")
        return {};
    Values values = ReadValues(path);
    DesktopEntry entry;
    entry.path = path;
    const std::string ownName = values["Name[" + std::string(XpGetLocale().language) + "]"];
    entry.name = XpString(Unescape(ownName.empty() ? values["Name"] : ownName));
    entry.icon = XpString(Unescape(values["Icon"]));
    entry.isHidden = values["NoDisplay"] == "true";
    entry.categories = SplitList(values["Categories"]);
    entry.types = SplitList(values["MimeType"]);
    entry.command = SplitCommand(Unescape(values["Exec"]));
    const bool isUsable = values["Type"] == "Application" && values["Hidden"] != "true" &&
                          values["Terminal"] != "true" && !entry.command.empty() &&
                          !XpFindProgram(entry.command.front()).IsEmpty();
    return isUsable ? std::optional(entry) : std::nullopt;
}

std::vector<DesktopEntry> DesktopEntry::FindPictureApplications()
{
    std::map<XpString, XpString> paths;
    for (const XpString& folder : XpGetDataFolders())
        FindEntries(XpJoinPath(folder, "applications"), "", paths);
    paths.erase(ownId);
    std::vector<DesktopEntry> applications;
    for (const auto& [id, path] : paths) {
        const std::optional<DesktopEntry> entry = Read(path);
        if (entry && !entry->isHidden &&
            (Contains(entry->types, "image/jpeg") || Contains(entry->types, "image/tiff")))
            applications.push_back(*entry);
    }
    std::ranges::stable_sort(applications, [](const DesktopEntry& a, const DesktopEntry& b) {
        return a.name.CompareNoCase(b.name) < 0;
    });
    return applications;
}

bool DesktopEntry::TakesSeveralFiles() const
{
    return Contains(command, "%F") || Contains(command, "%U");
}

std::vector<XpString> DesktopEntry::MakeCommand(const std::vector<XpString>& files) const
{
    const std::string file(files.front());
    const std::string url(MakeUrl(files.front()));
    const std::map<char, std::string> places = {
        {'f', file}, {'F', file}, {'u', url}, {'U', url}, {'c', std::string(name)}, {'k', std::string(path)},
        {'%', "%"},
    };
    std::vector<XpString> words;
    bool hasFile = false;
    for (const XpString& word : command) {
        if (word == "%F" || word == "%U") {
            for (const XpString& each : files)
                words.push_back(word == "%F" ? each : MakeUrl(each));
            hasFile = true;
            continue;
        }
        if (word == "%i") {
            if (!icon.IsEmpty())
                words.insert(words.end(), {"--icon", icon});
            continue;
        }
        const std::string filled = FillPlaces(word.GetView(), places, hasFile);
        if (!filled.empty() || word.IsEmpty())
            words.emplace_back(filled);
    }
    if (!hasFile)
        words.push_back(files.front());
    return words;
}

std::vector<std::vector<XpString>> MakeStartCommands(const XpString& program,
                                                     const std::vector<XpString>& files)
{
    const std::optional<DesktopEntry> entry = DesktopEntry::Read(program);
    const bool isProgram = program.GetView().starts_with('/') && XpGetExtension(program) != ".desktop" &&
                           !XpFindProgram(program).IsEmpty();
    if (entry && entry->TakesSeveralFiles())
        return {entry->MakeCommand(files)};
    std::vector<std::vector<XpString>> commands;
    for (const XpString& file : files) {
        if (entry)
            commands.push_back(entry->MakeCommand({file}));
        else if (isProgram)
            commands.push_back({program, file});
    }
    return commands;
}

bool RegisterInstalledEditors(BfConfiguration& configuration)
{
    XpUserDefaults& defaults = XpUserDefaults::GetStandard();
    if (defaults.Exists(searchedKey))
        return false;
    defaults.SetBool(searchedKey, true);
    (void)defaults.Synchronize(); // at once: after a crash, the next start would search again
    const int countBefore = configuration.GetRegisteredApplicationCount();
    for (const DesktopEntry& entry : DesktopEntry::FindPictureApplications()) {
        if (configuration.GetRegisteredApplicationCount() >= BfConfiguration::mostRegisteredApplications)
            break;
        if (!Contains(entry.categories, "RasterGraphics") || !Contains(entry.types, "image/tiff"))
            continue;
        BfExportParameters application;
        application.SetName(entry.name);
        application.SetPath(entry.path);
        configuration.AddRegisteredApplication(application);
    }
    return configuration.GetRegisteredApplicationCount() > countBefore;
}
