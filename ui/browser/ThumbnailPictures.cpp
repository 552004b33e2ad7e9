#include "ThumbnailPictures.h"

#include "MainThread.h"
#include "ScreenColors.h"
#include "XpThread.h"

#include <algorithm>
#include <iterator>

namespace {

// Enough for several screens full of pictures, so that scrolling back shows them at once.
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

ThumbnailPictures::ThumbnailPictures(QObject& owner, std::function<void()> made)
    : m_owner(owner), m_made(std::move(made)), m_thread([this] { MakePictures(); })
{
}

ThumbnailPictures::~ThumbnailPictures()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_one();
    m_thread.join();
}

QImage ThumbnailPictures::Get(const XpSharedPtr<const BcPreview>& preview, const QSize& size)
{
    const unsigned screenProfile = GetScreenProfileCount();
    if (const auto found = m_entries.find(preview->id); found != m_entries.end()) {
        Entry& entry = found->second;
        entry.lastUse = ++m_useCount;
        if (entry.picture.size() == size && entry.screenProfile == screenProfile)
            return entry.picture;
    }
    m_missing.push_back({preview, size, screenProfile});
    return {};
}

void ThumbnailPictures::MakeMissing()
{
    std::vector<Wish> wishes(std::make_move_iterator(m_missing.rbegin()),
                             std::make_move_iterator(m_missing.rend()));
    m_missing.clear();
    const bool isWorkThere = !wishes.empty();
    {
        const std::lock_guard lock(m_mutex);
        m_wishes.swap(wishes); // the former ones are freed without the lock
    }
    if (isWorkThere)
        m_changed.notify_one();
}

void ThumbnailPictures::MakePictures()
{
    XpThread::GiveWay();
    Wish last;
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_changed.wait(lock, [this] { return m_isEnding || !m_wishes.empty(); });
        if (m_isEnding)
            return;
        Wish wish = std::move(m_wishes.back());
        m_wishes.pop_back();
        lock.unlock();
        // The same picture may be asked for again while it is on its way to the main thread.
        if (wish.preview != last.preview || wish.size != last.size ||
            wish.screenProfile != last.screenProfile)
            CallOnMainThread(&m_owner, [this, id = wish.preview->id,
                                        entry = Entry{MakePicture(*wish.preview, wish.size),
                                                      wish.screenProfile}] { Add(id, entry); });
        last = std::move(wish);
        lock.lock();
    }
}

void ThumbnailPictures::Add(uint32_t previewId, const Entry& entry)
{
    Entry& place = m_entries[previewId];
    m_bytes += entry.picture.sizeInBytes() - place.picture.sizeInBytes();
    place = entry;
    place.lastUse = ++m_useCount;
    while (m_bytes > mostBytes) {
        const auto oldest =
            std::ranges::min_element(m_entries, {}, [](const auto& each) { return each.second.lastUse; });
        m_bytes -= oldest->second.picture.sizeInBytes();
        m_entries.erase(oldest);
    }
    m_made();
}
