#include "BfPictureFile.h"

#include "BfDocSummary.h"
#include "BfStringsManager.h"
#include "XpClaim.h"
#include "XpColorSpace.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpImageIoJpegYCbCr.h"
#include "XpImageIoTiff.h"
#include "XpJpegTrailer.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"
#include "XpTempFile.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>

namespace {

// Lets `write` fill a new file beside the target, which then takes the target's place.
XpResult Replace(const XpString& target, XpImageIoProgressCallback* progress,
                 const std::function<XpResult(XpFile&)>& write)
{
    XpTempFile temporary;
    XpFile file;
    XpResult result = temporary.Create(XpGetDirectory(XpFollowLinks(target)), file, "tmp_%d.tmp");
    if (result == XpOK)
        result = write(file);
    // A full disk may first show here. It is also the reason when a codec has failed before.
    if (const XpResult closed = file.Close(); result == XpOK || closed == XpErrFileDiskFull)
        result = closed;
    if (result != XpOK)
        return result;
    // Other threads that want to put stars into the file wait from now on, and write them into the new one.
    // Saves under new names don't wait for each other.
    const XpClaim claim(XpGetFileNumber(XpIsFile(target) ? target : temporary.GetPath()));
    return progress && progress->OnProgress(100) != 0 ? XpErrCancelled : temporary.Replace(target);
}

XpSharedPtr<XpTiffTagManager> MakeTags(const BfPictureFile& picture)
{
    if (!picture.sourceTags || !picture.stars)
        return picture.sourceTags;
    auto tags = std::make_shared<XpTiffTagManager>(*picture.sourceTags);
    if (XpTiffTagIFD* const makerNote = tags->GetMakerNoteIFD())
        makerNote->SetLong(tagMakerRating, *picture.stars);
    return tags;
}

// Calls write(profile, crop, resizeTo) with what the codecs want to know about the picture. The profile is
// null for sRGB, which everybody expects of a picture without any.
template <class Write>
XpResult WriteWith(const BfPictureFile& picture, const Write& write)
{
    const char* const profileName = picture.colorSpace == XpColorSpaceWideGamut  ? "WideGamutRGB.icc"
                                    : picture.colorSpace == XpColorSpaceAdobeRgb ? "Quor_AdobeRGB_1998.icc"
                                                                                 : nullptr;
    XpFile profile;
    const bool hasProfile = profileName && profile.Open(XpGetResourcePath(profileName), XpOpenRead) == XpOK;
    const bool hasRectangle = !picture.rectangle.IsRectEmpty();
    XpRect crop = hasRectangle && picture.trim ? picture.rectangle : XpRect(); // all 0 stands for the whole
    const XpRect* const resizeTo = hasRectangle && !picture.trim ? &picture.rectangle : nullptr;
    return write(hasProfile ? &profile : nullptr, &crop, resizeTo);
}

} // namespace

bool BfLeadsToOtherKind(const XpString& target)
{
    const bfFileKind kind = BfGetFileKind(XpFollowLinks(target));
    if (kind == BfGetFileKind(target))
        return false;
    // Some pictures lie under names that don't tell their kind.
    const bool mayBeSame = kind == BF_FILE_KIND_NONE && XpIsRegularFile(target);
    const XpSharedPtr<XpImageIo> codec = mayBeSame ? XpImageIo::CreateByPathname(target) : nullptr;
    XpSize size;
    return !codec || codec->GetDimension(target, &size) != XpOK;
}

XpResult BfCheckTarget(const XpString& target)
{
    if (BfLeadsToOtherKind(target))
        return XpErrFileExists;
    if (XpIsFile(target) && !XpCanUpdateFile(target))
        return XpErrFileAccessDenied;
    return XpFindFolderRefusal(XpGetDirectory(XpFollowLinks(target)));
}

XpResult BfWriteJpegFile(const XpString& target, const BfPictureFile& picture, int quality,
                         XpImageIoProgressCallback* progress)
{
    XpImageIoJpegYCbCr codec(picture.colorSpace == XpColorSpaceAdobeRgb, quality,
                             BfGetString("Strings/ApplicationName"));
    return Replace(target, progress, [&](XpFile& file) {
        const XpResult result = WriteWith(picture, [&](XpFile* profile, XpRect* crop,
                                                       const XpRect* resizeTo) {
            return codec.Save(picture.pixmap, MakeTags(picture), &file, progress, crop, picture.orientation,
                              profile, picture.trim, resizeTo, picture.foreign, picture.isIntoSource);
        });
        if (result != XpOK || !XpIsFile(picture.trailerSource)) // it may have been deleted since
            return result;
        XpFile source(picture.trailerSource);
        const XpResult opened = source.Open(XpOpenRead);
        return opened == XpOK ? AppendJpegTrailer(&source, &file, progress) : opened;
    });
}

XpResult BfWriteTiffFile(const XpString& target, const BfPictureFile& picture, int bitsPerSample,
                         XpImageIoProgressCallback* progress)
{
    XpImageIoTiff codec(picture.colorSpace == XpColorSpaceAdobeRgb, bitsPerSample,
                        BfGetString("Strings/ApplicationName"));
    return Replace(target, progress, [&](XpFile& file) {
        return WriteWith(picture, [&](XpFile* profile, XpRect* crop, const XpRect* resizeTo) {
            return codec.Save(picture.pixmap, MakeTags(picture), &file, progress, crop, picture.orientation,
                              profile, resizeTo, picture.foreign, picture.isIntoSource);
        });
    });
}

int BfGetJpegQuality(int qualityIndex)
{
    constexpr std::array keys = {"Strings/Quality/LowValue", "Strings/Quality/MiddleValue",
                                 "Strings/Quality/HighValue", "Strings/Quality/MaxValue"};
    constexpr int high = 2;
    const bool isKnown = qualityIndex >= 0 && qualityIndex < int(keys.size());
    const long quality = std::strtol(BfGetString(keys[isKnown ? qualityIndex : high]), nullptr, 10);
    return quality <= 0 ? 70 : int(std::min(quality, 100L));
}
