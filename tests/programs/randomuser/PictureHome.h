#pragma once

#include "ScratchFolder.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// The home of a user who has some small pictures of every kind, and what must be true of it whatever the user
// has done. From now on this process finds all the user's folders there.
class PictureHome
{
public:
    // Copies the pictures of a folder, if one is named, beside the small ones.
    explicit PictureHome(const std::string& morePictures);

    XpString GetPath() const { return m_folder / "home"; }
    XpString GetPictures() const { return m_folder / "home/Pictures"; }
    // A file for the process that works here.
    XpString GetStepsPath() const { return m_folder / "steps"; }

    // All files with one of these endings, by name.
    std::vector<std::string> ListFiles(const std::vector<std::string>& extensions) const;
    // That of the pictures comes first.
    std::vector<std::string> ListFolders() const;

    // What the user does with another program: renames, copies, writes or removes a picture, or takes a
    // folder away for a while. No original is lost. The function chooses one of so many; the answer says what
    // was done.
    std::string UseOtherProgram(const std::function<int(int)>& choose) const;

    // For when the program has ended. Each is a sentence about one file.
    std::vector<std::string> FindFaults() const;

private:
    void Write(const std::string& name, const std::vector<uint8_t>& bytes);
    void WritePictures();
    void WriteLargePictures(const std::vector<uint8_t>& small, int width, int height);
    void CopyPictures(const std::string& folder);
    std::string ChangeFile(const std::function<int(int)>& choose) const;
    std::string MoveFolder(const std::function<int(int)>& choose) const;
    // What the sensor saw, as far as damaged raw files still hold it.
    std::set<uint64_t> FindParts() const;
    // Adds what the sensor saw to the list.
    std::string FindFault(const std::string& path, const std::set<uint64_t>& parts,
                          std::set<uint64_t>* found) const;

    const ScratchFolder m_folder;
    std::map<uint64_t, std::string> m_originals; // raw files by what the sensor saw
};
