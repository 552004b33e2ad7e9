#pragma once

#include "XpDateTime.h"
#include "XpGeometry.h"
#include "XpSharedPtr.h"
#include "XpTiffTagManager.h"

#include <limits>

class XpAbstractFile;
class XpTiffWalker;

// What the browser shows of each picture of a folder: orientation, size and dates. Only the few tags that
// tell them are read. One object is used by one thread at a time.
class XpImageProperty
{
public:
    // False when no such file is known or readable.
    bool Open(const XpString& path);

    // The Exif value; far above them all when the file has none, and 0 without a file.
    xpint32 GetOrientation() const { return m_orientation; }
    // The stored size, or that of the picture turned upright.
    XpSize GetImageSize(bool turned) const;
    XpDateTime GetDateTimeOriginal() const { return m_dateTaken; }
    XpDateTime GetDateTime() const { return m_dateModified; }
    // All tags, read when first asked for and then kept. Empty when no codec reads the file.
    XpSharedPtr<XpTiffTagManager> GetTiffTagManager(const XpString& path);

private:
    bool ReadJpeg(XpAbstractFile& file, const XpString& path);
    bool ReadTiff(XpAbstractFile& file, const XpString& path);
    bool ReadRaw(XpAbstractFile& file);
    void ReadTags(XpTiffWalker& walker);
    bool AskCodec(XpAbstractFile& file, const XpString& path);

    xpint32 m_orientation = 0;
    XpSize m_size;
    XpDateTime m_dateTaken;
    XpDateTime m_dateModified;
    XpSharedPtr<XpTiffTagManager> m_tags;
};
