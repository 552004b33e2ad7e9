#include "BcPreviewCache.h"

#include "CameraPictures.h"
#include "ScratchFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

namespace {

namespace fs = std::filesystem;

class PreviewCache : public testing::Test
{
protected:
    PreviewCache()
    {
        setenv("XDG_CACHE_HOME", m_home.GetPath(), 1);
        setenv("XDG_RUNTIME_DIR", m_home.GetPath(), 1);
    }

    static XpSize SizeOf(const XpSharedPtr<const BcPreview>& preview)
    {
        return preview ? XpSize{preview->pixmap->width, preview->pixmap->height} : XpSize();
    }

    const ScratchFolder m_home;
    const ScratchFolder m_folder;
};

using PreviewCacheThreads = PreviewCache;

} // namespace

TEST_F(PreviewCache, GivesWhatIsQuickAndThenWhatIsSharp)
{
    struct Case
    {
        const char* name;
        std::string content;
        XpSize quick, sharp;
    };
    const Case cases[] = {
        {"a.JPG", MakeJpeg(600, 400), {160, 106}, {408, 272}},
        {"turned.JPG", MakeJpeg(600, 400, 6), {106, 160}, {216, 324}},
        {"bare.JPG", MakeJpeg(600, 400, 1, false), {408, 272}, {408, 272}},
        {"raw.PNX", MakeRaw(), {160, 120}, {320, 240}},
        {"broken.JPG", "no picture", {}, {}},
        {"text.txt", "no picture", {}, {}},
        {"missing.JPG", "", {}, {}},
    };
    BcPreviewCache cache;
    for (const Case& c : cases) {
        const XpString path = c.content.empty() ? m_folder / c.name : m_folder.Write(c.name, c.content);
        const XpSharedPtr<const BcPreview> quick = cache.GetPreview(path);
        EXPECT_EQ(SizeOf(quick), c.quick) << c.name;
        const XpSharedPtr<const BcPreview> sharp = cache.GetPreview(path);
        EXPECT_EQ(SizeOf(sharp), c.sharp) << c.name;
        EXPECT_TRUE(!sharp || sharp->isSharp) << c.name;
        EXPECT_EQ(cache.GetPreview(path), sharp) << c.name;
    }
}

TEST_F(PreviewCache, ReadsAgainWhatHasChanged)
{
    const XpString path = m_folder.Write("a.JPG", MakeJpeg(600, 400, 1, false));
    BcPreviewCache cache;
    const XpSharedPtr<const BcPreview> first = cache.GetPreview(path);
    m_folder.Write("a.JPG", MakeJpeg(400, 600, 1, false));
    EXPECT_EQ(SizeOf(cache.GetPreview(path)), (XpSize{216, 324}));
    cache.Outdate(path); // also when neither time nor size tell of it
    EXPECT_NE(cache.GetPreview(path), cache.GetPreview(m_folder.Write("b.JPG", MakeJpeg(9, 9))));
    const XpSharedPtr<const BcPreview> last = cache.GetPreview(path);
    fs::remove(path.c_str());
    EXPECT_EQ(cache.GetPreview(path), last) << "the card was pulled out";
    m_folder.Write("a.JPG", "no picture");
    EXPECT_EQ(cache.GetPreview(path), nullptr);
}

TEST_F(PreviewCache, MakesNobodyWaitForASharperPicture)
{
    const XpString path = m_folder.Write("a.JPG", MakeJpeg(600, 400));
    const std::stop_token stop;
    BcPreviewCache cache;
    const XpSharedPtr<const BcPreview> quick = cache.GetPreview(path);
    EXPECT_EQ(cache.GetQuickPicture(path, stop), quick->pixmap);
    const XpSharedPtr<const BcPreview> sharp = cache.GetPreview(path);
    EXPECT_EQ(cache.GetQuickPicture(path, stop), sharp->pixmap);
    cache.Outdate(path);
    EXPECT_EQ(cache.GetQuickPicture(path, stop)->width, 160);
    m_folder.Write("a.JPG", MakeJpeg(400, 600, 1, false));
    EXPECT_EQ(cache.GetQuickPicture(path, stop)->width, 216);
}

TEST_F(PreviewCache, TellsMemoryCardsApart)
{
    const std::string picture = MakeJpeg(600, 400);
    const XpString path = m_folder.Write("card/a.JPG", picture);
    fs::last_write_time(m_folder.Write("other card/a.JPG", picture).c_str(),
                        fs::last_write_time(path.c_str()));
    BcPreviewCache cache;
    const XpSharedPtr<const BcPreview> first = cache.GetPreview(path);
    m_folder.SwapFolders("card", "other card");
    const XpSharedPtr<const BcPreview> other = cache.GetPreview(path);
    EXPECT_NE(other, first);
    EXPECT_FALSE(other->isSharp) << "it was read anew";
}

TEST_F(PreviewCache, KeepsApartFromOtherPrograms)
{
    const ScratchFolder& home = m_home;
    const fs::path folder = (home / "luvara/tmp/Cache").c_str();
    home.Write("luvara/tmp/Cache/1/7.jpg", "left by a crash");
    home.Write("luvara/tmp/Cache/2/7.jpg", "by another one");
    home.Write("luvara/tmp/Cache/1/notes.txt", "not ours");
    XpPixmapNSImageRGBA8 small, large;
    ASSERT_EQ(small.Create(8, 8), XpOK);
    ASSERT_EQ(large.Create(9, 9), XpOK);
    {
        BcSwapFolder one, other;
        ASSERT_TRUE(one.Open());
        EXPECT_GT(one.Write(7, small), 0);
        setenv("XDG_RUNTIME_DIR", m_folder.GetPath(), 1); // the other one runs on another computer
        ASSERT_TRUE(other.Open());
        EXPECT_GT(other.Write(7, large), 0);
        ASSERT_TRUE(one.Read(7));
        EXPECT_EQ(one.Read(7)->width, 8);
        EXPECT_EQ(other.Read(7)->width, 9);
        other.Remove(7);
        EXPECT_EQ(other.Read(7), nullptr);
    }
    EXPECT_TRUE(fs::exists(folder / "1/notes.txt"));
    EXPECT_FALSE(fs::exists(folder / "1/7.jpg"));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.parent_path()), {}), 1) << "no lock stays";
}

// Without their files, only those pictures come back that lie in memory or on the disk.
TEST_F(PreviewCacheThreads, KeepWithinTheLimits)
{
    constexpr int count = 40;
    constexpr int inMemory = 16;
    const std::string jpeg = MakeJpeg(408, 272, 1, false);
    struct Case
    {
        const char* name;
        bool hasDisk;
        int64_t swapLimit;
        int least, most;
    };
    const Case cases[] = {
        {"all on the disk", true, int64_t{1} << 30, count, count},
        {"small swap folder", true, 0, inMemory - 2, inMemory},
        {"no disk", false, 1, inMemory - 2, inMemory},
    };
    for (const Case& c : cases) {
        if (!c.hasDisk)
            setenv("XDG_CACHE_HOME", m_home.Write("file", ""), 1);
        BcPreviewCache cache(int64_t{408} * 272 * 4 * inMemory, c.swapLimit);
        std::map<uint32_t, XpWeakPtr<const BcPreview>> previews;
        const auto isWithinLimit = [&] {
            return std::ranges::count_if(previews, [](const auto& each) { return !each.second.expired(); }) <=
                   inMemory;
        };
        const auto load = [&](const XpString& path) {
            const XpSharedPtr<const BcPreview> preview = cache.GetPreview(path);
            if (preview)
                previews[preview->id] = preview;
            EXPECT_TRUE(WaitFor(isWithinLimit)) << c.name;
            return preview != nullptr;
        };
        std::vector<XpString> paths;
        for (int i = 0; i < count; ++i) {
            XpString name;
            name.Format("%d.JPG", i);
            paths.push_back(m_folder.Write(name, jpeg));
        }
        const XpSharedPtr<const BcPreview> held = cache.GetPreview(paths.front());
        for (const XpString& path : paths)
            EXPECT_TRUE(load(path)) << c.name;
        EXPECT_EQ(cache.GetPreview(paths.front()), held) << c.name;

        for (const XpString& path : paths)
            fs::remove(path.c_str());
        const auto found = std::ranges::count_if(paths, load);
        EXPECT_GE(found, c.least) << c.name;
        EXPECT_LE(found, c.most) << c.name;
    }
}

// Another computer with the same home may delete the previews, when the server doesn't tell it that they are
// still needed.
TEST_F(PreviewCacheThreads, MakeAnewWhatHasGoneFromTheDisk)
{
    const fs::path swapFolder = (m_home / "luvara/tmp/Cache").c_str();
    const auto isSwapped = [&] {
        return std::ranges::any_of(fs::recursive_directory_iterator(swapFolder),
                                   [](const auto& entry) { return entry.path().extension() == ".jpg"; });
    };
    const XpString path = m_folder.Write("a.JPG", MakeJpeg(600, 400, 1, false));
    BcPreviewCache cache(int64_t{408} * 272 * 4); // has room for this one alone
    ASSERT_TRUE(WaitFor([&] { return fs::exists(swapFolder) && !fs::is_empty(swapFolder); }));
    (void)cache.GetPreview(path);
    ASSERT_TRUE(WaitFor([&] {
        (void)cache.GetPreview(m_folder.Write("b.JPG", MakeJpeg(408, 30, 1, false)));
        return isSwapped();
    }));
    fs::remove_all(swapFolder);
    EXPECT_EQ(SizeOf(cache.GetPreview(path)), (XpSize{408, 272}));
}

TEST_F(PreviewCacheThreads, ManyMayAskForTheSameFiles)
{
    std::vector<XpString> paths;
    for (const char* name : {"a.JPG", "b.JPG", "c.JPG", "d.JPG", "e.JPG", "f.JPG"})
        paths.push_back(m_folder.Write(name, MakeJpeg(60, 40, 1, *name % 2)));
    paths.push_back(m_folder.Write("broken.JPG", "no picture"));
    BcPreviewCache cache(int64_t{408} * 272 * 4 * 3, 4000);
    std::atomic<int> wrongCount = 0;
    std::vector<std::jthread> threads;
    for (size_t thread = 0; thread < 4; ++thread)
        threads.emplace_back([&, thread] {
            for (size_t i = 0; i < 20; ++i) {
                const size_t picture = (i * (thread + 1)) % paths.size();
                if (i % 10 == thread)
                    cache.Outdate(paths[picture]);
                wrongCount += !cache.GetPreview(paths[picture]) != (picture == 6);
            }
        });
    threads.clear();
    EXPECT_EQ(wrongCount, 0);
}
