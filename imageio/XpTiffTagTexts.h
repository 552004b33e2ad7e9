#pragma once

#include "XpStringsManagerList.h"
#include "XpTiffTagManager.h"

// Turns single tags of a picture into the texts that users read. What is missing, of another type than it
// should be or without a meaning mostly gives the empty text. The tags must not change while this object is
// used.
class XpTiffTagTexts
{
public:
    // The tables are the program's texts and the names of lenses by number.
    XpTiffTagTexts(const XpTiffTagManager& tags, const XpStringsManagerList& strings,
                   const XpStringsManager& lensTable)
        : m_tags(tags), m_strings(strings), m_lensTable(lensTable)
    {
    }

    // A tag of IFD0, of the Exif directory and of the maker note.
    XpString TiffToString(uint16_t tag) const;
    XpString ExifToString(uint16_t tag) const;
    XpString MakerNoteToString(uint16_t tag) const;
    // Whether the flash was fired, its mode, and its preflash against red eyes: three texts or none.
    std::vector<XpString> GetFlashTexts() const;

private:
    XpString GetKeyedText(const char* family, const XpTiffTagData& data) const;
    XpString GetExposureTime(const XpTiffTagIFD& exif) const;
    XpString GetLensName(const XpTiffTagIFD& makerNote) const;
    XpString GetMakerLong(const XpTiffTagData& data) const;
    XpString GetMakerSLong(const XpTiffTagData& data) const;
    XpString GetQuorText(uint16_t tag, int32_t value) const;

    const XpTiffTagManager& m_tags;
    const XpStringsManagerList& m_strings;
    const XpStringsManager& m_lensTable;
};

// Returns an Exif date in its usual form, and any other text unchanged.
XpString XpReformatExifDate(const XpString& date);
// False also for the zeros and blanks of a camera whose clock wasn't set.
bool XpIsExifDate(const XpString& text);
