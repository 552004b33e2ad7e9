#include "OpenImage.h"

#include "Property.h"
#include "RawFile.h"
#include "VmPNX.h"

#include <gmock/gmock.h>

using namespace quor_velmic;
using testing::ElementsAre;

namespace {

// A file that lies in memory, as long as the object lives.
class MemoryFile
{
public:
    explicit MemoryFile(std::vector<uint8_t> bytes)
        : m_bytes(std::move(bytes)), m_file(fmemopen(m_bytes.data(), m_bytes.size(), "rb"))
    {
    }
    FILE* Get() const { return m_file.get(); }

private:
    std::vector<uint8_t> m_bytes;
    FileHandle m_file;
};

struct Opened
{
    explicit Opened(RawFile& raw) : file(raw.Bytes()) { code = OpenImage(image, file.Get(), 0x1000); }
    explicit Opened(RawFile&& raw) : Opened(raw) {}
    const VmPNX& Raw() const { return dynamic_cast<const VmPNX&>(*image); }

    MemoryFile file;
    std::unique_ptr<IVmImage> image;
    error code;
};

} // namespace

TEST(OpenImage, OpensRawFilesOfEveryFormat)
{
    struct Case
    {
        int formatVersion;
        bool isBigEndian;
        bool isAsShotAvailable;
    };
    const Case cases[] = {
        {0x3210, false, true},  {0x3220, false, true}, {0x3230, false, true},  {0x3230, true, true},
        {0x3200, false, false}, {0x3FFF, true, false}, {0x2100, false, false}, {0, false, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.formatVersion);
        RawFileOptions options;
        options.formatVersion = c.formatVersion;
        options.bigEndian = c.isBigEndian;
        Opened opened{RawFile(options)};
        ASSERT_EQ(opened.code, 0);
        IVmImage& image = *opened.image;
        EXPECT_EQ(image.GetFormatVersion(), c.formatVersion);
        EXPECT_EQ(image.GetWidth(), 64);
        EXPECT_EQ(image.GetCropRect(), VmRectT<int>(0, 0, 63, 47));
        EXPECT_EQ(image.GetPreviewWidth(), 1616);
        EXPECT_EQ(image.GetColorSpace(), 1);
        EXPECT_EQ(image.IsColorModeAvailable(1), c.isAsShotAvailable);
        const Property* record = image.GetProperty(1);
        ASSERT_TRUE(record);
        EXPECT_EQ(record->m_level7311, 256);
        EXPECT_EQ(record->m_toneCurve2[255], 1020);
        EXPECT_THAT(record->m_tag7801, ElementsAre(19, 38, 7));

        ASSERT_EQ(image.Load(opened.file.Get()), 0);
        EXPECT_EQ(image.GetSourcePlanar()->GetRow(47)[63], 4096);
    }
}
