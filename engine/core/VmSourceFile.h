#pragma once

#include "XpAbstractFile.h"

#include <cstdio>
#include <stop_token>

namespace quor_velmic {

// Lets the codecs for JPEG and TIFF read a file that the engine's caller has opened and will close. Reading
// fails with XpErrCancelled once `stop` is requested.
class VmSourceFile : public XpAbstractFile
{
public:
    explicit VmSourceFile(FILE* file, const std::stop_token& stop = {}) : m_file(file), m_stop(stop) {}

    XpResult Read(void* buffer, int64_t length, int64_t* count = nullptr) override;
    bool HasReadError() const override { return ferror(m_file) != 0; }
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
    const std::stop_token m_stop;
};

} // namespace quor_velmic
