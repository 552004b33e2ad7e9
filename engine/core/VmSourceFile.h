#pragma once

#include "XpAbstractFile.h"

#include <cstdio>

namespace quor_velmic {

// A file that the engine's caller has opened, as the codecs of ordinary pictures read it. It stays the
// caller's.
class VmSourceFile : public XpAbstractFile
{
public:
    explicit VmSourceFile(FILE* file) : m_file(file) {}

    XpResult Read(void* buffer, int64_t length, int64_t* count = nullptr) override;
    XpResult Seek(int64_t offset, int32_t from = XpSeekFromStart) override;
    int64_t Tell() override { return ftello(m_file); }
    int64_t GetSize() override;

    // Nothing else is possible.
    XpResult Open(int32_t, int32_t) override { return XpErrFileAlreadyOpen; }
    XpResult Close() override { return XpErrFileNotSupported; }
    XpResult Write(const void*, int64_t, int64_t*) override { return XpErrFileNotSupported; }
    XpResult Flush() override { return XpErrFileNotSupported; }
    XpResult SetLength(int64_t) override { return XpErrFileNotSupported; }
    XpString GetVisibleName() const override { return {}; }
    XpResult GetFileTime(XpDateTime*, XpDateTime*, XpDateTime*) override { return XpErrFileNotSupported; }
    bool IsReadOnly() const override { return true; }
    bool IsHidden() const override { return false; }

private:
    FILE* const m_file;
};

} // namespace quor_velmic
