#pragma once

#include "Descriptor.h"
#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

// A path in the folder that nobody can guess, for entries that are only created if nothing is there.
XpString MakeTempPath(const XpString& folder);

class XpFile;

// A file that is to take the place of another when it is complete, and otherwise goes at the end of a scope.
class XpTempFile
{
public:
    XpTempFile() = default;
    explicit XpTempFile(const XpString& path) : m_path(path) {}
    ~XpTempFile();
    XpTempFile(const XpTempFile&) = delete;
    XpTempFile& operator=(const XpTempFile&) = delete;

    // Opens it, too, to be written and read: mounted clouds lose new files that are opened twice. The folder
    // is best that of the file whose place it is to take; an empty one is the current one. Wherever the
    // volume allows it, the file has no name while it is written: then nothing stays behind when the program
    // is killed. Its path is for this process alone. Elsewhere it gets the first free name of a numbered row,
    // with a place for the number as printf has them, "tmp_%d.tmp", or one that nobody can guess.
    XpResult Create(const XpString& folder, XpFile& file, const char* name = nullptr, int32_t first = 0);
    // On no disk, for what only this process will read, or until it is complete.
    XpResult CreateInMemory();

    const XpString& GetPath() const { return m_path; }
    // As XpReplaceFile. Whoever has written the file has closed it, and looked at the result. When the target
    // is gone after a failure, the file is all that there is: then it stays under a free name beside it.
    XpResult Replace(const XpString& target);

    // Hears of such files. Set before other threads write any.
    using KeptFileObserver = std::function<void(const XpString& target, const XpString& kept)>;
    static void SetKeptFileObserver(const KeptFileObserver& observer);

private:
    bool TakeNameless(int file);
    void KeepBeside(const XpString& target);

    XpString m_path; // empty from the moment on when the name is free for others
    std::optional<Descriptor> m_nameless;
    bool m_isInMemory = false;
};

// Writes a whole file in one step: whatever happens, the target has either its old content or the new.
XpResult XpWriteWholeFile(const XpString& target, std::string_view content);
