#pragma once

#include "BcPreviewCache.h"

#include <QImage>

#include <functional>

// The thumbnails as the grid paints them: in their size on the screen and in its colours. They are made on a
// thread of their own, so that painting only copies them, and those used last are kept.
class ThumbnailPictures
{
public:
    // `finished` is called on the other thread, after each.
    explicit ThumbnailPictures(std::function<void()> finished);
    ~ThumbnailPictures();
    ThumbnailPictures(const ThumbnailPictures&) = delete;
    ThumbnailPictures& operator=(const ThumbnailPictures&) = delete;

    // The size is in pixels of the screen. Null when there is none yet: then it is made.
    QImage Get(const XpSharedPtr<const BcPreview>& preview, const QSize& size);
    // Those that are still to be made have left the screen.
    void ForgetWishes();

private:
    struct Wish
    {
        XpSharedPtr<const BcPreview> preview;
        QSize size;
    };
    struct Entry
    {
        QImage picture;
        unsigned screenProfile = 0; // its number
        uint64_t lastUse = 0;
    };

    void MakePictures();
    void DropOldest();

    const std::function<void()> m_finished;
    std::mutex m_mutex; // guards what follows
    std::condition_variable m_wished;
    std::vector<Wish> m_wishes;
    uint32_t m_inWork = 0;               // the preview of which one is made now
    std::map<uint32_t, Entry> m_entries; // by preview
    int64_t m_bytes = 0;                 // of the pictures
    uint64_t m_useCount = 0;
    bool m_isEnding = false;
    std::thread m_thread; // last: it uses the others
};
