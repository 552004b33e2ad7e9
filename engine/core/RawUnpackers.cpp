#include "RawUnpackers.h"

#include "VmPNX.h"
#include "VmRows.h"
#include "VmUnpackKernel.h"
#include "XpStreamFile.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstring>
#include <memory>
#include <new>
#include <vector>

namespace quor_velmic {
namespace {

constexpr int pieceRows = 64;
constexpr int64_t pieceBytes = 1 << 20;

// Reads on several threads, which is faster when the file is in the system's cache.
error ReadBytes(FILE* file, int64_t offset, uint8_t* bytes, int64_t length, error shortRead)
{
    if (fseeko(file, offset, SEEK_SET) != 0) // this also writes what is in the buffer
        return shortRead;
    if (!XpIsFileStream(file))
        return fread(bytes, 1, size_t(length), file) == size_t(length) ? VmErrorNone : shortRead;
    std::atomic<error> code = VmErrorNone;
    VmForRows(0, int((length + pieceBytes - 1) / pieceBytes) - 1, 1, [&](int from, int to) {
        const int64_t begin = from * pieceBytes;
        const int64_t end = std::min((to + 1) * pieceBytes, length);
        if (const XpResult result =
                XpReadStreamFile(file, offset + begin, bytes + begin, size_t(end - begin)))
            code = result == XpErrFileRead ? VmErrorUnreadable : shortRead;
    });
    return code;
}

// The raw data as it lies in the file, and zeros behind it.
class PackedBytes
{
public:
    static constexpr size_t padding = 64;

    error Read(FILE* file, int64_t offset, uint32_t length, error shortRead)
    {
        m_bytes.reset(static_cast<uint8_t*>(
            VmResourceManager::Allocate(int64_t{length} + int64_t{padding}, VmContent::Undefined)));
        if (!m_bytes)
            return VmErrorNoMemory;
        if (const error code = ReadBytes(file, offset, m_bytes.get(), length, shortRead))
            return code;
        std::memset(m_bytes.get() + length, 0, padding);
        return VmErrorNone;
    }
    const uint8_t* At(int64_t offset) const { return m_bytes.get() + offset; }

private:
    struct Free
    {
        void operator()(uint8_t* bytes) const { VmResourceManager::Free(bytes); }
    };
    std::unique_ptr<uint8_t, Free> m_bytes;
};

// Calls unpack(bytes, y) for all rows, each of which begins at getPlace(y) of the raw data. They are read
// some at a time and unpacked while their bytes are in the processor's cache.
template <class GetPlace, class Unpack>
error UnpackRows(const VmPNX& image, FILE* file, error shortRead, const GetPlace& getPlace,
                 const Unpack& unpack)
{
    std::atomic<error> result = VmErrorNone;
    const int height = image.GetHeight();
    const int rowsAtOnce = XpIsFileStream(file) ? pieceRows : height; // memory is read by one thread
    VmForRows(0, height - 1, rowsAtOnce, [&](int from, int to) {
        const int64_t begin = getPlace(from);
        // The last sample may end in the middle of a byte.
        const int64_t end = std::min<int64_t>(getPlace(to + 1) + 1, image.GetRawLength());
        PackedBytes packed;
        if (const error code =
                packed.Read(file, image.GetRawOffset() + begin, uint32_t(end - begin), shortRead)) {
            result = code;
            return;
        }
        for (int y = from; y <= to; ++y)
            unpack(packed.At(getPlace(y) - begin), y);
    });
    return result;
}

error UnpackPlain16(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    const size_t rowBytes = size_t(plane.width) * 2;
    if (image.GetRawLength() < rowBytes * plane.height || int64_t{image.GetRawLength()} > plane.byteLength ||
        fseeko(file, image.GetRawOffset(), SEEK_SET) != 0)
        return VmErrorUnsupported;
    for (int y = 0; y < plane.height; ++y)
        if (fread(plane.GetRow(y), 1, rowBytes, file) != rowBytes)
            return VmErrorUnsupported;
    const bool isBigEndian = image.GetByteOrder() != 0x4949;
    if (isBigEndian == (std::endian::native == std::endian::big))
        return VmErrorNone;
    VmForRows(0, plane.height - 1, pieceRows, [&](int from, int to) {
        for (uint16_t* sample = plane.GetRow(from); sample != plane.GetRow(to + 1); ++sample)
            *sample = static_cast<uint16_t>(*sample << 8 | *sample >> 8);
    });
    return VmErrorNone;
}

error UnpackPacked12(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    const int64_t rowNibbles = int64_t{plane.width} * 3;
    if (image.GetRawLength() < rowNibbles * plane.height / 2)
        return VmErrorUnsupported;
    // Samples are unpacked in pairs: with an odd width, a surplus one goes into the space between the rows.
    return UnpackRows(
        image, file, VmErrorUnsupported, [&](int y) { return rowNibbles * y / 2; },
        [&](const uint8_t* bytes, int y) {
            VM_KERNEL(VmUnpackPairs)(bytes, (plane.width + 1) / 2, plane.GetRow(y));
        });
}

error UnpackBlocks(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    if (plane.width % 32 != 0 || image.GetRawLength() != int64_t{plane.width} * plane.height)
        return VmErrorUnsupported;
    VmKnee knee;
    for (int i = 0; i < 4; ++i) {
        knee.threshold[i] = static_cast<int16_t>(std::min<uint32_t>(image.m_kneeX[i], 32767));
        knee.offset[i] = static_cast<int16_t>(std::min<uint32_t>(image.m_kneeOffset[i], 32767));
    }
    const auto unpackBlocks = VM_KERNEL(VmUnpackBlocks);
    return UnpackRows(
        image, file, VmErrorFailed, [&](int y) { return int64_t{y} * plane.width; },
        [&](const uint8_t* bytes, int y) { unpackBlocks(bytes, plane.width / 32, knee, plane.GetRow(y)); });
}

// A difference is coded as a prefix for its number of bits (its category) and those bits.
struct DifferenceCode
{
    uint8_t length; // of prefix and bits; 0: longer than the table's index, or without a prefix
    uint8_t category;
    int16_t difference;
};

constexpr int indexBits = 12;
constexpr int longestPrefix = 11;
constexpr int categories = 13;

constexpr std::array<uint8_t, categories> prefixLengths{3, 2, 2, 3, 3, 4, 5, 6, 7, 8, 9, 10, 11};

constexpr int FindCategory(uint32_t elevenBits)
{
    constexpr int byThreeBits[] = {0, 4, 3, 0, 2, 2, 1, 1};
    const int zeros = std::countl_zero(elevenBits << 21);
    return zeros < 3 ? byThreeBits[elevenBits >> 8] : zeros + 2;
}

// The first bit says whether the difference is positive.
constexpr int DecodeDifference(int bits, int category)
{
    return category == 0 || bits >> (category - 1) ? bits : bits - (1 << category) + 1;
}

constexpr auto codes = [] {
    std::array<DifferenceCode, 1 << indexBits> table{};
    for (uint32_t index = 2; index < table.size(); ++index) {
        const int category = FindCategory(index >> (indexBits - longestPrefix));
        const int length = prefixLengths[category] + category;
        table[index].category = static_cast<uint8_t>(category);
        if (length > indexBits)
            continue;
        const int bits = static_cast<int>(index >> (indexBits - length)) & ((1 << category) - 1);
        table[index].length = static_cast<uint8_t>(length);
        table[index].difference = static_cast<int16_t>(DecodeDifference(bits, category));
    }
    return table;
}();

// Each value is stored as its difference from the one before, over the whole picture.
class DifferenceReader
{
public:
    DifferenceReader(const PackedBytes& packed, uint32_t length)
        : m_next(packed.At(0)), m_end(m_next + length)
    {
    }

    // `count` must be even.
    void Read(uint16_t* samples, int count)
    {
        DifferenceReader reader = *this; // so that its members stay in registers
        for (int i = 0; i < count; i += 2) {
            // 56 bits are there after each refill, and two codes take 46 at most.
            reader.Refill();
            samples[i] = reader.Next();
            samples[i + 1] = reader.Next();
        }
        *this = reader;
    }

private:
    // Fills the window up to at least 56 bits. After the end of the data these are zeros.
    void Refill()
    {
        uint64_t bytes;
        std::memcpy(&bytes, m_next, sizeof bytes);
        if constexpr (std::endian::native == std::endian::little)
            bytes = __builtin_bswap64(bytes);
        m_window |= bytes >> m_bits;
        m_next = std::min(m_next + (63 - m_bits) / 8, m_end);
        m_bits |= 56;
    }

    uint16_t Next()
    {
        const uint64_t index = m_window >> (64 - indexBits);
        const DifferenceCode& code = codes[index];
        int length = code.length;
        int difference = code.difference;
        // A code without a prefix has the category of the one before.
        const int category = index >= 2 ? code.category : m_category;
        if (length == 0 && category != 0) [[unlikely]] {
            const int prefix = index >= 2 ? prefixLengths[category] : 0;
            difference = DecodeDifference(static_cast<int>(m_window << prefix >> (64 - category)), category);
            length = prefix + category;
        }
        m_category = category;
        m_window <<= length;
        m_bits -= length;
        m_value += difference;
        return static_cast<uint16_t>(m_value * 4);
    }

    const uint8_t* m_next;
    const uint8_t* m_end;
    uint64_t m_window = 0; // the next bits, from the top
    int m_bits = 0;
    int m_category = 0;
    uint32_t m_value = 0; // may wrap: only its lower bits matter
};

error UnpackDifferenceCode(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    struct Layout
    {
        int width;
        int runLength;
    };
    const auto layout = [](int modelId) -> Layout {
        switch (modelId) {
        case 260:
        case 263:
        case 266:
            return {4600, 1536};
        case 259:
        case 261:
        case 264:
        case 265:
            return {3880, 1304};
        default:
            return {0, 0};
        }
    }(image.GetModelId());
    // The last four samples of each run lie below the picture.
    if (layout.width == 0 || plane.width != layout.width || plane.height != 2 * layout.runLength - 8)
        return VmErrorUnsupported;
    PackedBytes packed;
    if (const error code = packed.Read(file, image.GetRawOffset(), image.GetRawLength(), VmErrorUnsupported))
        return code;

    // Columns come from right to left, each as a run of its even rows and one of its odd rows. Several are
    // collected before they are written, because every row lies in another part of the memory.
    constexpr int columnsAtOnce = 8;
    const int columnLength = 2 * layout.runLength;
    std::vector<uint16_t> columns(size_t(columnsAtOnce) * columnLength);
    DifferenceReader reader(packed, image.GetRawLength());
    for (int left = plane.width - columnsAtOnce; left >= 0; left -= columnsAtOnce) {
        for (int x = columnsAtOnce - 1; x >= 0; --x)
            reader.Read(&columns[size_t(x) * columnLength], columnLength);
        for (int y = 0; y < plane.height; ++y) {
            const uint16_t* sample = &columns[size_t(y % 2) * layout.runLength + y / 2];
            uint16_t* const row = plane.GetRow(y) + left;
            for (int x = 0; x < columnsAtOnce; ++x)
                row[x] = sample[size_t(x) * columnLength];
        }
    }
    return VmErrorNone;
}

} // namespace

error UnpackRaw(const VmPNX& image, FILE* file, VmPlanar& plane)
{
    if (!file)
        return VmErrorBadMode;
    try {
        switch (image.GetPackingKind()) {
        case VmPackingPlain16:
            return UnpackPlain16(image, file, plane);
        case VmPackingPacked12:
            return UnpackPacked12(image, file, plane);
        case VmPackingBlocks:
            return UnpackBlocks(image, file, plane);
        case VmPackingDifference:
            return UnpackDifferenceCode(image, file, plane);
        default:
            return VmErrorUnsupported;
        }
    } catch (const std::bad_alloc&) {
        return VmErrorNoMemory;
    }
}

} // namespace quor_velmic
