#include "XpTiffTagReader.h"

#include "XpAbstractFile.h"
#include "XpTiffTags.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <new>

namespace {

constexpr int32_t deepest = 16;       // real files nest 4 deep
constexpr int64_t mostEntries = 1024; // and have some hundred tags in a directory
constexpr int64_t entrySize = 12;
// All directories and values together may take twice the size of the file, within these limits. Small files
// need more when a damaged directory names many more entries than it has: the first ones still count.
constexpr int64_t leastBytes = 65536;
constexpr int64_t mostBytes = 128 << 20; // several files are read at once
// Larger values aren't read, since nobody asks for them: previews have some megabytes.
constexpr int64_t largestValue = 64 << 20;

// Whether an entry points to directories. Bytes don't: some converters keep data in tag 50740. For raw files,
// ReadEntry changes that tag's type first.
bool IsPointer(uint16_t tag, uint32_t type)
{
    return type == XpTiffTagPointer ||
           (XpTiffTagDataIFD::IsPointerTag(tag) && XpIsTiffInteger(type) && XpGetTiffTypeSize(type) > 1);
}

} // namespace

XpTiffTagReader::XpTiffTagReader(XpAbstractFile* file, int32_t kind)
    : m_file(file), m_kind(kind), m_base(file->Tell()), m_size(file->GetSize()),
      m_bytesLeft(std::clamp(2 * m_size, leastBytes, mostBytes))
{
}

bool XpTiffTagReader::ReadAt(int64_t position, void* buffer, int64_t length)
{
    return m_file->Seek(position) == XpOK && m_file->ReadExact(buffer, length) == XpOK;
}

// The position of IFD0, or -1.
int64_t XpTiffTagReader::ReadHeader()
{
    std::array<unsigned char, 8> header;
    if (m_base + 8 > m_size || !ReadAt(m_base, header.data(), 8))
        return -1;
    if (header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return -1;
    m_isBigEndian = header[0] == 'M';
    const int64_t position = m_base + Number<uint32_t>(&header[4]);
    return Number<uint16_t>(&header[2]) == 42 && position < m_size ? position : -1;
}

std::unique_ptr<XpTiffTagDataIFD> XpTiffTagReader::Read()
{
    int64_t position = ReadHeader();
    if (position < 0)
        return nullptr;
    auto root = std::make_unique<XpTiffTagDataIFD>(uint16_t{0});
    while (position) {
        XpTiffTagIFD& ifd = *root->AddIFD(std::make_unique<XpTiffTagIFD>());
        int64_t next = 0;
        if (!ReadEntries(ifd, position, &next))
            break;
        ReadSubIFDs(ifd, 1);
        position = m_positions.contains(next) ? 0 : next;
    }
    return root;
}

// False when there is no directory, or only a part of one, whose entries stay.
bool XpTiffTagReader::ReadEntries(XpTiffTagIFD& ifd, int64_t position, int64_t* next)
{
    ifd.offset = position;
    ifd.isCutOff = position + 2 >= m_size;
    std::array<unsigned char, 4> number;
    // Beyond the limits, not even the count is read: there may be millions of pointers, and a disk file reads
    // 64 KiB for each.
    if (ifd.isCutOff || m_bytesLeft < 0 || m_entriesLeft < 0 || !m_positions.insert(position).second ||
        !ReadAt(position, number.data(), 2))
        return false;
    const int64_t count = Number<uint16_t>(number.data());
    const int64_t readable = std::min({count, (m_size - position - 2) / entrySize, mostEntries});
    ifd.isCutOff = position + 2 + count * entrySize > m_size;
    m_bytesLeft -= readable * entrySize;
    m_entriesLeft -= readable + 1;
    if (m_bytesLeft < 0 || m_entriesLeft < 0)
        return false;
    std::vector<unsigned char> entries(size_t(readable * entrySize));
    if (readable && m_file->ReadExact(entries.data(), int64_t(entries.size())) != XpOK)
        return false;
    int64_t understood = 0;
    for (int64_t i = 0; i < readable; ++i) {
        const unsigned char* bytes = &entries[size_t(i * entrySize)];
        const Entry entry{Number<uint16_t>(bytes), Number<uint16_t>(bytes + 2), Number<uint32_t>(bytes + 4),
                          bytes + 8};
        understood += ReadEntry(ifd, entry);
    }
    if (readable < count || !XpTiffTagData::IsDirectory(understood, count))
        return false;
    if (next && ReadAt(position + 2 + count * entrySize, number.data(), 4)) {
        const uint32_t offset = Number<uint32_t>(number.data());
        *next = offset ? m_base + offset : 0;
    }
    return true;
}

// False for an entry that no reader can trust.
bool XpTiffTagReader::ReadEntry(XpTiffTagIFD& ifd, Entry entry)
{
    const int64_t valueSize = int64_t{entry.count} * XpGetTiffTypeSize(entry.type);
    if (XpGetTiffTypeSize(entry.type) == 0 || entry.type == XpTiffTagIFDs || m_base + valueSize > m_size)
        return false;
    if (entry.tag == tagStoredSettings && IsPointer(entry.tag, entry.type) && entry.count != 1)
        return true;
    const bool isPrivateData =
        entry.tag == tagDngPrivateData && entry.type == XpTiffTagByte && entry.count == 4;
    bool isDirectory = isPrivateData && m_kind == XpTiffTagKindRaw;
    if (entry.tag == tagMakerNote) {
        if (entry.count == 0)
            return true;
        isDirectory =
            m_kind == XpTiffTagKindRaw ||
            (m_kind != XpTiffTagKindKTF && ReadMakerNoteHeader(m_base + Number<uint32_t>(entry.value)));
    }
    if (isDirectory) {
        entry.type = XpTiffTagPointer;
        entry.count = 1;
    }
    // Layers show the picture as it was when they were made: no new file takes them over.
    if (entry.tag == tagLayers || int64_t{entry.count} * XpGetTiffTypeSize(entry.type) > largestValue)
        return true;
    std::unique_ptr<XpTiffTagData> data = ReadValues(ifd, entry);
    if (!data)
        return false;
    ifd.AddTag(std::move(data));
    return true;
}

std::optional<bool> XpTiffTagReader::ReadMakerNoteHeader(int64_t position)
{
    std::array<char, 12> header;
    if (!ReadAt(position, header.data(), header.size()))
        return std::nullopt;
    if (std::memcmp(header.data(), "QUOR DSC \0\0\0", 12) == 0)
        return false;
    if (std::memcmp(header.data(), "QUOR CAM \0\0\0", 12) == 0)
        return true;
    return std::nullopt;
}

std::unique_ptr<XpTiffTagData> XpTiffTagReader::ReadValues(XpTiffTagIFD& ifd, const Entry& entry)
try {
    const int64_t size = int64_t{entry.count} * XpGetTiffTypeSize(entry.type);
    const int64_t position =
        m_base + Number<uint32_t>(entry.value) + (ifd.hasRelativeOffsets ? ifd.offset - m_base : 0);
    if (size > 4 && position + size > m_size) {
        ifd.isCutOff = true;
        return nullptr;
    }
    m_bytesLeft -= size;
    if (m_bytesLeft < 0)
        return nullptr;
    auto data = std::make_unique<XpTiffTagData>(entry.tag, XpTiffTagType(entry.type), entry.count);
    unsigned char* values = data->GetRawData();
    if (size <= 4)
        std::copy_n(entry.value, size, values);
    else if (!ReadAt(position, values, size))
        return nullptr;
    if (entry.tag == tagMakerNote && size > 4)
        data->SetPlace(position - m_base);
    const bool isOtherOrder = m_isBigEndian != (std::endian::native == std::endian::big);
    const int64_t grain = data->GetGrain();
    for (int64_t i = 0; isOtherOrder && grain > 1 && i < size; i += grain)
        std::reverse(values + i, values + i + grain);
    if (!IsPointer(entry.tag, entry.type))
        return data;
    auto pointer = std::make_unique<XpTiffTagDataIFD>(entry.tag, entry.count);
    for (uint32_t i = 0; i < entry.count; ++i)
        reinterpret_cast<uint32_t*>(pointer->GetRawData())[i] = uint32_t(data->GetInteger(i));
    return pointer;
} catch (const std::bad_alloc&) {
    return nullptr;
}

void XpTiffTagReader::ReadSubIFDs(XpTiffTagIFD& ifd, int32_t depth)
{
    if (depth > deepest)
        return;
    for (int32_t i = 0; i < ifd.GetTagCount(); ++i) {
        if (ifd.GetTagAt(i)->GetType() != XpTiffTagIFDs)
            continue;
        auto& pointer = static_cast<XpTiffTagDataIFD&>(*ifd.GetTagAt(i));
        const uint16_t tag = pointer.GetTag();
        ReadSubIFDs(ifd, pointer, depth);
        if (pointer.GetIFDCount() > 0 || tag == tagMakerNote || XpTiffTagDataIFD::IsPointerTag(tag))
            continue;
        // Only the type of the tag said that there would be directories: it becomes one of plain numbers.
        auto numbers = std::make_unique<XpTiffTagData>(tag, XpTiffTagPointer, pointer.GetCount());
        std::copy_n(pointer.GetRawData(), pointer.GetRawDataSize(), numbers->GetRawData());
        ifd.AddTag(std::move(numbers));
    }
}

void XpTiffTagReader::ReadSubIFDs(const XpTiffTagIFD& parent, XpTiffTagDataIFD& pointer, int32_t depth)
{
    const uint16_t tag = pointer.GetTag();
    for (const uint32_t offset : pointer.GetValues<uint32_t>()) {
        int64_t position = m_base + offset;
        if (offset == 0)
            continue;
        if (position == parent.offset && tag != tagVersions)
            return;
        auto ifd = std::make_unique<XpTiffTagIFD>();
        if (tag == tagMakerNote) {
            const std::optional<bool> camHeader = ReadMakerNoteHeader(position);
            ifd->isMakerNote = true;
            ifd->hasCamHeader = camHeader.value_or(false);
            position += camHeader ? 12 : 0;
        } else if (tag == tagVersions) {
            position += parent.offset - m_base;
        }
        ifd->hasRelativeOffsets = tag == tagVersions || tag == tagStoredSettings;
        const bool isComplete = ReadEntries(*ifd, position, nullptr);
        if (isComplete)
            ReadSubIFDs(*ifd, depth + 1);
        if (isComplete || (tag == tagMakerNote && m_kind != XpTiffTagKindRaw))
            pointer.AddIFD(std::move(ifd));
    }
}
