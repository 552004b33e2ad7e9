#pragma once

#include "CHeaderBuilder.h"
#include "FileHandle.h"
#include "PXPixmapT.h"
#include "WriterResult.h"
#include "XpChosenFile.h"
#include "XpString.h"

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

class XpFile;

namespace quor_velmic {
class IVmSaveCallback;
class VmPNX;
} // namespace quor_velmic

namespace PNXWriter {

// Writes a raw file anew: the samples of the old one, the development versions that the image holds now, and
// previews of them. The target keeps its old content until the new one is complete. One object for one save;
// the engine must run and the image be loaded.
class CPNXWriter
{
public:
    // The target may be the source. Blocks for as long as the versions take to develop.
    [[nodiscard]] quor_velmic::WriterResult Save(const std::string& targetPath, const std::string& sourcePath,
                                                 const std::string& software, quor_velmic::VmPNX* image,
                                                 quor_velmic::IVmSaveCallback* callback);

private:
    quor_velmic::WriterResult OpenSource(const std::string& path);
    quor_velmic::WriterResult SaveTo(const std::string& path, const std::string& software);
    bool HasReadError() const;
    // Another program may have put a different picture under the name of the source.
    quor_velmic::WriterResult CheckSamples() const;
    // Versions that look alike share a preview. The one that stands for it: the current one, or the first.
    int FindPreviewOwner(int version) const;
    // Takes the previews over that the old file has already, save for that of the current version, which has
    // others in the header.
    void KeepPreviews();
    quor_velmic::WriterResult DevelopVersions();
    // Makes all previews of a version that has been developed.
    quor_velmic::WriterResult EncodeVersion(int index, PXPixmapT picture);
    quor_velmic::WriterResult CopySamples(XpFile& file);
    // All that lies behind the samples.
    quor_velmic::WriterResult WriteRest(XpFile& file);
    // Puts the stars into the header that somebody has given the source since it was read, also on another
    // computer.
    void TakeNewStars();
    // The last part of the file, which is closed then.
    quor_velmic::WriterResult WriteHeader(XpFile& file);
    // The directory of the versions and what follows it.
    std::vector<std::vector<uint8_t>> VersionBlocks();
    bool Report(double fraction) const;

    quor_velmic::VmPNX* m_image = nullptr;
    quor_velmic::IVmSaveCallback* m_callback = nullptr;
    XpChosenFile m_place; // of the source
    quor_velmic::FileHandle m_source;
    quor_velmic::FileHandle m_original; // when the source is the conversion of a first-generation file
    CHeaderBuilder m_header;
    std::atomic<bool> m_isStopped = false;        // nobody needs the samples any more
    std::vector<std::vector<uint8_t>> m_previews; // of the versions that stand for themselves
};

} // namespace PNXWriter
