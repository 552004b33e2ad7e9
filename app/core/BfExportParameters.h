#pragma once

#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpSerialize.h"

// How an image is written: for another program, by Save As, or by a batch job.
class BfExportParameters : public XpSerialize
{
public:
    // The name of the program that gets the image; empty for other exports.
    const XpString& GetName() const { return m_name; }
    void SetName(const XpString& name) { m_name = name; }
    // The path of that program; empty for other exports.
    const XpString& GetPath() const { return m_path; }
    void SetPath(const XpString& path) { m_path = path; }

    // 0 none, 1 raw, 2 JPEG, 3 TIFF.
    int GetType() const { return m_type; }
    void SetType(int type) { m_type = type; }
    XpColorSpace GetColorSpace() const { return XpColorSpace(m_colorSpace); }
    void SetColorSpace(XpColorSpace colorSpace) { m_colorSpace = colorSpace; }
    // Bits for each channel: 8 or 16. Settings from files may hold other numbers.
    int GetBitCount() const { return m_bitCount; }
    void SetBitCount(int bitCount) { m_bitCount = bitCount; }
    // The quality of a JPEG: 0 low, 1 middle, 2 high, 3 best.
    int GetQuality() const { return m_quality; }
    void SetQuality(int quality) { m_quality = quality; }

    // The dictionary "ExportParameters". A set with an unknown type, colour space or quality is refused,
    // and everything stays as it was.
    XpResult Load(XpIniElement* root) override;
    XpResult Save(XpIniElement* root) override;

    // For this one export, never stored. The rectangle is the part of the image to write if m_bTrimming is
    // set, else it has the size of the written image. Empty for the whole image in its own size.
    XpRect m_targetRect;
    bool m_bTrimming = false;

private:
    XpString m_name;
    XpString m_path;
    xpint32 m_type = 2;
    xpint32 m_colorSpace = XpColorSpaceSrgb;
    xpint32 m_bitCount = 8;
    xpint32 m_quality = 2;
};
