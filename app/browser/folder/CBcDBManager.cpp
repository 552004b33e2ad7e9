#include "CBcDBManager.h"

#include "BcSQLite3DB.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "ListFolderFiles.h"
#include "XpDir.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpLocale.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"
#include "XpTempFile.h"

#include <array>
#include <charconv>
#include <filesystem>
#include <map>
#include <openssl/evp.h>

namespace {

// Enough for about 750,000 pictures in large folders, or for 8,000 small folders.
constexpr uintmax_t mostCacheBytes = 128 << 20;

constexpr const char* createTables =
    " CREATE TABLE ImageInfo("
    " RecordID INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL,"
    " FileName VARCHAR, FileType VARCHAR(10),  ImageSize VARCHAR(100), "
    " CreationTime VARCHAR(50),  ModificationTime VARCHAR(50),"
    " ModelName VARCHAR(50), LensName VARCHAR(50),"
    " ShutterSpeed VARCHAR(50),  Aperture VARCHAR(50),  ExposureBias VARCHAR(50), "
    " ISOSpeedRatings VARCHAR(50), Rating VARCHAR(10), ChangeTime VARCHAR(20));"
    " CREATE TABLE DirectoryInfo("
    " RecordID INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL,"
    " DirectoryName VARCHAR, NumberOfFiles VARCHAR(10), "
    " CreationTime VARCHAR(50),  ModificationTime VARCHAR(50), LastAccessTime VARCHAR(50), Identity VARCHAR)";
constexpr const char* insertFolder =
    "INSERT INTO DirectoryInfo (DirectoryName, NumberOfFiles, CreationTime, ModificationTime, LastAccessTime,"
    " Identity) VALUES (?, ?, ?, ?, ?, ?)";
constexpr const char* insertPicture =
    "INSERT INTO ImageInfo (FileName, FileType, ImageSize, CreationTime, ModificationTime,"
    " ModelName, LensName, ShutterSpeed, Aperture, ExposureBias, ISOSpeedRatings, Rating, ChangeTime)"
    " VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)";
constexpr const char* selectPictures =
    "SELECT FileName, FileType, ImageSize, CreationTime, ModificationTime,"
    " ModelName, LensName, ShutterSpeed, Aperture, ExposureBias, ISOSpeedRatings, Rating, ChangeTime"
    " FROM ImageInfo";

// The names of the properties in the columns after FileName.
constexpr std::array<std::string_view, 12> propertyNames = {
    "File type",     "Image size", "Date taken",    "Date modified",    "Model Name", "Lens Name",
    "Shutter Speed", "Aperture",   "Exposure bias", "ISO speed rating", "Rating",     "Change time"};

using KnownPictures = std::map<XpString, XpSharedPtr<const BcProperties>>;

XpString HashText(const XpString& text)
{
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned length = 0;
    XpString hash;
    if (EVP_Digest(text.c_str(), size_t(text.GetLength()), digest.data(), &length, EVP_md5(), nullptr))
        for (unsigned i = 0; i < length; ++i)
            hash.AppendFormat("%02x", digest[i]);
    return hash;
}

// A link or pipe with the name of a cache file isn't from this program: it is neither read nor replaced, and
// neither is what a link leads to.
bool IsLinkOrPipe(const XpString& path)
{
    return XpIsLink(path) || XpIsPipeOrDevice(path);
}

// Returns another text when what is remembered isn't true any more: another folder may have come to the path,
// with pictures of the same names, or the user may have changed the form of numbers.
XpString GetIdentity(const XpString& folder)
{
    return XpGetFolderIdentity(folder) + " " + XpGetLocale().decimalSeparator;
}

// Returns the remembered properties of the folder's pictures, and since when they are known.
KnownPictures ReadCache(const XpString& folder, XpDateTime* knownAt)
{
    KnownPictures known;
    const XpString path = CBcDBManager::GetDBFileName(folder);
    BcSQLite3DB db;
    if (path.IsEmpty() || !XpIsFile(path) || IsLinkOrPipe(path) || db.Open(path) != 0)
        return known;
    BcSQLite3Statement identity(db, "SELECT Identity FROM DirectoryInfo");
    if (!identity.Next() || identity.GetText(0) != GetIdentity(folder).GetView())
        return known;
    BcSQLite3Statement version(db, "PRAGMA user_version");
    if (!version.Next())
        return known;
    int32_t seconds = 0; // as SQLite keeps it, negative from 2038 on
    const std::string_view text = version.GetText(0);
    (void)std::from_chars(text.begin(), text.end(), seconds);
    *knownAt = XpDateTime(time_t(uint32_t(seconds)));
    if (XpDateTime::GetCurrentTime() < *knownAt)
        return known; // the clock was set back: changes would look older than they are

    // Most pictures have the camera and the lens of the one before. These texts are shared.
    std::array<XpString, propertyNames.size()> texts;
    BcSQLite3Statement pictures(db, selectPictures);
    while (pictures.Next()) {
        const XpString picture(pictures.GetText(0));
        if (pictures.GetText(1).empty())
            continue; // only listed, not read
        auto properties = std::make_shared<BcProperties>();
        properties->Reserve(texts.size() + 1);
        properties->Add("File name", XpGetFileName(picture));
        for (size_t i = 0; i < texts.size(); ++i) {
            if (const std::string_view cell = pictures.GetText(int(i) + 1); cell != texts[i].GetView())
                texts[i] = XpString(cell);
            properties->Add(propertyNames[i], texts[i]);
        }
        known.emplace(picture, std::move(properties));
    }
    return known;
}

bool FillCache(BcSQLite3DB& db, const BcFolderContent& content)
{
    XpDateTime creation, modification, access;
    if (XpDir(content.folder).GetFileTime(&creation, &modification, &access) != XpOK)
        return false;
    XpString count, setKnownAt;
    count.Format("%d", int(content.pictures.size()));
    setKnownAt.Format("PRAGMA user_version = %d", int(uint32_t(content.knownAt.ToTime_t())));
    (void)db.Exec(createTables);
    (void)db.Exec(setKnownAt);
    (void)db.Exec("BEGIN");

    BcSQLite3Statement folder(db, insertFolder);
    int parameter = 1;
    for (const XpString& text :
         {content.folder, count, creation.GetLocaleString(), modification.GetLocaleString(),
          access.GetLocaleString(), GetIdentity(content.folder)})
        folder.Bind(parameter++, text);
    if (!folder.Run())
        return false;

    const BcProperties nothing;
    BcSQLite3Statement insert(db, insertPicture);
    for (const BcFolderContent::Picture& picture : content.pictures) {
        const BcProperties& properties = picture.properties ? *picture.properties : nothing;
        insert.Bind(1, picture.path);
        for (size_t i = 0; i < propertyNames.size(); ++i) {
            const auto found = properties.find(propertyNames[i]);
            insert.Bind(int(i) + 2, found != properties.end() ? found->second : XpString());
        }
        if (!insert.Run())
            return false;
    }
    return db.Exec("COMMIT") >= 0;
}

} // namespace

XpString CBcDBManager::GetCacheFolder()
{
    const XpString application = BfGetString("Strings/ApplicationName");
    XpString folder = XpGetSpecialFolder(XpSpecialFolderPreferences, false);
    if (application.IsEmpty() || folder.IsEmpty())
        return {};
    for (const char* name : {"Quor Corporation", application.c_str(), "4.0", "qmxdb"})
        folder = XpJoinPath(folder, name);
    (void)XpMakeDirectories(folder); // the next line tells whether the folder is there
    return XpIsDirectory(folder) ? folder : XpString();
}

XpString CBcDBManager::GetDBFileName(const XpString& folder)
{
    const XpString place = GetCacheFolder();
    return place.IsEmpty() ? place : XpJoinPath(place, HashText(folder) + ".qmxdb");
}

BcFolderContent CBcDBManager::ReadFolder(const XpString& folder)
{
    BcFolderContent content;
    content.folder = folder;
    content.folderMark = XpGetFolderMark(folder);
    content.watch = std::make_shared<XpFolderWatch>(folder);
    const auto paths = ListFolderFiles(folder);
    content.isReadable = paths.has_value();
    if (!paths)
        return content;
    // The dates on a memory card don't tell reliably that a file has changed.
    KnownPictures known;
    if (!paths->empty() && !XpIsFatVolume(folder))
        known = ReadCache(folder, &content.knownAt);
    for (const XpString& path : *paths) {
        const auto found = known.find(path);
        content.pictures.push_back({path, found != known.end() ? found->second : nullptr});
    }
    return content;
}

void CBcDBManager::ForgetOldFolders(uintmax_t mostBytes)
{
    namespace fs = std::filesystem;
    struct File
    {
        fs::path path;
        uintmax_t size;
    };
    std::multimap<fs::file_time_type, File> files; // the oldest is the first
    uintmax_t bytes = 0;
    std::error_code error;
    for (fs::directory_iterator file(GetCacheFolder().c_str(), error); !error && file != fs::end(file);
         file.increment(error)) {
        std::error_code isGone;
        const auto written = file->last_write_time(isGone);
        const uintmax_t size = file->file_size(isGone);
        if (isGone)
            continue;
        files.emplace(written, File{file->path(), size});
        bytes += size;
    }
    for (const auto& [written, file] : files) {
        if (bytes <= mostBytes)
            return;
        fs::remove(file.path, error);
        bytes -= file.size;
    }
}

bool CBcDBManager::WriteFolder(const BcFolderContent& content)
{
    const XpString target = GetDBFileName(content.folder);
    const bool isOtherCard = !(XpGetFolderMark(content.folder) == content.folderMark); // by now
    if (target.IsEmpty() || IsLinkOrPipe(target) || isOtherCard)
        return false;
    if (content.pictures.empty())
        return XpUnlink(target) == XpOK;
    BcSQLite3DB db;
    if (db.OpenInMemory() != 0 || !FillCache(db, content))
        return false;
    const std::string file = db.GetFileContent();
    return !file.empty() && XpWriteWholeFile(target, file) == XpOK;
}

void CBcDBManager::Open(const XpString& folder)
{
    m_opening.Start([folder](const std::stop_token& stop) {
        const XpSharedPtr<const BcFolderContent> content =
            std::make_shared<const BcFolderContent>(ReadFolder(folder));
        if (!stop.stop_requested())
            BfPostNotification(std::make_shared<BfThumbnailNotification>(
                nullptr, BF_NOTIFY_BROWSER_DATABASE_READY, BfMakeData(content), true, false));
    });
}

void CBcDBManager::Save(XpSharedPtr<const BcFolderContent> content)
{
    m_saving.Start([content = std::move(content)](const std::stop_token&) {
        if (WriteFolder(*content))
            ForgetOldFolders(mostCacheBytes);
    });
}
