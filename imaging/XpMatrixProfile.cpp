#include "XpMatrixProfile.h"

#include "XpIccProfile.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>

namespace {

constexpr double fixedOne = 65536;

struct Place
{
    uint32_t offset = 0;
    uint32_t size = 0;
};

// Where the tags lie, by their signature.
std::map<uint32_t, Place> ReadTags(XpAbstractFile* file)
{
    std::map<uint32_t, Place> tags;
    uint32_t count = 0, signature = 0;
    if (file->ReadUInt32(&count, XpByteOrderBigEndian) != XpOK)
        return tags;
    for (uint32_t i = 0; i < count; ++i) {
        Place place;
        if (file->ReadUInt32(&signature, XpByteOrderBigEndian) != XpOK ||
            file->ReadUInt32(&place.offset, XpByteOrderBigEndian) != XpOK ||
            file->ReadUInt32(&place.size, XpByteOrderBigEndian) != XpOK)
            break;
        tags.emplace(signature, place);
    }
    return tags;
}

// The parametric functions of the format, told apart by the number of their parameters.
double Evaluate(const std::vector<double>& p, double x)
{
    const auto power = [&] { return std::pow(std::max(p[1] * x + p[2], 0.0), p[0]); };
    switch (p.size()) {
    case 1:
        return std::pow(x, p[0]);
    case 3:
        return power();
    case 4:
        return power() + p[3];
    case 5:
        return x >= p[4] ? power() : p[3] * x;
    case 7:
        return x >= p[4] ? power() + p[5] : p[3] * x + p[6];
    default:
        return x;
    }
}

// Of primaries that lie on a line or in a point, nobody can tell how much of each makes a colour.
bool CanBeInverted(const XpMatrixProfile::Matrix& m)
{
    const double determinant = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
                               m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
                               m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
    return std::fabs(determinant) > 1e-6;
}

} // namespace

bool XpMatrixProfile::ReadCurve(XpAbstractFile* file, uint32_t offset, uint32_t size, Curve& curve)
{
    curveType samples;
    if (file->Seek(offset) == XpOK && samples.Read(file, size) == XpOK) {
        if (samples.entries.size() == 1)
            curve.parameters = {samples.entries[0] / 256.0};
        else
            std::ranges::transform(samples.entries, std::back_inserter(curve.table),
                                   [](uint16_t entry) { return entry / 65535.0; });
        return true;
    }
    parametricCurveType function;
    if (file->Seek(offset) != XpOK || function.Read(file, size) != XpOK)
        return false;
    std::ranges::transform(function.parameters, std::back_inserter(curve.parameters),
                           [](s15Fixed16Number number) { return number.value / fixedOne; });
    return true;
}

XpResult XpMatrixProfile::Read(XpAbstractFile* file)
{
    icc_profile_header header;
    if (const XpResult result = header.Read(file))
        return result;
    if (icc_tools::SignatureToString(xpint32(header.colorSpace)) != "RGB ")
        return XpErrIccWrongType;

    std::map<uint32_t, Place> tags = ReadTags(file);
    XpMatrixProfile profile;
    for (size_t channel = 0; channel < 3; ++channel) {
        static constexpr const char* primaries[] = {"rXYZ", "gXYZ", "bXYZ"};
        static constexpr const char* curves[] = {"rTRC", "gTRC", "bTRC"};
        const Place primary = tags[uint32_t(icc_tools::StringToSignature(primaries[channel]))];
        const Place curve = tags[uint32_t(icc_tools::StringToSignature(curves[channel]))];
        XYZType xyz;
        if (!primary.size || !curve.size || file->Seek(primary.offset) != XpOK ||
            xyz.Read(file, primary.size) != XpOK || xyz.values.empty() ||
            !ReadCurve(file, curve.offset, curve.size, profile.m_curves[channel]))
            return XpErrIccWrongType;
        const XYZNumber& value = xyz.values.front();
        profile.m_matrix[0][channel] = value.X.value / fixedOne;
        profile.m_matrix[1][channel] = value.Y.value / fixedOne;
        profile.m_matrix[2][channel] = value.Z.value / fixedOne;
    }
    if (!CanBeInverted(profile.m_matrix))
        return XpErrIccWrongType;
    *this = std::move(profile);
    return XpOK;
}

double XpMatrixProfile::GetLight(size_t channel, double sample) const
{
    const Curve& curve = m_curves[channel];
    if (curve.table.empty())
        return std::clamp(Evaluate(curve.parameters, sample), 0.0, 1.0);
    const double place = std::clamp(sample, 0.0, 1.0) * double(curve.table.size() - 1);
    const auto below = size_t(place);
    const size_t above = std::min(below + 1, curve.table.size() - 1);
    return std::lerp(curve.table[below], curve.table[above], place - double(below));
}
