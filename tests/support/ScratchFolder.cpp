#include "ScratchFolder.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace fs = std::filesystem;

ScratchFolder::ScratchFolder() : ScratchFolder(fs::temp_directory_path().c_str()) {}

ScratchFolder::ScratchFolder(const char* parent)
{
    std::string path = fs::path(parent) / "luvara-test-XXXXXX";
    if (!mkdtemp(path.data()))
        throw std::runtime_error("no scratch folder at " + path);
    fs::permissions(path, fs::perms(0755));
    m_path = path.c_str();
}

ScratchFolder::~ScratchFolder()
{
    // Only root could remove what lies in a protected folder.
    std::error_code ignored;
    const auto open = [&](const fs::path& folder) {
        fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, ignored);
    };
    open(m_path.c_str());
    for (fs::recursive_directory_iterator entry(m_path.c_str(), ignored), end; entry != end;
         entry.increment(ignored))
        if (entry->symlink_status(ignored).type() == fs::file_type::directory)
            open(entry->path());
    fs::remove_all(m_path.c_str(), ignored);
}

XpString ScratchFolder::Write(const char* name, std::string_view content) const
{
    XpString path = *this / name;
    fs::create_directories(fs::path(path.c_str()).parent_path());
    std::ofstream file(path.c_str(), std::ios::binary);
    file << content;
    file.close();
    if (!file)
        throw std::runtime_error(std::string("cannot write ") + path.c_str());
    return path;
}

void ScratchFolder::SwapFolders(const char* a, const char* b) const
{
    if (renameat2(-1, *this / a, -1, *this / b, RENAME_EXCHANGE) != 0)
        throw std::runtime_error("cannot swap folders");
}

std::string ScratchFolder::List() const
{
    std::set<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(m_path.c_str()))
        names.insert(entry.path().lexically_relative(m_path.c_str()));
    std::string list;
    for (const std::string& name : names)
        list += name + " ";
    return list;
}

std::string ReadWholeFile(const char* path)
{
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    content << file.rdbuf(); // in blocks: sanitizers make single characters slow
    return std::move(content).str();
}
