#include "XpFile.h"

#include "ChildProcess.h"
#include "ScratchFolder.h"
#include "XpDateTime.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpFileTransfer.h"
#include "XpMemoryFile.h"
#include "XpStreamFile.h"
#include "XpTempFile.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <climits>
#include <cstdarg>
#include <cstring>
#include <fcntl.h>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

namespace {

// While this object lives, a folder behaves as one on a server that the desktop's file manager has opened:
// files can't be changed in place. A new one can only be read a moment after it was closed, and one that is
// too large is emptied without an error.
class DesktopServer
{
public:
    explicit DesktopServer(const XpString& folder) : m_folder(folder.c_str()) { s_server = this; }
    ~DesktopServer() { s_server = nullptr; }
    DesktopServer(const DesktopServer&) = delete;
    DesktopServer& operator=(const DesktopServer&) = delete;

    off_t largestFile = INT64_MAX;
    int appendError = EOPNOTSUPP; // EACCES for write-protected files
    bool sendsInOrder = false;    // as FTP servers do
    bool isComputerFull = false;

    static const DesktopServer* Get() { return s_server; }
    static bool IsRunning() { return s_server; }
    // Returns 0 if the file may be opened in this way, or else the error number.
    static int FindRefusal(const char* path, int flags)
    {
        return s_server && std::string_view(path).starts_with(s_server->m_folder)
                   ? s_server->Refuse(path, flags)
                   : 0;
    }
    static bool Has(int file)
    {
        const std::string link = "/proc/self/fd/" + std::to_string(file);
        std::array<char, PATH_MAX> path{};
        return s_server && readlink(link.c_str(), path.data(), path.size() - 1) > 0 &&
               std::string_view(path.data()).starts_with(s_server->m_folder);
    }
    static void Receive(int file)
    {
        struct stat status;
        if (Has(file) && fstat(file, &status) == 0 && status.st_size > s_server->largestFile)
            (void)ftruncate(file, 0);
    }

private:
    int Refuse(std::string_view path, int flags)
    {
        if ((flags & O_TMPFILE) == O_TMPFILE)
            return EOPNOTSUPP;
        if ((flags & O_ACCMODE) == O_RDONLY)
            return path.ends_with(".tmp") && m_lateOpenings-- > 0 ? ENOENT : 0;
        return flags & O_EXCL || !XpIsFile(XpString(path)) ? 0 : flags & O_APPEND ? appendError : EOPNOTSUPP;
    }

    static inline DesktopServer* s_server = nullptr;

    const std::string m_folder;
    std::atomic<int> m_lateOpenings = 2;
};

// What readers and writers may expect of a file wherever its bytes are.
class EveryFile : public testing::TestWithParam<const char*>
{
protected:
    EveryFile()
    {
        if (std::strcmp(GetParam(), "Memory") == 0)
            m_file = std::make_unique<XpMemoryFile>();
        else
            m_file = std::make_unique<XpFile>(m_folder / "numbers");
        if (std::strcmp(GetParam(), "Server") == 0) {
            m_folder.Write("numbers", "");
            m_server.emplace(m_folder.GetPath());
        }
        EXPECT_EQ(m_file->Open(XpOpenUpdate), XpOK);
    }

    ScratchFolder m_folder;
    std::optional<DesktopServer> m_server;
    std::unique_ptr<XpAbstractFile> m_file;
};
INSTANTIATE_TEST_SUITE_P(, EveryFile, testing::Values("Disk", "Memory", "Server"),
                         [](const auto& info) { return std::string(info.param); });

} // namespace

extern "C" int open(const char* path, int flags, ...)
{
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    errno = DesktopServer::FindRefusal(path, flags);
    return errno ? -1 : openat(AT_FDCWD, path, flags, mode);
}

extern "C" int close(int file)
{
    DesktopServer::Receive(file);
    return int(syscall(SYS_close, file));
}

extern "C" off_t lseek(int file, off_t offset, int from) noexcept
{
    errno = ESPIPE;
    return DesktopServer::Has(file) && DesktopServer::Get()->sendsInOrder
               ? -1
               : syscall(SYS_lseek, file, offset, from);
}

extern "C" ssize_t copy_file_range(int from, off64_t*, int to, off64_t*, size_t length, unsigned)
{
    errno = EINVAL;
    return DesktopServer::IsRunning() ? -1
                                      : syscall(SYS_copy_file_range, from, nullptr, to, nullptr, length, 0);
}

extern "C" int fallocate(int file, int mode, off_t offset, off_t length)
{
    errno = ENOSPC;
    return DesktopServer::IsRunning() && DesktopServer::Get()->isComputerFull
               ? -1
               : int(syscall(SYS_fallocate, file, mode, offset, length));
}

extern "C" int fchown(int file, uid_t user, gid_t group) noexcept
{
    errno = ENOSYS;
    return DesktopServer::IsRunning() ? -1 : fchownat(file, "", user, group, AT_EMPTY_PATH);
}

TEST_P(EveryFile, KeepsTheByteOrderThatWasGivenLast)
{
    const uint8_t bytes[] = {1, 2, 1, 2, 1, 2, 1, 2, 0, 0, 0, 0, 0, 0, 1, 0};
    ASSERT_EQ(m_file->Write(bytes, sizeof bytes), XpOK);
    ASSERT_EQ(m_file->Seek(0), XpOK);
    uint16_t value = 0;
    const int32_t orders[] = {XpByteOrderKeep, XpByteOrderLittleEndian, XpByteOrderKeep,
                              XpByteOrderBigEndian};
    const uint16_t expected[] = {258, 513, 513, 258};
    for (int i = 0; i < 4; ++i) {
        ASSERT_EQ(m_file->ReadUInt16(&value, orders[i]), XpOK);
        EXPECT_EQ(value, expected[i]) << i;
    }
    int64_t wide = 0;
    ASSERT_EQ(m_file->ReadInt64(&wide, XpByteOrderKeep), XpOK);
    EXPECT_EQ(wide, 256);

    EXPECT_EQ(m_file->SetByteOrder(0), XpErrGeneric);
    EXPECT_EQ(m_file->SetByteOrder(4), XpErrGeneric);
    ASSERT_EQ(m_file->WriteInt32(-2, XpByteOrderKeep), XpOK);
    ASSERT_EQ(m_file->Seek(-4, XpSeekFromEnd), XpOK);
    int8_t first = 0;
    ASSERT_EQ(m_file->ReadInt8(&first), XpOK);
    EXPECT_EQ(first, -1);
}

TEST_P(EveryFile, RefusesANumberThatTheFileCutsShort)
{
    ASSERT_EQ(m_file->Write("abc", 3), XpOK);
    ASSERT_EQ(m_file->Seek(1), XpOK);
    uint32_t value = 7;
    EXPECT_EQ(m_file->ReadUInt32(&value, XpByteOrderBigEndian), XpErrFileEndOfFile);
    EXPECT_EQ(value, 7u);
}

TEST_P(EveryFile, FillsGapsAndExtensionsWithZeros)
{
    ASSERT_EQ(m_file->Write("secret", 6), XpOK);
    ASSERT_EQ(m_file->SetLength(1), XpOK);
    ASSERT_EQ(m_file->SetLength(3), XpOK);
    ASSERT_EQ(m_file->Seek(5), XpOK);
    ASSERT_EQ(m_file->Write("x", 1), XpOK);
    EXPECT_EQ(m_file->GetSize(), 6);
    char content[6];
    ASSERT_EQ(m_file->Seek(0), XpOK);
    ASSERT_EQ(m_file->ReadExact(content, 6), XpOK);
    EXPECT_EQ(std::string(content, 6), std::string("s\0\0\0\0x", 6));
}

TEST_P(EveryFile, RefusesNegativePositionsAndLengths)
{
    ASSERT_EQ(m_file->Write("abcd", 4), XpOK);
    char buffer[4];
    EXPECT_EQ(m_file->Seek(-5, XpSeekFromHere), XpErrFileInvalidArg);
    EXPECT_EQ(m_file->Tell(), 4);
    EXPECT_EQ(m_file->Read(buffer, -1), XpErrFileInvalidArg);
    EXPECT_EQ(m_file->Write(buffer, -1), XpErrFileInvalidArg);
    EXPECT_EQ(m_file->SetLength(-1), XpErrFileInvalidArg);
    EXPECT_EQ(m_file->GetSize(), 4);
}

// Random transfers, cuts and moves, compared with a plain array of bytes.
TEST_P(EveryFile, AgreesWithPlainBytes)
{
    std::string expected;
    size_t position = 0;
    uint32_t state = 1;
    const auto random = [&state](uint32_t below) {
        state = state * 1664525 + 1013904223;
        return (state >> 8) % below;
    };
    std::string buffer;
    for (int step = 0; step < 4000; ++step) {
        const uint32_t length = 1 + random(random(8) == 0 ? 150000 : 300);
        switch (random(8)) {
        case 0:
            ASSERT_EQ(m_file->SetLength(random(200000)), XpOK);
            expected.resize(size_t(m_file->GetSize()));
            position = size_t(m_file->Tell());
            break;
        case 1:
        case 2:
            position = random(uint32_t(expected.size()) + 1000);
            ASSERT_EQ(m_file->Seek(int64_t(position)), XpOK);
            break;
        case 3:
        case 4:
        case 5:
            buffer.assign(length, char('a' + step % 26));
            ASSERT_EQ(m_file->Write(buffer.data(), length), XpOK);
            expected.resize(std::max(expected.size(), position + length));
            expected.replace(position, length, buffer);
            position += length;
            break;
        default:
            int64_t count = 0;
            buffer.assign(length, '?');
            (void)m_file->Read(buffer.data(), length, &count);
            const std::string rest = position < expected.size() ? expected.substr(position, length) : "";
            ASSERT_EQ(buffer.substr(0, size_t(count)), rest) << step;
            position += size_t(count);
        }
        ASSERT_EQ(m_file->Tell(), int64_t(position)) << step;
        ASSERT_EQ(m_file->GetSize(), int64_t(expected.size())) << step;
    }
    ASSERT_EQ(m_file->Close(), XpOK);
    if (std::strcmp(GetParam(), "Memory") != 0) {
        EXPECT_TRUE(ReadWholeFile(m_folder / "numbers") == expected);
    }
}

// A new file with all changes takes the place of the picture, which is whole at each moment.
TEST(XpFile, KeepsAllChangesOnAServerThatAllowsNone)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "old");
    ASSERT_EQ(chmod(picture, 0660), 0);
    const DesktopServer server(folder.GetPath());
    const auto change = [&](XpFile& file, int64_t position, const char* letter) {
        EXPECT_EQ(file.Open(picture, XpOpenUpdate), XpOK);
        EXPECT_EQ(file.Seek(position), XpOK);
        EXPECT_EQ(file.WriteFlush(letter, 1), XpOK);
    };
    XpFile first;
    change(first, 0, "1");
    std::jthread other([&] {
        XpFile second;
        change(second, 1, "2");
        EXPECT_EQ(second.Close(), XpOK);
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(ReadWholeFile(picture), "old");
    EXPECT_EQ(first.Close(), XpOK);
    other.join();
    EXPECT_EQ(ReadWholeFile(picture), "12d");
    EXPECT_EQ(folder.List(), "a.jpg ");
    struct stat status;
    ASSERT_EQ(stat(picture, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0660u);
}

TEST(XpTempFile, TakesTheNextFreeNumberAndGoesUnlessItIsUsed)
{
    const ScratchFolder folder;
    const XpString target = folder.Write("a.jpg", "old");
    folder.Write("tmp_0.tmp", "of another");
    ASSERT_EQ(symlink("nowhere", folder / "tmp_1.tmp"), 0);
    const DesktopServer server(folder.GetPath());
    for (const bool isUsed : {false, true}) {
        XpTempFile temporary;
        XpFile file;
        ASSERT_EQ(temporary.Create(folder.GetPath(), file, "tmp_%d.tmp"), XpOK);
        EXPECT_EQ(temporary.GetPath(), folder / "tmp_2.tmp");
        EXPECT_EQ(file.Write("new", 3), XpOK);
        EXPECT_EQ(file.Close(), XpOK);
        struct stat status;
        ASSERT_EQ(stat(temporary.GetPath(), &status), 0);
        EXPECT_EQ(status.st_mode & 0777, 0600u);
        EXPECT_TRUE(!isUsed || temporary.Replace(target) == XpOK);
    }
    EXPECT_EQ(folder.List(), "a.jpg tmp_0.tmp tmp_1.tmp ");
    EXPECT_EQ(ReadWholeFile(target), "new");
    XpTempFile temporary;
    XpFile file;
    EXPECT_NE(temporary.Create(folder / "missing", file, "tmp_%d.tmp"), XpOK);
}

TEST(XpFile, ChangesOnAServerWhatMayBeChanged)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "old");
    DesktopServer server(folder.GetPath());
    const auto change = [&] {
        XpFile file;
        const XpResult opened = file.Open(picture, XpOpenUpdate);
        return opened != XpOK                 ? opened
               : file.Write("new", 3) == XpOK ? file.Close()
                                              : XpResult(XpErrFileWrite);
    };
    server.appendError = EACCES;
    EXPECT_FALSE(XpCanUpdateFile(picture));
    EXPECT_EQ(change(), XpErrFileAccessDenied);
    EXPECT_EQ(ReadWholeFile(picture), "old");
    server.appendError = EOPNOTSUPP;
    server.isComputerFull = true;
    EXPECT_TRUE(XpCanUpdateFile(picture));
    EXPECT_EQ(change(), XpOK);
    EXPECT_EQ(ReadWholeFile(picture), "new");
}

TEST(XpFile, ReadsInAnyOrderWhatIsSentFromStartToEnd)
{
    const ScratchFolder folder;
    const ScratchFolder computer;
    const XpString picture = folder.Write("a.jpg", "picture");
    DesktopServer server(folder.GetPath());
    server.sendsInOrder = true;
    XpFile file;
    ASSERT_EQ(file.Open(picture, XpOpenRead), XpOK);
    const std::unique_ptr<FILE, int (*)(FILE*)> stream(XpOpenStream(picture), fclose);
    ASSERT_TRUE(stream);
    for (const int position : {4, 1}) {
        std::array<char, 2> letters{};
        EXPECT_EQ(file.Seek(position), XpOK);
        EXPECT_EQ(file.ReadExact(letters.data(), 2), XpOK);
        EXPECT_EQ(std::string(letters.data(), 2), std::string("picture").substr(size_t(position), 2));
        EXPECT_EQ(XpReadStreamFile(stream.get(), position, letters.data(), 2), XpOK);
        EXPECT_EQ(std::string(letters.data(), 2), std::string("picture").substr(size_t(position), 2));
    }
    EXPECT_EQ(XpCopyPath(picture, computer / "a.jpg"), XpOK);
    EXPECT_EQ(ReadWholeFile(computer / "a.jpg"), "picture");
}

// Such a server may need minutes for a large picture. Meanwhile, other programs can rename or replace it.
TEST(XpFile, LeavesAnotherPictureThatGotTheNameOnSuchAServer)
{
    const ScratchFolder folder;
    const XpString picture = folder.Write("a.jpg", "old");
    const DesktopServer server(folder.GetPath());
    XpFile file;
    ASSERT_EQ(file.Open(picture, XpOpenUpdate), XpOK);
    ASSERT_EQ(file.Write("1", 1), XpOK);
    ASSERT_EQ(std::rename(picture, folder / "b.jpg"), 0);
    EXPECT_NE(file.Close(), XpOK);
    EXPECT_EQ(folder.List(), "b.jpg ");

    ASSERT_EQ(file.Open(folder / "b.jpg", XpOpenUpdate), XpOK);
    ASSERT_EQ(file.Write("1", 1), XpOK);
    ASSERT_EQ(XpWriteWholeFile(folder / "b.jpg", "another"), XpOK);
    EXPECT_NE(file.Close(), XpOK);
    EXPECT_EQ(ReadWholeFile(folder / "b.jpg"), "another");
}

TEST(XpFile, LosesNothingToAServerThatRefusesANewFile)
{
    const ScratchFolder folder;
    const ScratchFolder computer;
    const XpString picture = folder.Write("a.jpg", "old");
    const XpString larger = computer.Write("b.jpg", "larger");
    DesktopServer server(folder.GetPath());
    server.largestFile = 5;
    const struct
    {
        const char* name;
        std::function<XpResult()> write;
    } cases[] = {
        {"replace", [&] { return XpWriteWholeFile(picture, "larger"); }},
        {"change",
         [&] {
             XpFile file;
             EXPECT_EQ(file.Open(picture, XpOpenUpdate), XpOK);
             EXPECT_EQ(file.Write("larger", 6), XpOK);
             return file.Close();
         }},
        {"copy", [&] { return XpCopyPath(larger, folder / "b.jpg"); }},
        {"copy over", [&] { return XpCopyFile(larger, folder / "b.jpg", true); }},
    };
    for (const auto& c : cases) {
        EXPECT_NE(c.write(), XpOK) << c.name;
        EXPECT_EQ(folder.List(), "a.jpg ") << c.name;
        EXPECT_EQ(ReadWholeFile(picture), "old") << c.name;
    }
    EXPECT_EQ(XpWriteWholeFile(picture, "small"), XpOK);
    EXPECT_EQ(ReadWholeFile(picture), "small");
}

TEST(XpFile, NamesWhatPreventsOpening)
{
    const ScratchFolder folder;
    const struct
    {
        const char* name;
        int32_t flags;
        XpResult expected;
    } cases[] = {
        {"missing", XpOpenChange, XpErrFileNotFound},
        {"missing", XpOpenRead, XpErrFileNotFound},
        {"no/file", XpOpenChange, XpErrFileNotFound},
        {"no/file", XpOpenWrite, XpErrFileWrite},
        {"no/file", XpOpenUpdate, XpErrFileWrite},
        {"missing", 0, XpErrFileInvalidArg},
        {"missing", XpOpenText, XpErrFileInvalidArg},
        {"", XpOpenUpdate, XpErrFileNotOpen},
        {"new", XpOpenUpdate, XpOK},
    };
    for (const auto& row : cases) {
        XpFile file;
        EXPECT_EQ(file.Open(folder / row.name, row.flags), row.expected) << row.name << row.flags;
    }
    XpFile file(folder / "new");
    EXPECT_EQ(file.GetSize(), 0);
    EXPECT_EQ(file.Open(XpOpenRead), XpOK);
    EXPECT_EQ(file.Open(XpOpenRead), XpErrFileAlreadyOpen);
    EXPECT_EQ(file.Write("x", 1), XpErrFileAccessDenied);
    EXPECT_EQ(file.Close(), XpOK);
    EXPECT_EQ(file.Close(), XpErrFileNotOpenOnClose);
    char written = 0;
    EXPECT_EQ(file.Open(XpOpenWrite), XpOK);
    EXPECT_EQ(file.Write("x", 1), XpOK);
    EXPECT_EQ(file.Seek(0), XpOK);
    EXPECT_EQ(file.Read(&written, 1), XpErrFileAccessDenied);
    EXPECT_EQ(file.Close(), XpOK);
    XpDateTime time;
    EXPECT_EQ(XpFile(folder / "missing").GetFileTime(nullptr, &time, nullptr), XpErrFileNotFound);
    EXPECT_EQ(XpFile(folder / "missing").GetSize(), -1);
}

TEST(XpFile, ReachesBeyondFourGigabytes)
{
    const ScratchFolder folder;
    const int64_t far = int64_t(5) << 30;
    XpFile file;
    ASSERT_EQ(file.Open(folder / "panorama", XpOpenUpdate), XpOK);
    ASSERT_EQ(file.Seek(far), XpOK);
    ASSERT_EQ(file.WriteUInt32(42, XpByteOrderBigEndian), XpOK);
    EXPECT_EQ(file.GetSize(), far + 4);
    uint32_t value = 0;
    ASSERT_EQ(file.Seek(-4, XpSeekFromEnd), XpOK);
    ASSERT_EQ(file.ReadUInt32(&value, XpByteOrderKeep), XpOK);
    EXPECT_EQ(value, 42u);
    EXPECT_EQ(file.Tell(), far + 4);
    EXPECT_EQ(file.Close(), XpOK);
}

TEST(XpFile, TellsOfAFullDiskAtTheLatestWhenClosed)
{
    const ScratchFolder folder;
    const auto writeInto = [&](int64_t space, int64_t length) {
        return ChildProcess([&, space, length] {
                   ChildProcess::LimitFileSize(space);
                   XpFile file;
                   const std::string content(size_t(length), 'x');
                   if (file.Open(folder / "export", XpOpenWrite) != XpOK)
                       return -2;
                   const XpResult written = file.Write(content.data(), length);
                   const XpResult closed = file.Close();
                   if (file.SetLength(0) != XpOK) // to give the space back
                       return -3;
                   return written != XpOK ? int(written) : int(closed);
               })
            .Wait();
    };
    EXPECT_EQ(writeInto(1000, 1000), XpOK);
    EXPECT_EQ(writeInto(1000, 1001), XpErrFile); // held back until the file is closed
    EXPECT_EQ(writeInto(1000, 200000), XpErrFileWrite);
}

TEST(XpMemoryFile, GrowsInWholeBlocks)
{
    EXPECT_EQ(XpMemoryFile::ceilMemSize(0), 65536);
    EXPECT_EQ(XpMemoryFile::ceilMemSize(65535), 65536);
    EXPECT_EQ(XpMemoryFile::ceilMemSize(65536), 131072);
    XpMemoryFile file;
    EXPECT_EQ(file.SetLength(0), XpErrFileNotOpen);
    EXPECT_EQ(file.Open(XpOpenWrite), XpOK);
    ASSERT_EQ(file.Seek(INT64_MAX - 5), XpOK);
    EXPECT_EQ(file.Write("0123456789", 10), XpErrFileDiskFull);
    EXPECT_EQ(file.GetSize(), 0);
}

TEST(XpMemoryFile, ReadsWhatIsThereAndFailsOnlyAtTheEnd)
{
    char block[] = "0123456789";
    XpMemoryFile file(block, 10, false);
    char buffer[20];
    int64_t count = -1;
    EXPECT_EQ(file.Read(buffer, 20, &count), XpOK);
    EXPECT_EQ(count, 10);
    EXPECT_EQ(file.Read(buffer, 20, &count), XpErrFileEndOfFile);
    EXPECT_EQ(count, 0);
}

TEST(XpMemoryFile, LeavesABlockOfTheCallersAloneWhenItGrows)
{
    char block[] = "0123456789";
    XpMemoryFile file(block, 10, false);
    ASSERT_EQ(file.Write("ab", 2), XpOK);
    EXPECT_STREQ(block, "ab23456789");
    ASSERT_EQ(file.Seek(8), XpOK);
    ASSERT_EQ(file.Write("wxyz", 4), XpOK);
    EXPECT_STREQ(block, "ab23456789");
    EXPECT_EQ(std::string(file.GetBuffer(), size_t(file.GetSize())), "ab234567wxyz");
    EXPECT_EQ(file.Detach(), nullptr);

    ASSERT_EQ(file.Attach(block, 10, false), XpOK);
    EXPECT_EQ(file.Detach(), block);
    EXPECT_EQ(file.GetSize(), 0);
}
