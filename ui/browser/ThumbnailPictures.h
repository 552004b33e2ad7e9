#pragma once

#include "BcPreviewCache.h"

#include <QImage>

#include <functional>
#include <vector>

class QObject;

// The thumbnails as the grid paints them: in their size on the screen and in its colours. They are made on a
// thread of their own, so that painting only copies them, and those used last are kept.
//
// For the main thread, which waits for the other one only in the destructor.
class ThumbnailPictures
{
public:
    // `made` is called on the main thread after each new picture, as long as the owner lives.
    ThumbnailPictures(QObject& owner, std::function<void()> made);
    ~ThumbnailPictures();
    ThumbnailPictures(const ThumbnailPictures&) = delete;
    ThumbnailPictures& operator=(const ThumbnailPictures&) = delete;

    // Returns a null image when the picture isn't made yet. The size is in pixels of the screen.
    QImage Get(const XpSharedPtr<const BcPreview>& preview, const QSize& size);
    // Has the pictures made for which Get has returned null since the last call. Drops older requests.
    void MakeMissing();

private:
    struct Wish
    {
        XpSharedPtr<const BcPreview> preview;
        QSize size;
        unsigned screenProfile = 0; // from GetScreenProfileCount
    };
    struct Entry
    {
        QImage picture;
        unsigned screenProfile = 0;
        uint64_t lastUse = 0;
    };

    void MakePictures();
    void Add(uint32_t previewId, const Entry& entry);

    QObject& m_owner;
    const std::function<void()> m_made;
    std::vector<Wish> m_missing;
    std::map<uint32_t, Entry> m_entries; // by preview
    int64_t m_bytes = 0;                 // of the pictures
    uint64_t m_useCount = 0;

    std::mutex m_mutex; // guards what follows; only held for moments
    std::condition_variable m_changed;
    std::vector<Wish> m_wishes; // the last one is made next
    bool m_isEnding = false;
    std::thread m_thread; // last: it uses the others
};
