#pragma once

#include "XpDateTime.h"
#include "XpFileType.h"
#include "XpGeometry.h"
#include "XpPixmap.h"
#include "XpSharedPtr.h"
#include "XpTiffTagManager.h"

#include <memory>
#include <vector>

class XpAbstractFile;
class XpTiffWalker;

// What the browser shows of each picture of a folder: orientation, size, dates, camera, lens and stars. Open
// reads little more than the few tags that tell them. One object is used by one thread at a time.
class XpImageProperty
{
public:
    // Returns false when the file is of an unknown type or can't be read.
    bool Open(const XpString& path);
    // Whether Open couldn't open the file, or couldn't read a part of it. The next attempt may succeed.
    bool HasReadError() const { return m_hasReadError; }

    // The Exif orientation; 0x7FFFFFFF when the file has none, and 0 before Open or for unknown file types.
    xpint32 GetOrientation() const { return m_found.orientation; }
    // The stored size, or that of the picture turned upright.
    XpSize GetImageSize(bool turned) const;
    XpDateTime GetDateTimeOriginal() const { return m_found.dateTaken; }
    // The digits behind the seconds of the date taken; empty when the camera doesn't tell.
    const XpString& GetSubSecondOriginal() const { return m_found.subSecondTaken; }
    XpDateTime GetDateTime() const { return m_found.dateModified; }
    const XpString& GetModel() const { return m_found.model; }
    const XpString& GetLensName() const { return m_found.lensName; }
    // The camera's number of the lens, -1 when it gives none.
    xpint32 GetLensID() const { return m_found.lensID; }
    // The stars; 0x7FFFFFFF when the file has no place for them.
    xpint32 GetRating() const { return m_found.rating; }
    // Tells the generations of PNX files apart, which their names don't.
    XpFileType GetFileType() const { return m_found.fileType; }
    // The developed versions of a raw file, at least 1; 0 for other files.
    xpint32 GetVersionCount() const { return m_found.versionCount; }

    // Reads a small picture of the file, or of each version of a raw file; single ones may be null. False
    // when the file can't be read.
    bool LoadThumbnails(const XpString& path);
    const std::vector<std::unique_ptr<XpPixmapNSImageRGBA8>>& GetThumbnails() const { return m_thumbnails; }
    // All tags. Once read, they are kept, even after another Open. Empty when they can't be read.
    XpSharedPtr<XpTiffTagManager> GetTiffTagManager(const XpString& path);

private:
    static constexpr xpint32 nothing = 0x7FFFFFFF;

    struct Found
    {
        XpFileType fileType{};
        xpint32 orientation = 0;
        XpSize size;
        XpDateTime dateTaken;
        XpString subSecondTaken;
        XpDateTime dateModified;
        XpString model;
        XpString lensName;
        xpint32 lensID = -1;
        xpint32 rating = nothing;
        xpint32 versionCount = 0;
    };

    bool ReadJpeg(XpAbstractFile& file, const XpString& path);
    bool ReadTiff(XpAbstractFile& file, const XpString& path);
    bool ReadRaw(XpAbstractFile& file);
    void ReadTags(XpTiffWalker& walker);
    void ReadMakerNote(XpTiffWalker& walker, int64_t ifd);
    void ReadVersions(XpTiffWalker& walker);
    bool LoadVersionThumbnails(const XpString& path);
    bool AskCodec(XpAbstractFile& file, const XpString& path);

    Found m_found;
    bool m_hasReadError = false;
    std::vector<std::unique_ptr<XpPixmapNSImageRGBA8>> m_thumbnails;
    XpSharedPtr<XpTiffTagManager> m_tags;
};
