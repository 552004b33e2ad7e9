#include "PictureHome.h"

#include "BfDocSummary.h"
#include "Camera.h"
#include "FirstGenerationFile.h"
#include "OpenImage.h"
#include "PictureFile.h"
#include "VmPlanar.h"
#include "VmRenderRequest.h"
#include "XpFile.h"
#include "XpPropertyList.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <string_view>

namespace {

namespace fs = std::filesystem;

constexpr const char* damaged = "Damaged"; // the names of incomplete files begin with this

std::unique_ptr<quor_velmic::IVmImage> OpenPicture(const std::string& path, bool maybeIncomplete = false)
{
    uint32_t type = 0;
    switch (BfGetFileKind(path.c_str())) {
    case BF_FILE_KIND_RAW:
        type = quor_velmic::VmImageTypePNX;
        break;
    case BF_FILE_KIND_JPEG:
        type = quor_velmic::VmImageTypeJPEG;
        break;
    case BF_FILE_KIND_TIFF:
        type = quor_velmic::VmImageTypeTIFF;
        break;
    default:
        return nullptr;
    }
    std::unique_ptr<quor_velmic::IVmImage> image;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file || quor_velmic::OpenImage(image, file.get(), type))
        return nullptr;
    const quor_velmic::error code = image->Load(file.get());
    const bool isLoaded = !code || (maybeIncomplete && code == quor_velmic::VmErrorIncomplete);
    return isLoaded ? std::move(image) : nullptr;
}

uint64_t GetSensorCode(quor_velmic::IVmImage& image)
{
    const quor_velmic::VmPlanar& plane = *image.GetSourcePlanar();
    uint64_t code = 0;
    for (int y = 0; y < plane.height; ++y) {
        const auto* const row = reinterpret_cast<const char*>(plane.GetRow(y));
        code = code * 31 + std::hash<std::string_view>()({row, size_t(plane.width) * 2});
    }
    return code;
}

bool IsTemporary(const fs::path& path)
{
    constexpr std::string_view endings[] = {".tmp", ".PNXtmp", "-journal", "-wal"};
    const std::string name = path.filename();
    return path.string().find("/luvara/tmp/") != std::string::npos ||
           std::ranges::any_of(endings, [&](std::string_view ending) { return name.ends_with(ending); });
}

bool IsLabelFile(const std::string& path)
{
    XpFile file;
    XpIniDict labels;
    if (file.Open(path.c_str(), XpOpenRead) != XpOK ||
        XpReadPropertyList(file, XpPropertyListKeys::Plain, labels) != XpOK)
        return false;
    return std::ranges::all_of(labels.GetKeys(), [&](const XpString& name) {
        const XpIniElement* const rate = labels.GetChild(name.GetView())->Find("Rate");
        xpint32 stars = -1;
        return rate && rate->GetValue(&stars) == XpOK && stars >= 0 && stars <= 5;
    });
}

// Damaged files keep their names, which alone tell that they are damaged.
std::string SwapNames(const fs::path& file, const fs::path& second, const fs::path& free)
{
    const auto isDamaged = [](const fs::path& path) { return path.filename().string().starts_with(damaged); };
    if (file == second || file.extension() != second.extension() || isDamaged(file) || isDamaged(second))
        return "uses no other program";
    fs::rename(file, free);
    fs::rename(second, file);
    fs::rename(free, second);
    return "swaps the names of " + file.string() + " and " + second.string();
}

} // namespace

PictureHome::PictureHome(const std::string& morePictures)
{
    constexpr std::pair<const char*, const char*> places[] = {
        {"HOME", "home"},
        {"XDG_RUNTIME_DIR", "run"},
        {"XDG_CONFIG_HOME", "config"},
        {"XDG_CACHE_HOME", "cache"},
        {"XDG_DATA_HOME", "data"},
        {"XDG_DATA_DIRS", "system"},
    };
    for (const auto& [variable, folder] : places)
        setenv(variable, m_folder / folder, 1);
    for (const char* name :
         {"home/Pictures/Empty", "home/Pictures/Sent", "run", "config", "cache", "data", "away"})
        fs::create_directories((m_folder / name).c_str());
    fs::permissions((m_folder / "run").c_str(), fs::perms::owner_all);
    // A program to send pictures to.
    m_folder.Write("system/applications/editor.desktop",
                   "[Desktop Entry]\nType=Application\nName=Editor\nExec=true %f\n"
                   "Categories=Graphics;RasterGraphics;\nMimeType=image/tiff;image/jpeg;\n");
    WritePictures();
    if (!morePictures.empty())
        CopyPictures(morePictures);
}

void PictureHome::Write(const std::string& name, const std::vector<uint8_t>& bytes)
{
    const std::string path = m_folder
                                 .Write(("home/Pictures/" + name).c_str(),
                                        {reinterpret_cast<const char*>(bytes.data()), bytes.size()})
                                 .c_str();
    if (name.starts_with(damaged))
        return;
    const std::unique_ptr<quor_velmic::IVmImage> image = OpenPicture(path);
    if (!image)
        throw std::runtime_error(name + " can't be opened");
    if (BfGetFileKind(path.c_str()) == BF_FILE_KIND_RAW)
        m_originals[GetSensorCode(*image)] = name;
}

void PictureHome::WritePictures()
{
    Shot shot;
    shot.width = 768;
    shot.height = 512;
    RawFile versions = Photograph(StillLife, shot);
    versions.AddVersion("As shot", "2024:09:21 17:42:08");
    versions.AddVersion("Bright", "2024:09:22 10:00:00").Set(0x8014, TagType::SLong, {600});
    Write("Versions.KT2", versions.Bytes());

    shot.quarterTurns = 1;
    shot.lens = {16, 35, 35, 45, true};
    shot.LookAt(0.22F, 0.05F, 1.45F);
    const std::vector<uint8_t> upright = Photograph(StillLife, shot).Bytes();
    Write("Upright.PNX", upright);
    Write("Damaged end.PNX", {upright.begin(), upright.begin() + ptrdiff_t(upright.size() / 2)});
    Write("Damaged.KT2", std::vector<uint8_t>(5000, 'x'));

    Shot older;
    older.SetCamera("ZOR-8K", 296, 0x3210, 0);
    older.width = 600;
    older.height = 400;
    older.style = "BW";
    Write("Older.KT2", Photograph(StillLife, older).Bytes());
    older.SetCamera("ZOR-3", 295, 0x3220, 1);
    older.iso = 1600;
    older.style = "Vivid";
    Write("Album/Lamp.KT2", Photograph(StillLife, older).Bytes());
    FirstGenerationFile first; // always has ten megapixels
    first.sensorData = EncodeScene([](int row, int column) { return 200 + (row + column) / 4; });
    Write("First generation.PNX", first.Bytes());

    const std::vector<uint8_t> picture = AsRgb8(StillLife, 900, 600);
    const std::vector<uint8_t> jpeg = EncodeJpeg(picture, 900, 600, 90);
    Write("Still life.JPG", jpeg);
    Write("Turned.jpg", EncodeJpeg(picture, 900, 600, 80, {.orientation = 6}));
    Write("Damaged.JPG", {jpeg.begin(), jpeg.begin() + 3000});
    Write("Still life.TIF", EncodeTiff(picture, 900, 600));
    Write("Album/Copy.JPG", jpeg);
    WriteLargePictures(picture, 900, 600);
    m_folder.Write("home/Pictures/Bright.lbx",
                   ("QMXLB:" + GetPictures() + "/Versions.KT2?Command=2&Version=1").GetView());
    m_folder.Write("away/Card/1.JPG", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
    m_folder.Write("away/Card/QMXLabelInfo.xml",
                   "<plist><dict><key>1.JPG</key><dict><key>Rate</key><integer>3</integer>"
                   "<key>Color</key><integer>4</integer></dict></dict></plist>");
}

// Pictures of a hundred megapixels show what takes long, and who keeps memory that nobody needs.
void PictureHome::WriteLargePictures(const std::vector<uint8_t>& small, int width, int height)
{
    constexpr int factor = 14;
    std::vector<uint8_t> large(small.size() * factor * factor);
    uint8_t* pixel = large.data();
    for (int y = 0; y < height * factor; ++y)
        for (int x = 0; x < width * factor; ++x)
            pixel = std::copy_n(&small[3 * size_t(y / factor * width + x / factor)], 3, pixel);
    Write("Large.JPG", EncodeJpeg(large, width * factor, height * factor, 80));
    const fs::path pictures = GetPictures().c_str();
    for (const char* name : {"Large too.JPG", "Album/Large.JPG"})
        fs::copy_file(pictures / "Large.JPG", pictures / name);
}

void PictureHome::CopyPictures(const std::string& folder)
{
    for (const auto& entry : fs::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        if (fs::exists(GetPictures().c_str() / fs::path(name)))
            continue;
        std::ifstream file(entry.path(), std::ios::binary);
        Write(name, {std::istreambuf_iterator<char>(file), {}});
    }
}

std::vector<std::string> PictureHome::ListFiles(const std::vector<std::string>& extensions) const
{
    std::set<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(GetPath().c_str()))
        if (entry.is_regular_file() && std::ranges::count(extensions, entry.path().extension().string()))
            files.insert(entry.path());
    return {files.begin(), files.end()};
}

std::vector<std::string> PictureHome::ListFolders() const
{
    std::set<std::string> folders = {GetPictures().c_str()};
    for (const auto& entry : fs::recursive_directory_iterator(GetPictures().c_str()))
        if (entry.is_directory())
            folders.insert(entry.path());
    return {folders.begin(), folders.end()};
}

std::string PictureHome::UseOtherProgram(const std::function<int(int)>& choose) const
{
    try {
        return choose(6) ? ChangeFile(choose) : MoveFolder(choose);
    } catch (const fs::filesystem_error& error) { // Luvara was faster
        return error.what();
    }
}

std::string PictureHome::ChangeFile(const std::function<int(int)>& choose) const
{
    const std::vector<std::string> files = ListFiles({".KT2", ".PNX", ".JPG", ".TIF"});
    if (files.empty())
        return "finds no picture";
    const fs::path file = files[size_t(choose(int(files.size())))];
    const fs::path other = file.parent_path() / (file.stem().string() + " " + std::to_string(choose(1000)) +
                                                 file.extension().string());
    const bool isOriginal = BfGetFileKind(file.c_str()) == BF_FILE_KIND_RAW;
    const int choice = choose(8);
    if (fs::exists(other) || (isOriginal && choice == 0))
        return "uses no other program";
    switch (choice) {
    case 0:
        fs::remove(file);
        return "removes " + file.string();
    case 1:
        fs::rename(file, other);
        return "renames " + file.string();
    case 2:
        fs::copy_file(file, other);
        return "copies " + file.string();
    case 3:
        return SwapNames(file, files[size_t(choose(int(files.size())))], other);
    case 4:
        fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::hours(choose(10000)));
        return "changes the date of " + file.string();
    case 5: {
        const fs::path part = file.parent_path() / (damaged + other.filename().string());
        fs::copy_file(file, part, fs::copy_options::overwrite_existing);
        fs::resize_file(part, fs::file_size(part) / 100 * unsigned(choose(100)));
        return "copies a part of " + file.string();
    }
    default:
        fs::copy_file(file, other);
        fs::rename(other, file);
        return "writes " + file.string() + " anew";
    }
}

// Takes a folder away, or brings one back, as with a card that is pulled out and comes back later.
std::string PictureHome::MoveFolder(const std::function<int(int)>& choose) const
{
    const fs::path away = (m_folder / "away").c_str();
    for (const auto& entry : fs::directory_iterator(away)) {
        const fs::path back = GetPictures().c_str() / entry.path().filename();
        if (!fs::exists(back))
            fs::rename(entry.path(), back);
        return "brings back " + back.string();
    }
    const std::vector<std::string> folders = ListFolders();
    const fs::path folder = folders[size_t(choose(int(folders.size())))];
    // Luvara couldn't remove its temporary files any more if the folder were taken away now.
    const bool isInUse = std::ranges::any_of(fs::recursive_directory_iterator(folder), IsTemporary);
    if (isInUse || folder == GetPictures().c_str())
        return "leaves the folders alone";
    fs::rename(folder, away / folder.filename());
    return "takes away " + folder.string();
}

// What is left of a first-generation file may also be saved elsewhere: these sensor data are no fault.
std::set<uint64_t> PictureHome::FindParts() const
{
    std::set<uint64_t> parts;
    for (const auto& entry : fs::recursive_directory_iterator(m_folder.GetPath().c_str())) {
        const std::string path = entry.path();
        if (!entry.path().filename().string().starts_with(damaged) ||
            BfGetFileKind(path.c_str()) != BF_FILE_KIND_RAW)
            continue;
        if (const std::unique_ptr<quor_velmic::IVmImage> image = OpenPicture(path, true))
            parts.insert(GetSensorCode(*image));
    }
    return parts;
}

std::string PictureHome::FindFault(const std::string& path, const std::set<uint64_t>& parts,
                                   std::set<uint64_t>* found) const
{
    const std::string name = fs::path(path).filename();
    if (IsTemporary(path))
        return " was left behind";
    if (name == "QMXLabelInfo.xml")
        return IsLabelFile(path) ? "" : " is no valid label file";
    const bfFileKind kind = BfGetFileKind(path.c_str());
    if (kind == BF_FILE_KIND_NONE || name.starts_with(damaged))
        return "";
    const std::unique_ptr<quor_velmic::IVmImage> image = OpenPicture(path);
    if (!image)
        return " can't be opened any more";
    if (kind != BF_FILE_KIND_RAW)
        return "";
    const uint64_t code = GetSensorCode(*image);
    found->insert(code);
    return m_originals.contains(code) || parts.contains(code) ? "" : " has other sensor data";
}

std::vector<std::string> PictureHome::FindFaults() const
{
    std::vector<std::string> faults;
    const std::set<uint64_t> parts = FindParts();
    std::set<uint64_t> found;
    for (const auto& entry : fs::recursive_directory_iterator(m_folder.GetPath().c_str()))
        if (entry.is_regular_file())
            if (const std::string fault = FindFault(entry.path(), parts, &found); !fault.empty())
                faults.push_back(entry.path().string() + fault);
    for (const auto& [code, name] : m_originals)
        if (!found.contains(code))
            faults.push_back(name + " is gone");
    return faults;
}
