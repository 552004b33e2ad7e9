#include "XpJpegWriter.h"

#include "XpAbstractFile.h"
#include "XpJpegErrors.h"

#include <array>

struct XpJpegWriter::Encoder : jpeg_compress_struct
{
    explicit Encoder(XpAbstractFile* file_) : jpeg_compress_struct{}, file(file_)
    {
        err = &errors;
        destination.init_destination = [](j_compress_ptr info) { static_cast<Encoder*>(info)->Restart(); };
        destination.empty_output_buffer = [](j_compress_ptr info) -> boolean {
            auto* const encoder = static_cast<Encoder*>(info);
            encoder->Write(encoder->buffer.size());
            encoder->Restart();
            return TRUE;
        };
        destination.term_destination = [](j_compress_ptr info) {
            auto* const encoder = static_cast<Encoder*>(info);
            // A picture may end with a full buffer, and disk files refuse to write nothing.
            if (const size_t rest = encoder->buffer.size() - encoder->destination.free_in_buffer)
                encoder->Write(rest);
        };
    }
    ~Encoder() { jpeg_destroy_compress(this); }
    Encoder(const Encoder&) = delete;
    Encoder& operator=(const Encoder&) = delete;

    void Start(XpJpegInput input, xpint32 width, xpint32 height, int quality, bool hasOwnTables)
    {
        jpeg_create_compress(this);
        dest = &destination;
        image_width = JDIMENSION(width);
        image_height = JDIMENSION(height);
        input_components = input == XpJpegInput::YCbCr ? 3 : 4;
        in_color_space = input == XpJpegInput::YCbCr ? JCS_YCbCr : JCS_EXT_RGBX;
        jpeg_set_defaults(this);
        jpeg_set_quality(this, quality, TRUE);
        write_JFIF_header = FALSE;
        write_Adobe_marker = FALSE;
        dct_method = JDCT_ISLOW;
        optimize_coding = hasOwnTables ? TRUE : FALSE;
        comp_info[0].h_samp_factor = 2;
        comp_info[0].v_samp_factor = 1;
        jpeg_start_compress(this, TRUE);
    }

    void Restart()
    {
        destination.next_output_byte = buffer.data();
        destination.free_in_buffer = buffer.size();
    }

    void Write(size_t count)
    {
        if (const XpResult result = file->Write(buffer.data(), int64_t(count)))
            throw result;
    }

    XpAbstractFile* file;
    XpJpegErrors errors{XpErrImageCodec};
    jpeg_destination_mgr destination{};
    std::array<JOCTET, 65536> buffer;
};

XpJpegWriter::XpJpegWriter(XpAbstractFile* file) : m_encoder(std::make_unique<Encoder>(file)) {}

XpJpegWriter::~XpJpegWriter() = default;

XpResult XpJpegWriter::Start(XpJpegInput input, xpint32 width, xpint32 height, int quality, bool hasOwnTables)
{
    return XpJpegErrors::Catch([&] { m_encoder->Start(input, width, height, quality, hasOwnTables); });
}

XpResult XpJpegWriter::WriteMarker(int marker, std::span<const unsigned char> bytes)
{
    return XpJpegErrors::Catch(
        [&] { jpeg_write_marker(m_encoder.get(), marker, bytes.data(), unsigned(bytes.size())); });
}

XpResult XpJpegWriter::WriteRow(const unsigned char* row)
{
    return XpJpegErrors::Catch([&] {
        auto* rows = const_cast<unsigned char*>(row); // the library only reads it
        jpeg_write_scanlines(m_encoder.get(), &rows, 1);
    });
}

XpResult XpJpegWriter::Finish()
{
    const XpResult result = XpJpegErrors::Catch([this] { jpeg_finish_compress(m_encoder.get()); });
    return result == XpOK ? m_encoder->file->Flush() : result;
}
