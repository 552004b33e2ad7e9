#include "ScratchFolder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace fs = std::filesystem;

ScratchFolder::ScratchFolder()
{
    std::string path = fs::temp_directory_path() / "luvara-test-XXXXXX";
    if (!mkdtemp(path.data()))
        throw std::runtime_error("no scratch folder at " + path);
    fs::permissions(path, fs::perms(0755));
    m_path = path.c_str();
}

ScratchFolder::~ScratchFolder()
{
    std::error_code ignored;
    fs::remove_all(m_path.c_str(), ignored);
}

XpString ScratchFolder::Write(const char* name, std::string_view content) const
{
    const XpString path = *this / name;
    fs::create_directories(fs::path(path.c_str()).parent_path());
    std::ofstream file(path.c_str(), std::ios::binary);
    file << content;
    file.close();
    if (!file)
        throw std::runtime_error(std::string("cannot write ") + path.c_str());
    return path;
}

std::string ReadWholeFile(const char* path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}
