#pragma once

#include "XpColorProfile.h"
#include "XpIccProfile.h"
#include "XpPixmap.h"
#include "XpTiffTagManager.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <vector>

class XpAbstractFile;
class XpMemoryFile;

class XpImageIoProgressCallback
{
public:
    virtual ~XpImageIoProgressCallback() = default;
    // Writers stop with XpErrCancelled when the answer is not 0; readers go on.
    virtual int OnProgress(int percent) = 0;
};

// The codec for one kind of picture files: reads pixels, sizes, tags and colour profiles, and changes the
// orientation, a date or the rating in place. Most operations also exist for an open file and the position at
// which the picture begins in it.
//
// Pictures come as they are shown, upright and in sRGB, unless the caller asks for others. Operations that
// return an object return null when they fail; GetLastError then tells why, but may be XpOK when the file
// just lacks it. One codec is used by one thread at a time.
class XpImageIo
{
public:
    using Picture = std::unique_ptr<XpPixmapNSImageRGBA8>;

    // Empty when no codec reads such files.
    static XpSharedPtr<XpImageIo> CreateByPathname(const XpString& path);
    static XpSharedPtr<XpImageIo> CreateByFileType(uint32_t fileType);

    virtual ~XpImageIo() = default;

    XpResult GetLastError() const { return m_lastError; }
    // Whether the last file that was read by its path couldn't be opened, or a part of it couldn't be read.
    // The file itself may be good, and the next attempt may succeed.
    bool HasReadError() const { return m_hasReadError; }
    // Whether a part of the last picture was missing in its file, or damaged. Always false for raw files.
    bool IsIncomplete() const { return m_isIncomplete; }

    // Once `stop` is requested, operations that read a file by its path end soon, mostly with XpErrCancelled.
    // A picture that they return all the same may have the wrong colours.
    void SetStop(const std::stop_token& stop) { m_stop = stop; }

    // The picture at 1/divisor of its size (1, 2, 4 or 8). `orient` asks for an upright picture, `convert`
    // for sRGB (of TIFF files only with `orient`); JPEG files give both anyway. `progress` may be null.
    virtual Picture Load(const XpString& path, xpint32 divisor, XpImageIoProgressCallback* progress,
                         bool convert, bool orient);
    virtual Picture Load(XpAbstractFile* file, int64_t offset, xpint32 divisor,
                         XpImageIoProgressCallback* progress, bool convert, bool orient);
    // The picture fitted into a box. Small ones are enlarged, save for the previews of raw files.
    virtual Picture LoadScaled(const XpString& path, XpSize maxSize, XpImageIoProgressCallback* progress,
                               bool convert, bool orient);
    virtual Picture LoadScaled(XpAbstractFile* file, int64_t offset, XpSize maxSize,
                               XpImageIoProgressCallback* progress, bool convert, bool orient);
    // The small picture stored in the file. Null when it has none; GetLastError may be XpOK then.
    virtual Picture LoadThumbnail(const XpString& path);
    virtual Picture LoadThumbnail(XpAbstractFile* file, int64_t offset) = 0;

    // GetAvailableDimension gives the size of the upright picture, GetDimension the stored size.
    XpResult GetAvailableDimension(const XpString& path, XpSize* size);
    XpResult GetAvailableDimension(XpAbstractFile* file, int64_t offset, XpSize* size);
    XpResult GetAvailableDimensionByPathname(const XpString& path, XpSize* size)
    {
        return GetAvailableDimension(path, size);
    }
    XpResult GetDimension(const XpString& path, XpSize* size);
    XpResult GetDimension(XpAbstractFile* file, int64_t offset, XpSize* size);

    XpSharedPtr<XpTiffTagManager> GetTiffTagManager(const XpString& path);
    virtual XpSharedPtr<XpTiffTagManager> GetTiffTagManager(XpAbstractFile* file, int64_t offset);
    // Empty when the picture has none.
    XpColorProfile GetColorProfile(XpAbstractFile* file, int64_t offset);
    std::unique_ptr<icc_profile> GetICCProfile(const XpString& path);
    std::unique_ptr<icc_profile> GetICCProfile(XpAbstractFile* file, int64_t offset);
    std::unique_ptr<XpMemoryFile> GetICCProfileAsBytes(const XpString& path);
    virtual std::unique_ptr<XpMemoryFile> GetICCProfileAsBytes(XpAbstractFile* file, int64_t offset);

    // These change single values inside the file, and return XpErrFileNotFound when the path is no file.
    // SetOrientation adds quarter turns, counter-clockwise, to the stored orientation.
    virtual XpResult SetOrientation(const XpString& path, int quarterTurns);
    XpResult SetOrientation(XpAbstractFile* file, int64_t offset, int quarterTurns);
    XpResult SetDateTime(const XpString& path, const XpDateTime& date, bool setFileTime);
    XpResult SetDateTime(XpAbstractFile* file, int64_t offset, const XpDateTime& date, bool setFileTime);
    XpResult SetDateTimeOriginal(const XpString& path, const XpDateTime& date);
    XpResult SetDateTimeOriginal(XpAbstractFile* file, int64_t offset, const XpDateTime& date);

    // The stars in the camera's maker note; files without one can't hold any.
    XpResult GetRating(const XpString& path, uint32_t* rating);
    XpResult SetRating(const XpString& path, uint32_t rating);

    // XpOK when the bytes at the offset are of this codec's format; the file then stands at the header of the
    // picture's tags.
    virtual XpResult CheckFormat(XpAbstractFile* file, int64_t offset);

    // Turns and mirrors the picture as its Exif orientation asks for. It stays as it is when there is no
    // memory.
    Picture ApplyOrientation(Picture picture, uint16_t orientation);

    // The largest size of the same proportions that fits into the box.
    static XpSize FitSize(XpSize size, XpSize maxSize);

protected:
    // How the codec's files hold their private tags.
    virtual XpTiffTagKind GetTiffTagKind() const { return XpTiffTagKindExif; }
    // The stored size when `raw`, else that of the upright picture.
    virtual XpResult ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw);
    // Called with each path before its file is opened.
    virtual void SetPath(const XpString&) {}

    // Converts a picture of the file to sRGB, from the colours of the file's profile. `isAdobeRgb` is what
    // the tags say, and counts only when there is no profile.
    void ConvertToSrgb(XpPixmapNSImageRGBA8* picture, XpAbstractFile* file, int64_t offset, bool isAdobeRgb);

    // The format check of all files that are TIFF structures.
    static XpResult CheckTiffHeader(XpAbstractFile* file, int64_t offset);
    Picture FitPicture(Picture picture, XpSize maxSize);
    // For codecs that override operations with a path: these open the file and call the function with it.
    Picture LoadFrom(const XpString& path, const std::function<Picture(XpAbstractFile*)>& load);
    XpResult ChangeFile(const XpString& path, const std::function<XpResult(XpAbstractFile*)>& change);

    XpResult m_lastError = XpOK;
    bool m_hasReadError = false;
    bool m_isIncomplete = false;
    std::stop_token m_stop;

private:
    template <class Operation>
    auto ReadFile(const XpString& path, const Operation& operation);
    XpResult AccessRating(const XpString& path, bool write, uint32_t* rating);
};

// Reads a whole number of any type. When there is none, *value stays, and the result is XpErrImageTagMissing.
XpResult ReadIntegerTag(const XpTiffTagIFD& ifd, uint16_t tag, uint32_t* value, bool recursive = false);
// Appends all whole numbers of the tag to *values.
XpResult ReadIntegerArrayTag(const XpTiffTagIFD& ifd, uint16_t tag, std::vector<uint32_t>* values,
                             bool recursive = false);
// Returns the Exif orientation from this directory or one below it; 0 when there is none.
uint16_t ReadOrientation(const XpTiffTagIFD& ifd);
