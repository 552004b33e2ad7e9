#include "VmJPEG.h"

#include "XpImageIoJpeg.h"
#include "XpJpegReader.h"
#include "XpMemoryFile.h"
#include "XpOrientation.h"

#include <algorithm>
#include <new>
#include <optional>
#include <vector>

namespace quor_velmic {
namespace {

// No picture that the engine can hold takes more. Something else may stand behind it.
constexpr off_t largestPicture = off_t{1} << 30;

error ErrorOf(XpResult result)
{
    return result == XpOK ? VmErrorNone : result == XpErrNoMemory ? VmErrorNoMemory : VmErrorUnsupported;
}

std::optional<std::vector<char>> ReadPicture(FILE* file)
{
    if (fseeko(file, 0, SEEK_END) != 0)
        return {};
    const off_t size = ftello(file);
    if (size <= 0 || fseeko(file, 0, SEEK_SET) != 0)
        return {};
    std::vector<char> bytes(static_cast<size_t>(std::min(size, largestPicture)));
    if (fread(bytes.data(), 1, bytes.size(), file) != bytes.size())
        return {};
    return bytes;
}

} // namespace

error VmJPEG::Load(FILE* file)
{
    if (!file)
        return VmErrorFailed;
    try {
        auto bytes = ReadPicture(file);
        if (!bytes)
            return VmErrorUnsupported;
        XpMemoryFile source(bytes->data(), static_cast<int64_t>(bytes->size()), false);
        XpJpegReader reader(&source);
        if (const error code = ErrorOf(reader.ReadHeader()))
            return code;
        if (const error code = ErrorOf(reader.Start(XpJpegPixels::RGB)))
            return code;
        if (const error code = Create(reader.GetWidth(), reader.GetHeight()))
            return code;
        std::vector<uint8_t> row(size_t(3) * m_width);
        for (int y = 0; y < m_height; ++y) {
            if (const error code = ErrorOf(reader.ReadRow(row.data()))) {
                m_source.Free();
                return code;
            }
            uint16_t* const samples = m_source.GetRow(y);
            for (size_t i = 0; i < row.size(); ++i)
                samples[i] = static_cast<uint16_t>(row[i] * 257);
        }
        const auto tags = XpImageIoJpeg().GetTiffTagManager(&source, 0);
        const int orientation = tags && tags->GetIFD(0) ? ReadOrientation(*tags->GetIFD(0)) : 0;
        m_rotation = XpGetQuarterTurns(orientation);
        if (XpIsMirrored(orientation))
            Mirror();
        return VmErrorNone;
    } catch (const std::bad_alloc&) {
        m_source.Free();
        return VmErrorNoMemory;
    }
}

} // namespace quor_velmic
