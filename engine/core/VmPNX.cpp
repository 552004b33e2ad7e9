#include "VmPNX.h"

#include "RawUnpackers.h"
#include "TIFFTagParser.h"
#include "VmColorMode.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <new>
#include <string>
#include <utility>

namespace quor_velmic {
namespace {

// Old models have no style VmColorModeAsShot, although m_baseProperty is filled for them, too.
bool HasAsShotRecord(int modelId)
{
    return modelId < 0 || (modelId > 2 && modelId != 256);
}

bool IsExplicit(int distortionCorrection)
{
    return distortionCorrection != 0 && distortionCorrection != -1;
}

// Returns a hash of pieces from all over the range, or 0 when they can't be read. They tell pictures apart,
// as each has its own noise.
uint64_t ReadFingerprint(FILE* file, uint64_t offset, uint32_t length)
{
    constexpr uint32_t pieceCount = 64;
    TIFFTagParser::TIFFSourceAccessorFILE source(file);
    std::string piece(std::min(length, uint32_t{4096}), '\0');
    uint64_t fingerprint = length;
    for (uint32_t i = 0; i < pieceCount; ++i) {
        const uint64_t place = offset + (length - piece.size()) * i / (pieceCount - 1);
        if (!source.Read(piece.data(), place, piece.size()))
            return 0;
        fingerprint = std::rotl(fingerprint, 1) ^ std::hash<std::string>{}(piece);
    }
    return fingerprint;
}

} // namespace

VmSizeT<int> VmPNX::GetEighthSize() const
{
    return {m_cropRect.GetWidth() / 8, m_cropRect.GetHeight() / 8};
}

VmSizeT<int> VmPNX::GetHalfSize() const
{
    return {m_cropRect.GetWidth() / 2, m_cropRect.GetHeight() / 2};
}

const Property* VmPNX::GetProperty(int colorMode) const
{
    if (colorMode == VmColorModeAsShot)
        return m_baseProperty && HasAsShotRecord(m_modelId) ? &*m_baseProperty : nullptr;
    const auto record = std::ranges::find(m_properties, colorMode, &Property::m_colorMode);
    return record == m_properties.end() ? nullptr : &*record;
}

bool VmPNX::IsColorModeAvailable(int colorMode) const
{
    if (colorMode != VmColorModeAsShot)
        return GetProperty(colorMode) != nullptr;
    switch (m_formatVersion) {
    case VmFormatVersion3200:
        return m_modelId >= 258 && m_modelId <= 261;
    case VmFormatVersion3210:
    case VmFormatVersion3220:
    case VmFormatVersion3230:
        return HasAsShotRecord(m_modelId);
    default:
        return false;
    }
}

error VmPNX::Load(FILE* file, const std::stop_token& stop)
{
    FILE* const input = m_convertedFile ? m_convertedFile.get() : file;
    if (!input)
        return VmErrorBadMode;
    // No packing takes less than a bit for a sample: a few bytes must not claim a plane of gigabytes.
    if (uint64_t(m_width) * m_height > uint64_t{m_rawLength} * 8)
        return VmErrorUnsupported;
    // The unpackers would return the same errors, but only after the plane has taken its memory.
    if (!TIFFTagParser::TIFFSourceAccessorFILE(input).Holds(m_rawOffset, m_rawLength))
        return ferror(input)                      ? VmErrorUnreadable
               : m_packingKind == VmPackingBlocks ? VmErrorFailed
                                                  : VmErrorUnsupported;
    if (stop.stop_requested()) // what follows takes a moment
        return VmErrorCancelled;
    if (const error code = m_source.Allocate(m_width, m_height, VmContent::Undefined))
        return code;
    if (const error code = UnpackRaw(*this, input, m_source)) {
        m_source.Free();
        return ferror(input) ? VmErrorUnreadable : code;
    }
    m_packedFingerprint = ReadFingerprint(input, m_rawOffset, m_rawLength);
    m_convertedFile.reset();
    return m_isCutOff ? VmErrorIncomplete : VmErrorNone;
}

bool VmPNX::HasLoaded(FILE* file, uint32_t offset) const
{
    return m_packedFingerprint != 0 && ReadFingerprint(file, offset, m_rawLength) == m_packedFingerprint;
}

int VmPNX::SetCurrentVersion(int index)
{
    return std::exchange(m_currentVersion, index);
}

VmUserParameter* VmPNX::GetVersion(int index)
{
    return index >= 0 && index < GetVersionCount() ? m_versions[index].get() : nullptr;
}

error VmPNX::AddVersion(const VmUserParameter& version)
{
    try {
        auto copy = std::make_unique<VmUserParameter>(version);
        if (!m_versions.empty()) {
            const int first = m_versions.front()->DistortionCorrection;
            if (!IsExplicit(first) || !IsExplicit(copy->DistortionCorrection))
                copy->DistortionCorrection = first;
        }
        m_versions.push_back(std::move(copy));
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }
    return VmErrorNone;
}

error VmPNX::RemoveVersion(int index)
{
    if (index < 0 || index >= GetVersionCount())
        return VmErrorNone;
    m_versions.erase(m_versions.begin() + index);
    if (index <= m_currentVersion && m_currentVersion != 0)
        --m_currentVersion;
    return VmErrorNone;
}

} // namespace quor_velmic
