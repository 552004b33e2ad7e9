#pragma once

#include "Descriptor.h"
#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

// Returns a path in the folder that nobody can guess. Nothing is created there.
XpString MakeTempPath(const XpString& folder);

class XpFile;

// A file that takes the place of another when it is complete. Otherwise it's deleted at the end of the scope.
class XpTempFile
{
public:
    XpTempFile() = default;
    explicit XpTempFile(const XpString& path) : m_path(path) {}
    ~XpTempFile();
    XpTempFile(const XpTempFile&) = delete;
    XpTempFile& operator=(const XpTempFile&) = delete;

    // Creates the file and opens it for writing and reading in one step, because mounted clouds lose new
    // files that are opened twice. `folder` is best that of the file to replace; an empty one is the current
    // folder.
    //
    // Wherever the volume allows it, the file has no name while it is written, so that nothing stays behind
    // when the program is killed. Its path then works in this process only. Elsewhere it gets the first free
    // name of a numbered row: `name` is like "tmp_%d.tmp", and `first` the first number. Without `name`, it
    // gets one that nobody can guess.
    XpResult Create(const XpString& folder, XpFile& file, const char* name = nullptr, int32_t first = 0);
    // Creates the file in memory, for content that only this process reads, or that shall reach the disk only
    // when it's complete.
    XpResult CreateInMemory();

    const XpString& GetPath() const { return m_path; }
    // Replaces the target as XpReplaceFile does. Close the file before, and check the result of that. If the
    // target is lost in a failure, this file is all that there is: then it's kept under a free name beside
    // the target.
    XpResult Replace(const XpString& target);

    // Called for each file that was kept like that. Set it before other threads write any files.
    using KeptFileObserver = std::function<void(const XpString& target, const XpString& kept)>;
    static void SetKeptFileObserver(const KeptFileObserver& observer);

private:
    bool TakeNameless(int file);
    void KeepBeside(const XpString& target);

    XpString m_path; // empty before the file is made, and once it must not be deleted any more
    std::optional<Descriptor> m_nameless;
    bool m_isInMemory = false;
};

// Writes a whole file in one step: the target has either its old content or the new. For the exceptions, see
// XpReplaceFile.
XpResult XpWriteWholeFile(const XpString& target, std::string_view content);
