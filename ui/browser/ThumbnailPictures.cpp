#include "ThumbnailPictures.h"

#include "ScreenColors.h"

#include <algorithm>

namespace {

// Several screens full of them, so that scrolling back shows them at once.
constexpr int64_t mostBytes = int64_t{96} << 20;

QImage MakePicture(const BcPreview& preview, const QSize& size)
{
    const QImage picture = WrapImage(preview.pixmap->GetPrivateHandle());
    // The alpha has no meaning. With it, scaling would take longer.
    const QImage opaque(picture.constBits(), picture.width(), picture.height(), picture.bytesPerLine(),
                        QImage::Format_RGBX8888);
    return ConvertForScreen(opaque.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
                            preview.pixmap->GetPrivateHandle()->GetProfile());
}

} // namespace

ThumbnailPictures::ThumbnailPictures(std::function<void()> finished)
    : m_finished(std::move(finished)), m_thread([this] { MakePictures(); })
{
}

ThumbnailPictures::~ThumbnailPictures()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_wished.notify_one();
    m_thread.join();
}

QImage ThumbnailPictures::Get(const XpSharedPtr<const BcPreview>& preview, const QSize& size)
{
    const std::lock_guard lock(m_mutex);
    if (const auto found = m_entries.find(preview->id); found != m_entries.end()) {
        Entry& entry = found->second;
        entry.lastUse = ++m_useCount;
        if (entry.picture.size() == size && entry.screenProfile == GetScreenProfileCount())
            return entry.picture;
    }
    if (preview->id != m_inWork) {
        m_wishes.push_back({preview, size});
        m_wished.notify_one();
    }
    return {};
}

void ThumbnailPictures::ForgetWishes()
{
    std::vector<Wish> former; // goes without the lock
    const std::lock_guard lock(m_mutex);
    m_wishes.swap(former);
}

void ThumbnailPictures::MakePictures()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_wished.wait(lock, [this] { return m_isEnding || !m_wishes.empty(); });
        if (m_isEnding)
            return;
        const Wish wish = std::move(m_wishes.front());
        m_wishes.erase(m_wishes.begin());
        m_inWork = wish.preview->id;
        lock.unlock();
        const unsigned screenProfile = GetScreenProfileCount();
        const QImage picture = MakePicture(*wish.preview, wish.size);
        lock.lock();
        Entry& entry = m_entries[wish.preview->id];
        m_bytes += picture.sizeInBytes() - entry.picture.sizeInBytes();
        entry = {picture, screenProfile, ++m_useCount};
        m_inWork = 0;
        DropOldest();
        lock.unlock();
        m_finished();
        lock.lock();
    }
}

// With the lock held.
void ThumbnailPictures::DropOldest()
{
    while (m_bytes > mostBytes) {
        const auto oldest =
            std::ranges::min_element(m_entries, {}, [](const auto& entry) { return entry.second.lastUse; });
        m_bytes -= oldest->second.picture.sizeInBytes();
        m_entries.erase(oldest);
    }
}
