#pragma once

#include "ScratchFolder.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// The home folder of a user with pictures of every kind, and the checks that it must pass whatever the user
// has done. Once it is made, this process finds all the user's folders there. A raw file's *code* is computed
// from its sensor data, which nobody may change.
class PictureHome
{
public:
    // Makes the pictures. When `morePictures` names a folder, copies of its pictures are added.
    explicit PictureHome(const std::string& morePictures);

    XpString GetPath() const { return m_folder / "home"; }
    XpString GetPictures() const { return m_folder / "home/Pictures"; }
    // The file into which RandomUser writes each of its steps.
    XpString GetStepsPath() const { return m_folder / "steps"; }

    // Returns the paths of all files with one of these extensions, in alphabetical order.
    std::vector<std::string> ListFiles(const std::vector<std::string>& extensions) const;
    // Returns the folder of the pictures, and then all folders inside it.
    std::vector<std::string> ListFolders() const;

    // Does what a user might do with another program: renames, copies, writes or removes a picture, or takes
    // a folder away for a while. No original is lost. `choose(n)` returns a number below n for each decision.
    // Returns what was done, as a text for the log.
    std::string UseOtherProgram(const std::function<int(int)>& choose) const;

    // Returns what is wrong after the program has ended: a sentence for each fault.
    std::vector<std::string> FindFaults() const;

private:
    void Write(const std::string& name, const std::vector<uint8_t>& bytes);
    void WritePictures();
    void WriteLargePictures(const std::vector<uint8_t>& small, int width, int height);
    void CopyPictures(const std::string& folder);
    std::string ChangeFile(const std::function<int(int)>& choose) const;
    std::string MoveFolder(const std::function<int(int)>& choose) const;
    // Returns the codes of damaged raw files, as far as these can still be read.
    std::set<uint64_t> FindParts() const;
    // Returns what is wrong with a file, or an empty text. Adds the code of a raw file to `found`.
    std::string FindFault(const std::string& path, const std::set<uint64_t>& parts,
                          std::set<uint64_t>* found) const;

    const ScratchFolder m_folder;
    std::map<uint64_t, std::string> m_originals; // the original names of the raw files, by their codes
};
