#include "XpJpegReader.h"

#include "XpAbstractFile.h"
#include "XpGreyColors.h"
#include "XpInkColors.h"
#include "XpJpegErrors.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <vector>

namespace {

// These limits stop small files that would keep a processor busy for minutes, or fill the memory.
constexpr int largestScanNumber = 100;
constexpr int64_t largestWork = 10'000'000'000; // pixels of all scans together
constexpr int64_t largestMemory = int64_t{2} << 30;
// The library needs ever longer for each segment that it keeps. A profile has at most 255.
constexpr int mostSegments = 10000;

// A small archive can hold a file with terabytes of zeros, in which the library would look for the next
// marker for hours. The file ends here after 64 MB of them: not even the largest white picture has so many.
constexpr int mostEmptyBlocks = 1024;

// A file of some hundred bytes can hold a picture that takes gigabytes: in the library, when it has several
// scans, or in the caller's pixmap, when it is not made smaller. Pictures above these sizes wait for each
// other, or a folder of them would fill the memory.
constexpr int64_t largestTogether = 100'000'000; // pixels
constexpr int64_t mostSamples = 250'000'000;     // of two bytes each in the library, of all colours together
std::mutex largeDecoding;

} // namespace

struct XpJpegReader::Decoder : jpeg_decompress_struct
{
    Decoder(XpAbstractFile* file_, Decoder* around_) : jpeg_decompress_struct{}, file(file_), around(around_)
    {
        err = &errors;
        source.init_source = [](j_decompress_ptr) {};
        source.fill_input_buffer = [](j_decompress_ptr info) -> boolean {
            static_cast<Decoder*>(info)->Fill();
            return TRUE;
        };
        source.skip_input_data = [](j_decompress_ptr info, long count) {
            static_cast<Decoder*>(info)->Skip(count);
        };
        source.resync_to_restart = jpeg_resync_to_restart;
        source.term_source = [](j_decompress_ptr) {};
        errors.emit_message = [](j_common_ptr info, int level) {
            // Other warnings are mostly about faults that don't show in the picture.
            constexpr int losses[] = {JWRN_HIT_MARKER, JWRN_HUFF_BAD_CODE, JWRN_MUST_RESYNC};
            auto* decoder = static_cast<Decoder*>(reinterpret_cast<j_decompress_ptr>(info));
            if (level < 0 && std::ranges::find(losses, decoder->errors.msg_code) != std::end(losses))
                decoder->isIncomplete = true;
            if (decoder->errors.msg_code == JTRC_MISC_MARKER && ++decoder->segmentCount == mostSegments)
                jpeg_save_markers(decoder, JPEG_APP0 + 2, 0); // keeps no more
            decoder->report(info, level);
        };
        monitor.progress_monitor = [](j_common_ptr info) {
            const auto* const decoder = reinterpret_cast<j_decompress_ptr>(info);
            const int scan = decoder->input_scan_number;
            const int64_t area = int64_t{decoder->image_width} * decoder->image_height;
            if (scan > largestScanNumber || scan * area > largestWork)
                throw XpErrImageUnsupported;
        };
    }
    ~Decoder() { jpeg_destroy_decompress(this); }
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;

    void ReadHeader()
    {
        jpeg_create_decompress(this);
        mem->max_memory_to_use = largestMemory;
        src = &source;
        progress = &monitor;
        jpeg_save_markers(this, JPEG_APP0 + 2, 0xFFFF); // with the profile
        jpeg_read_header(this, TRUE);
        if (data_precision != BITS_IN_JSAMPLE)
            throw XpErrImageLayout; // newer libraries say so only when rows are read
    }

    void Fill()
    {
        static constexpr JOCTET endOfImage[] = {0xFF, JPEG_EOI};
        // The last block of a file is shorter, which disk files report as an error.
        int64_t count = 0;
        if (const XpResult result = file->Read(buffer.data(), buffer.size(), &count);
            result != XpOK && result != XpErrFileEndOfFile)
            throw result;
        const bool isEmpty =
            std::all_of(buffer.begin(), buffer.begin() + count, [](JOCTET b) { return b == 0; });
        emptyBlocks = isEmpty ? emptyBlocks + 1 : 0;
        if (count > 0 && emptyBlocks < mostEmptyBlocks) {
            source.next_input_byte = buffer.data();
            source.bytes_in_buffer = size_t(count);
        } else {
            source.next_input_byte = endOfImage;
            source.bytes_in_buffer = sizeof endOfImage;
        }
    }

    std::vector<char> ReadProfile()
    {
        JOCTET* bytes = nullptr;
        unsigned length = 0;
        const bool hasProfile = jpeg_read_icc_profile(this, &bytes, &length);
        const std::unique_ptr<JOCTET, void (*)(void*)> owner(bytes, std::free);
        if (!hasProfile)
            return around ? around->ReadProfile() : std::vector<char>();
        return {bytes, bytes + length};
    }

    // Pictures in inks or in grey become sRGB here: nobody else need know of them.
    void PrepareColors()
    {
        if (out_color_space == JCS_CMYK) {
            isInverted = saw_Adobe_marker;
            inks.emplace(ReadProfile());
        } else if (jpeg_color_space == JCS_GRAYSCALE) {
            const XpGreyColors greys(ReadProfile(), 8);
            for (size_t i = 0; i < levels.size(); ++i)
                levels[i] = static_cast<unsigned char>((greys.Convert(uint16_t(i * 257)) + 128) / 257);
        }
    }

    void ReadInkRow(unsigned char* row)
    {
        std::vector<unsigned char> bytes(size_t{output_width} * 4);
        std::vector<uint16_t> samples(bytes.size()), rgb(size_t{output_width} * 3);
        ReadRow(bytes.data());
        std::ranges::transform(bytes, samples.begin(), [this](unsigned char byte) {
            return uint16_t((isInverted ? 255 - byte : byte) * 257);
        });
        inks->Convert(samples.data(), rgb.data(), int(output_width));
        for (size_t x = 0; x < output_width; ++x, row += pixelBytes) {
            for (size_t i = 0; i < 3; ++i)
                row[i] = static_cast<unsigned char>(rgb[x * 3 + i] >> 8);
            if (pixelBytes == 4)
                row[3] = 255;
        }
    }

    void ReadGreyRow(unsigned char* row)
    {
        ReadRow(row);
        for (size_t x = 0; x < output_width; ++x, row += pixelBytes)
            std::fill_n(row, 3, levels[row[0]]);
    }

    void ReadRow(unsigned char* row)
    {
        if (jpeg_read_scanlines(this, &row, 1) != 1)
            throw XpErrImageUnsupported;
    }

    void Skip(int64_t count)
    {
        if (count <= 0)
            return;
        while (count > int64_t(source.bytes_in_buffer)) {
            count -= int64_t(source.bytes_in_buffer);
            Fill();
        }
        source.next_input_byte += count;
        source.bytes_in_buffer -= size_t(count);
    }

    XpAbstractFile* file;
    Decoder* around;
    XpJpegErrors errors{XpErrImageUnsupported};
    jpeg_source_mgr source{};
    jpeg_progress_mgr monitor{};
    void (*const report)(j_common_ptr, int) = errors.emit_message; // the library's own
    bool isIncomplete = false;
    int segmentCount = 0; // of those that only other programs understand, and of profiles
    int emptyBlocks = 0;  // how many of the last ones hold only zeros
    std::optional<XpInkColors> inks;
    bool isInverted = false;                 // 0 is full ink
    std::array<unsigned char, 256> levels{}; // the sRGB level for each level of a grey picture
    int pixelBytes = 3;
    std::unique_lock<std::mutex> turn; // held while a large picture is decoded
    std::array<JOCTET, 65536> buffer;
};

XpJpegReader::XpJpegReader(XpAbstractFile* file, XpJpegReader* around)
    : m_decoder(std::make_unique<Decoder>(file, around ? around->m_decoder.get() : nullptr))
{
}

XpJpegReader::~XpJpegReader() = default;

XpResult XpJpegReader::ReadHeader()
{
    return XpJpegErrors::Catch([this] { m_decoder->ReadHeader(); });
}

xpint32 XpJpegReader::GetWidth() const
{
    return xpint32(m_decoder->image_width);
}

xpint32 XpJpegReader::GetHeight() const
{
    return xpint32(m_decoder->image_height);
}

bool XpJpegReader::IsInInks() const
{
    return m_decoder->jpeg_color_space == JCS_CMYK || m_decoder->jpeg_color_space == JCS_YCCK;
}

XpResult XpJpegReader::Start(XpJpegPixels pixels, xpint32 divisor)
{
    return XpJpegErrors::Catch([&] {
        m_decoder->out_color_space = IsInInks()                     ? JCS_CMYK
                                     : pixels == XpJpegPixels::RGBA ? JCS_EXT_RGBA
                                                                    : JCS_RGB;
        m_decoder->pixelBytes = pixels == XpJpegPixels::RGBA ? 4 : 3;
        m_decoder->PrepareColors();
        m_decoder->dct_method = JDCT_ISLOW;
        if (divisor > 1) {
            m_decoder->scale_num = 1;
            m_decoder->scale_denom = unsigned(divisor);
            m_decoder->do_fancy_upsampling = FALSE;
            m_decoder->do_block_smoothing = FALSE;
        }
        const int64_t area = int64_t{m_decoder->image_width} * m_decoder->image_height;
        const bool isKept = jpeg_has_multiple_scans(m_decoder.get());
        int64_t samples = 0;
        for (int i = 0; isKept && i < m_decoder->num_components; ++i)
            samples += int64_t{DCTSIZE2} * m_decoder->comp_info[i].width_in_blocks *
                       m_decoder->comp_info[i].height_in_blocks;
        if (area / (isKept ? 1 : divisor * divisor) > largestTogether || samples > mostSamples)
            m_decoder->turn = std::unique_lock(largeDecoding);
        jpeg_start_decompress(m_decoder.get());
    });
}

xpint32 XpJpegReader::GetOutputWidth() const
{
    return xpint32(m_decoder->output_width);
}

xpint32 XpJpegReader::GetOutputHeight() const
{
    return xpint32(m_decoder->output_height);
}

XpResult XpJpegReader::ReadRow(unsigned char* row)
{
    return XpJpegErrors::Catch([&] {
        if (m_decoder->inks)
            m_decoder->ReadInkRow(row);
        else if (m_decoder->jpeg_color_space == JCS_GRAYSCALE)
            m_decoder->ReadGreyRow(row);
        else
            m_decoder->ReadRow(row);
    });
}

bool XpJpegReader::IsIncomplete() const
{
    return m_decoder->isIncomplete;
}
