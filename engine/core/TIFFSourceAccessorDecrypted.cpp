#include "TIFFSourceAccessorDecrypted.h"

#include "KeyStream.h"

#include <algorithm>
#include <utility>

namespace quor_velmic {
namespace {

// Cameras write less than 1 MB. A file with holes could otherwise claim gigabytes of memory.
constexpr uint32_t longestBlock = 64 << 20;

} // namespace

TIFFSourceAccessorDecrypted::TIFFSourceAccessorDecrypted(TIFFTagParser::ITIFFSourceAccessor& file,
                                                         std::vector<uint8_t> block, uint32_t start)
    : m_file(file), m_block(std::move(block)), m_start(start)
{
}

std::unique_ptr<TIFFSourceAccessorDecrypted>
TIFFSourceAccessorDecrypted::Open(TIFFTagParser::ITIFFSourceAccessor& file,
                                  const TIFFTagParser::TIFFIFD& information)
{
    const auto start = static_cast<uint32_t>(information.GetUnsigned(0x7200));
    const auto storedLength = static_cast<uint32_t>(information.GetUnsigned(0x7201));
    const bool isEnciphered = information.GetUnsigned(0x7220) == 1;
    if (start == 0 || storedLength == 0 || !isEnciphered || !file.Holds(start, storedLength))
        return nullptr;
    const uint32_t length = std::min(storedLength, longestBlock);

    // The key stream works on whole words; the block keeps its own length.
    std::vector<uint8_t> block((size_t{length} + 3) / 4 * 4);
    if (!file.Read(block.data(), start, length))
        return nullptr;
    KeyStreamState state;
    KeyStreamInit(state, information.GetLong(0x7221));
    KeyStreamXor(state, block.data(), block.data() + length);
    block.resize(length);
    return std::unique_ptr<TIFFSourceAccessorDecrypted>(
        new TIFFSourceAccessorDecrypted(file, std::move(block), start));
}

bool TIFFSourceAccessorDecrypted::Read(void* destination, uint64_t offset, size_t length)
{
    if (offset < m_start || offset >= m_start + m_block.size())
        return m_file.Read(destination, offset, length);
    const uint64_t place = offset - m_start;
    if (length > m_block.size() - place)
        return false;
    std::copy_n(m_block.begin() + static_cast<ptrdiff_t>(place), length, static_cast<uint8_t*>(destination));
    return true;
}

} // namespace quor_velmic
