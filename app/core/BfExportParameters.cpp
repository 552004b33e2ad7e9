#include "BfExportParameters.h"

XpResult BfExportParameters::Load(XpIniElement* root)
{
    const XpIniElement* entry = (*root)["ExportParameters"];
    BfExportParameters stored = *this;
    const bool isComplete =
        entry && ReadString(entry, "Name", &stored.m_name) && ReadString(entry, "Path", &stored.m_path) &&
        UpdateInt(entry, "Type", &stored.m_type) && UpdateInt(entry, "ColorSpace", &stored.m_colorSpace) &&
        UpdateInt(entry, "BitCount", &stored.m_bitCount) && UpdateInt(entry, "Quality", &stored.m_quality);
    const auto isIn = [](int value, int first, int last) { return value >= first && value <= last; };
    if (!isComplete || !isIn(stored.m_type, 0, 3) ||
        !isIn(stored.m_colorSpace, XpColorSpaceSrgb, XpColorSpaceWideGamut) || !isIn(stored.m_quality, 0, 3))
        return XpErrGeneric;
    *this = stored;
    return XpOK;
}

XpResult BfExportParameters::Save(XpIniElement* root)
{
    XpIniElement* entry = AddDict(root, "ExportParameters");
    const bool isComplete = entry && WriteString(entry, "Name", m_name) &&
                            WriteString(entry, "Path", m_path) && WriteInt(entry, "Type", m_type) &&
                            WriteInt(entry, "ColorSpace", m_colorSpace) &&
                            WriteInt(entry, "BitCount", m_bitCount) && WriteInt(entry, "Quality", m_quality);
    return isComplete ? XpOK : XpErrGeneric;
}
