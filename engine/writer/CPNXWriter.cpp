#include "CPNXWriter.h"

#include "ConvertedFile.h"
#include "CoveringSize.h"
#include "FileResult.h"
#include "IVmSaveCallback.h"
#include "PNXParser.h"
#include "PXDecoder.h"
#include "PreviewJpeg.h"
#include "StoredVersions.h"
#include "VersionIfd.h"
#include "VmPNX.h"
#include "VmSourceFile.h"
#include "XpClaim.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpMakerNote.h"
#include "XpMemoryFile.h"
#include "XpPathText.h"
#include "XpStreamFile.h"
#include "XpTempFile.h"
#include "XpTiffTagManager.h"

#include <algorithm>
#include <future>
#include <optional>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

// The shares of a save's progress at which its steps end.
constexpr double developedShare = 0.9;
constexpr double previewWritten = 0.98;
constexpr double written = 1.0;

constexpr int versionQuality = 85;

WriterResult Write(XpFile& file, uint64_t place, std::span<const uint8_t> bytes)
{
    const XpResult found = file.Seek(static_cast<int64_t>(place));
    return FileResult(found == XpOK ? file.Write(bytes.data(), static_cast<int64_t>(bytes.size())) : found);
}

// Whatever keeps the target from being written, the user can only make room or choose another folder.
WriterResult TargetResult(XpResult result)
{
    if (result == XpOK)
        return WriterDone;
    return result == XpErrFileDiskFull ? WriterDiskFull : WriterNotWritten;
}

VmSizeT<int> PreviewSize(const IVmImage& image)
{
    constexpr int longestSide = 8192;
    const VmSizeT<int> size{image.GetPreviewWidth(), image.GetPreviewHeight()};
    const bool isUsable =
        size.width > 0 && size.width <= longestSide && size.height > 0 && size.height <= longestSide;
    return isUsable ? size : VmSizeT<int>{1616, 1080};
}

void CutOut(PXPixmapT& picture, VmSizeT<int> size)
{
    VmRectT<int> area(0, 0, size.width - 1, size.height - 1);
    area.OffsetRect((picture.GetWidth() - size.width) / 2, (picture.GetHeight() - size.height) / 2);
    picture.Crop(area);
}

bool IsJpeg(std::span<const uint8_t> bytes)
{
    return bytes.size() > 4 && bytes[0] == 0xFF && bytes[1] == 0xD8 && bytes[bytes.size() - 2] == 0xFF &&
           bytes.back() == 0xD9;
}

} // namespace

WriterResult CPNXWriter::Save(const std::string& targetPath, const std::string& sourcePath,
                              const std::string& software, VmPNX* image, IVmSaveCallback* callback)
{
    if (targetPath.empty() || sourcePath.empty() || !image || !image->GetVersion(image->GetCurrentVersion()))
        return WriterFailed;
    m_image = image;
    m_callback = callback;
    try {
        WriterResult result = OpenSource(sourcePath);
        if (result == WriterDone)
            result = SaveTo(targetPath, software);
        return result == WriterFailed && HasReadError() ? WriterUnreadable : result;
    } catch (...) {
        return WriterNoMemory;
    }
}

WriterResult CPNXWriter::SaveTo(const std::string& path, const std::string& software)
{
    if (const WriterResult result = CheckSamples())
        return result;
    TIFFTagParser::TIFFSourceAccessorFILE source(m_source.get());
    if (!m_header.ReadSource(source, *m_image))
        return WriterFailed;
    if (m_original) {
        TIFFTagParser::TIFFSourceAccessorFILE original(m_original.get());
        m_header.AddFromOriginal(original);
    }
    if (!m_header.Build(*m_image, software))
        return WriterFailed;
    const XpString folder = XpGetDirectory(XpFollowLinks(path.c_str()));
    if (folder.IsEmpty())
        return WriterNotWritten;
    XpTempFile file;
    XpFile output;
    if (const XpResult created = file.Create(folder, output, "%08u.PNXtmp", 1))
        return TargetResult(created);
    m_previews.resize(m_image->GetVersionCount());
    KeepPreviews();
    // Most of the file is on its way to the disk while the versions develop.
    std::future<WriterResult> copying = std::async(std::launch::async | std::launch::deferred,
                                                   [this, &output] { return CopySamples(output); });
    const WriterResult developed = DevelopVersions();
    m_isStopped = developed != WriterDone;
    const WriterResult copied = copying.get();
    if (developed != WriterDone || copied != WriterDone)
        return developed != WriterDone ? developed : copied;
    if (const WriterResult result = WriteRest(output))
        return result;
    // What couldn't be read would be missing in the new file.
    if (HasReadError())
        return WriterUnreadable;
    // Some servers don't replace a file that is open.
    m_source.reset();
    m_original.reset();
    // From now on, changes of the stars by this program wait until the new file is there.
    const XpClaim claim(XpGetFileNumber(m_place));
    TakeNewStars();
    if (const WriterResult result = WriteHeader(output))
        return result;
    return TargetResult(file.Replace(path.c_str()));
}

bool CPNXWriter::HasReadError() const
{
    const auto hasFailed = [](const FileHandle& file) { return file && ferror(file.get()); };
    return hasFailed(m_source) || hasFailed(m_original);
}

WriterResult CPNXWriter::OpenSource(const std::string& path)
{
    m_place = {path.c_str(), XpGetFolderMark(XpGetDirectory(path.c_str()))};
    m_source.reset(XpOpenStream(m_place.GetPath()));
    if (!m_source)
        return m_image->GetFormatVersion() == VmFormatVersion3100 ? WriterNotWritten : WriterFailed;
    // An image of the first generation may have been saved over its source since it was opened.
    TIFFTagParser::TIFFSourceAccessorFILE source(m_source.get());
    if (!IsFirstGeneration(TIFFTagParser::TIFF(source).OpenFirstIFD().GetString(305).value_or("")))
        return WriterDone;
    m_original = std::move(m_source);
    return ConvertFirstGeneration(m_original.get(), m_source);
}

int CPNXWriter::FindPreviewOwner(int version) const
{
    const auto isAlike = [&](int other) {
        return AreStoredAlike(*m_image->GetVersion(other), *m_image->GetVersion(version));
    };
    if (isAlike(m_image->GetCurrentVersion()))
        return m_image->GetCurrentVersion();
    int first = 0;
    while (first < version && !isAlike(first))
        ++first;
    return first;
}

void CPNXWriter::KeepPreviews()
{
    constexpr uint32_t longest = 16 << 20;
    TIFFTagParser::TIFFSourceAccessorFILE source(m_source.get());
    TIFFTagParser::TIFF file(source);
    const StoredVersions stored = ReadStoredVersions(file, m_header.GetSourceVersions());
    for (int i = 0; i < m_image->GetVersionCount(); ++i) {
        const auto isAlike = [&](const auto& version) {
            return AreStoredAlike(*version, *m_image->GetVersion(i));
        };
        const auto found = std::ranges::find_if(stored.versions, isAlike);
        if (i == m_image->GetCurrentVersion() || found == stored.versions.end())
            continue;
        const auto& [place, length] = stored.previews[found - stored.versions.begin()];
        std::vector<uint8_t> jpeg(source.Holds(place, length) ? std::min(length, longest) : 0);
        if (source.Read(jpeg.data(), place, jpeg.size()) && IsJpeg(jpeg))
            m_previews[i] = std::move(jpeg);
    }
}

WriterResult CPNXWriter::CheckSamples() const
{
    VmPNX source;
    if (PNXParser(m_source.get()).Parse(source))
        return WriterFailed;
    if (m_image->HasLoaded(m_source.get(), source.GetRawOffset()))
        return WriterDone;
    if (const error code = source.Load(m_source.get()))
        return code == VmErrorNoMemory     ? WriterNoMemory
               : code == VmErrorUnreadable ? WriterUnreadable
                                           : WriterFailed;
    return source.m_source.GetFingerprint() == m_image->m_source.GetFingerprint() ? WriterDone
                                                                                  : WriterOtherPicture;
}

WriterResult CPNXWriter::DevelopVersions()
{
    std::vector<int> versions;
    for (int i = 0; i < m_image->GetVersionCount(); ++i)
        if (m_previews[i].empty() && FindPreviewOwner(i) == i)
            versions.push_back(i);
    const auto count = static_cast<double>(versions.size());
    const VmSizeT<int> size = PreviewSize(*m_image);
    const VmSizeT<int> covering = GetCoveringSize(m_image->GetCropRect().GetSize(), size);
    double done = 0;
    WriterResult result = WriterDone;
    // Each version is encoded while the next one develops. The lambda refers to its picture instead of owning
    // it, or the picture would be lost when no thread can be started.
    std::optional<PXPixmapT> developed;
    std::future<WriterResult> encoding;
    const auto finishEncoding = [&] {
        if (const WriterResult code = encoding.valid() ? encoding.get() : WriterDone)
            result = code;
    };
    for (const int i : versions) {
        std::optional<PXPixmapT> picture =
            DevelopPreview(*m_image, *m_image->GetVersion(i), covering, [&](double fraction) {
                return Report(developedShare * (done + fraction) / count);
            });
        if (picture)
            CutOut(*picture, size);
        finishEncoding();
        if (!picture) {
            result = WriterNotDeveloped;
        } else if (result == WriterDone) {
            developed = std::move(picture);
            encoding = std::async(std::launch::async | std::launch::deferred,
                                  [this, i, &developed] { return EncodeVersion(i, std::move(*developed)); });
        }
        ++done;
    }
    finishEncoding();
    return result;
}

WriterResult CPNXWriter::EncodeVersion(int index, PXPixmapT picture)
{
    const WriterResult result = EncodeJpeg(picture, versionQuality, m_previews[index]);
    if (result != WriterDone || index != m_image->GetCurrentVersion())
        return result;

    const auto fill = [&picture](std::span<uint8_t> area) {
        std::vector<uint8_t> jpeg;
        const WriterResult encoded = EncodeJpegFitting(picture, area.size(), jpeg);
        std::ranges::copy(jpeg, area.begin());
        return encoded;
    };
    if (const WriterResult encoded = fill(m_header.GetPreviewArea()))
        return encoded;
    picture.FitInto(160, 120);
    return fill(m_header.GetThumbnailArea());
}

WriterResult CPNXWriter::CopySamples(XpFile& file)
{
    constexpr uint32_t largestBlock = 1 << 20;
    std::vector<uint8_t> block;
    TIFFTagParser::TIFFSourceAccessorFILE source(m_source.get());
    const uint32_t length = m_header.GetRawLength();
    for (uint32_t done = 0; done < length && !m_isStopped; done += largestBlock) {
        block.resize(std::min(largestBlock, length - done));
        if (!source.Read(block.data(), uint64_t{m_header.GetSourceRawOffset()} + done, block.size()))
            return WriterFailed;
        if (const WriterResult result = Write(file, m_header.GetHeader().size() + done, block))
            return result;
    }
    return WriterDone;
}

WriterResult CPNXWriter::WriteRest(XpFile& file)
{
    uint64_t place = m_header.GetHeader().size() + uint64_t{m_header.GetRawLength()};
    for (const std::vector<uint8_t>& block : VersionBlocks()) {
        if (const WriterResult result = Write(file, place, block))
            return result;
        place += block.size();
    }
    if (!m_header.PlaceAppendix(place))
        return WriterFailed;
    if (!m_header.GetAppendix().empty())
        if (const WriterResult result = Write(file, place, m_header.GetAppendix()))
            return result;
    return Report(previewWritten) && Report(written) ? WriterDone : WriterNotDeveloped;
}

WriterResult CPNXWriter::WriteHeader(XpFile& file)
{
    if (const WriterResult result = Write(file, 0, m_header.GetHeader()))
        return result;
    if (const XpResult flushed = file.Flush(); flushed != XpOK)
        return TargetResult(flushed);
    return FileResult(file.Close());
}

void CPNXWriter::TakeNewStars()
{
    const auto access = [](XpAbstractFile& file, bool write, uint32_t* stars) {
        return XpTiffTagManager::AccessRatingInPlace(&file, 0, write, stars, false) == XpOK;
    };
    // Without XpOpenStream, which copies files that can only be read from start to end: that would take as
    // long as the save.
    const FileHandle source(m_place.IsThere() ? fopen(m_place.GetPath(), "rbe") : nullptr);
    VmSourceFile old(source.get());
    const std::span<uint8_t> header = m_header.GetHeader();
    XpMemoryFile fresh(reinterpret_cast<char*>(header.data()), int64_t(header.size()), false);
    uint32_t stars = 0;
    if (source && access(old, false, &stars))
        (void)access(fresh, true, &stars);
}

std::vector<std::vector<uint8_t>> CPNXWriter::VersionBlocks()
{
    std::vector<std::vector<uint8_t>> blocks(m_previews.size());
    for (int i = 0; i < m_image->GetVersionCount(); ++i)
        blocks[i] = VersionBlock(*m_image->GetVersion(i),
                                 m_previews[m_previews[i].empty() ? FindPreviewOwner(i) : i]);
    blocks.insert(blocks.begin(), VersionDirectory(m_image->GetCurrentVersion(), blocks));
    return blocks;
}

bool CPNXWriter::Report(double fraction) const
{
    return !m_callback || m_callback->OnProgressSaving(fraction);
}

} // namespace PNXWriter
