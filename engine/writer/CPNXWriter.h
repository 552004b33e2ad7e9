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
    // Checks that the source still has the samples of the image: another program may have put a different
    // picture under its name.
    quor_velmic::WriterResult CheckSamples() const;
    // Versions with the same settings share a preview. Returns the one among them that it is made for: the
    // current version, or else the first.
    int FindPreviewOwner(int version) const;
    // Takes over the previews that the old file has already. That of the current version is always made anew,
    // together with those in the header.
    void KeepPreviews();
    quor_velmic::WriterResult DevelopVersions();
    // Makes all previews of a version that has been developed.
    quor_velmic::WriterResult EncodeVersion(int index, PXPixmapT picture);
    quor_velmic::WriterResult CopySamples(XpFile& file);
    // Writes all that lies behind the samples.
    quor_velmic::WriterResult WriteRest(XpFile& file);
    // Puts the source's present stars into the header: they may have changed since it was read, also on
    // another computer.
    void TakeNewStars();
    // Writes the header, which is the last part to be written, and closes the file.
    quor_velmic::WriterResult WriteHeader(XpFile& file);
    // The directory of the versions and what follows it.
    std::vector<std::vector<uint8_t>> VersionBlocks();
    bool Report(double fraction) const;

    quor_velmic::VmPNX* m_image = nullptr;
    quor_velmic::IVmSaveCallback* m_callback = nullptr;
    XpChosenFile m_place; // of the source
    quor_velmic::FileHandle m_source;
    quor_velmic::FileHandle m_original; // the first-generation file, if m_source is its conversion
    CHeaderBuilder m_header;
    std::atomic<bool> m_isStopped = false;        // ends CopySamples after a failure or cancellation
    std::vector<std::vector<uint8_t>> m_previews; // by version; empty for those that share another's
};

} // namespace PNXWriter
