#pragma once

#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpSerialize.h"

// How an image is written: for another program, by Save As, or by a batch job. A value.
class BfExportParameters : public XpSerialize
{
public:
    // Of the program that gets the image; empty otherwise.
    const XpString& GetName() const { return m_name; }
    void SetName(const XpString& name) { m_name = name; }
    // Of that program, or of the output.
    const XpString& GetPath() const { return m_path; }
    void SetPath(const XpString& path) { m_path = path; }

    // 0 none, 1 raw, 2 JPEG, 3 TIFF.
    int GetType() const { return m_type; }
    void SetType(int type) { m_type = type; }
    XpColorSpace GetColorSpace() const { return XpColorSpace(m_colorSpace); }
    void SetColorSpace(XpColorSpace colorSpace) { m_colorSpace = colorSpace; }
    // For each channel, 8 or 16. Files may hold others.
    int GetBitCount() const { return m_bitCount; }
    void SetBitCount(int bitCount) { m_bitCount = bitCount; }
    // Of a JPEG: 0 low, 1 middle, 2 high, 3 best.
    int GetQuality() const { return m_quality; }
    void SetQuality(int quality) { m_quality = quality; }

    // The dictionary "ExportParameters". A set with an unknown type, colour space or quality is refused,
    // and everything stays as it was.
    XpResult Load(XpIniElement* root) override;
    XpResult Save(XpIniElement* root) override;

    // For this one export, never stored: the part of the image to write, and whether only that part.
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
