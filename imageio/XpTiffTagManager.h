#pragma once

#include "XpResult.h"
#include "XpTiffTagIFD.h"

class XpAbstractFile;
class XpDateTime;
class XpMemoryFile;

// How the private parts of a TIFF structure are to be read.
enum XpTiffTagKind : int32_t
{
    XpTiffTagKindExif = 0, // JPEG and TIFF files
    XpTiffTagKindKTF = 1,  // the maker note stays a block of bytes
    XpTiffTagKindRaw = 2,  // KT2 and PNX: the maker note and tag 50740 are directories
};

// The TIFF structure of a file as a tree of tags: read, searched, written, and patched in place.
// A tree is used by one thread at a time; writers change a copy of it.
class XpTiffTagManager
{
public:
    XpTiffTagManager() = default;
    XpTiffTagManager(const XpTiffTagManager& other);
    XpTiffTagManager& operator=(const XpTiffTagManager&) = delete;

    // Leaves an empty tree.
    void Clear();
    // 1 is big-endian ("MM"), anything else little-endian; for writing.
    void SetByteOrder(int32_t order) { m_isBigEndian = order == 1; }
    bool IsBigEndian() const { return m_isBigEndian; }

    // IFD0 and those chained to it; null when the index is out of range.
    int32_t GetIFDCount() const { return m_root ? m_root->GetIFDCount() : 0; }
    XpTiffTagIFD* GetIFD(int32_t index) const { return m_root ? m_root->GetIFD(index) : nullptr; }
    XpTiffTagDataIFD* GetRoot() const { return m_root.get(); }

    // Reads the structure whose header stands at the file's position. False, and no tree, when there is no
    // such header; damage behind it only makes the tree smaller.
    bool Load(XpAbstractFile* file, int32_t kind);
    // Sorts the tags, writes the tree at the file's position and returns the number of bytes; 0 without one.
    int64_t Write(XpMemoryFile* file);

    // Null when the directory or one on the way to it is missing.
    XpTiffTagIFD* GetExifIFD() const;
    XpTiffTagIFD* GetGPSIFD() const;
    XpTiffTagIFD* GetMakerNoteIFD() const;
    XpTiffTagIFD* GetStoredSettingsIFD() const;
    XpTiffTagIFD* GetVersionIFD(int32_t index) const;
    // Whether the tags are those of a PNX file of the first generation, by the camera's software.
    bool IsFirstGeneration() const;
    // The kind of packing of the raw samples; 0 for plain ones of 12 or 16 bits.
    uint16_t GetRawSampleKind() const;
    bool IsColorSpaceUncalibrated() const;
    bool HasMakerTag1003() const { return GetMakerTag1003() != nullptr; }
    // Null when the tag is missing or its first value is 0.
    const XpTiffTagData* GetMakerTag1003() const;
    // True when maker tag 0x3000 exists; *matches tells whether its date is that of IFD0.
    bool MakerDateMatchesDateTime(bool* matches) const;

    static XpString GetNowAsExifDate();
    // Names a lens by the 8 bytes of maker tag 0xB02A; XpErrImageTagMissing when they say nothing.
    static XpResult FormatLensName(XpString* name, const uint8_t* descriptor, int32_t length);

    // These change single values inside a file that is open for reading and writing; every other byte
    // stays. headerPosition is that of the TIFF header in the file. XpErrImageUnsupported when there is
    // none, XpErrImageTagMissing when there is no such value.

    // Adds quarter turns (counter-clockwise) to the stored orientation, or sets them when absolute.
    static XpResult SetOrientationInPlace(XpAbstractFile* file, int64_t headerPosition, int32_t quarterTurns,
                                          bool absolute);
    // Without such a tag it succeeds and changes nothing.
    static XpResult SetDateTimeOriginalInPlace(XpAbstractFile* file, int64_t headerPosition,
                                               const XpDateTime& date);
    static XpResult SetDateTimeInPlace(XpAbstractFile* file, int64_t headerPosition, const XpDateTime& date,
                                       bool setFileTime);
    // Without such a tag it succeeds and changes nothing.
    static XpResult SetMakerPreviewInPlace(XpAbstractFile* file, int64_t headerPosition, uint32_t offset,
                                           uint32_t length);
    // Sets where IFD0 says that the thumbnail lies. Without such tags it succeeds and changes nothing.
    static XpResult SetThumbnailLocationInPlace(XpAbstractFile* file, int64_t headerPosition, uint32_t offset,
                                                uint32_t length);
    // Reads or writes the stars. `headerRequired`: a maker note without a header counts as missing. One whose
    // header byte is above 0 is left alone, and the result is XpOK all the same.
    static XpResult AccessRatingInPlace(XpAbstractFile* file, int64_t headerPosition, bool write,
                                        uint32_t* rating, bool headerRequired);

private:
    std::unique_ptr<XpTiffTagDataIFD> m_root;
    bool m_isBigEndian = false;
};
