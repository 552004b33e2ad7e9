#pragma once

#include "XpFileType.h"
#include "XpSharedPtr.h"
#include "XpTiffTagTexts.h"

#include <map>

// Puts together what users read of one picture: the rows of the information panel, and the short list that
// the browser keeps of each file. Nothing here fails: what is not known is left empty or out.
class XpTiffTagStringsFacade
{
public:
    struct TagDataPair
    {
        XpString label;
        XpString value;
    };

    // `strings` and `lensTable` must outlive this object. The tags may be an empty pointer.
    XpTiffTagStringsFacade(const XpString& path, const XpSharedPtr<XpTiffTagManager>& tags,
                           const XpStringsManagerList& strings, const XpStringsManager& lensTable);

    // Appends.
    void GetInformationPanelRows(std::vector<TagDataPair>* rows) const;
    // Inserts; what the map already holds stays.
    void GetFileProperties(std::map<XpString, XpString>* properties) const;

private:
    XpString GetFileTypeText() const;
    void GetImageSize(XpString* width, XpString* height) const;
    XpString GetISOText() const;
    XpString GetColorModeText() const;
    XpString GetWhiteBalance() const;
    XpString GetColorSpace() const;
    void AddGPSRows(std::vector<TagDataPair>* rows) const;
    XpString GetPosition(const XpTiffTagIFD& gps, uint16_t tag, const XpString& reference) const;

    XpString m_path;
    XpPictureKind m_kind;
    XpSharedPtr<XpTiffTagManager> m_tags;
    const XpStringsManagerList& m_strings;
    XpTiffTagTexts m_texts;
};
