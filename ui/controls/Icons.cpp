#include "Icons.h"

#include "Texts.h"
#include "XpPixmap.h"
#include "XpStandardFolders.h"

#include <QApplication>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QRegularExpression>
#include <QSvgRenderer>

#include <cstring>
#include <memory>

namespace {

// The colour that line icons have in their files, to be replaced by the wanted one. Other pictures don't
// contain it.
constexpr char lineColor[] = "#D8D8D8";
constexpr double disabledOpacity = 0.4; // of pictures that are no line icons

QByteArray ReadSource(const QByteArray& name)
{
    const XpString folder = XpGetSpecialFolder(XpSpecialFolderResources, false);
    QFile file(ToQString(folder + "/icons/" + name.constData() + ".svg"));
    return !name.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// In premultiplied colours; null when there is no such picture.
QImage Render(QSvgRenderer& renderer, const QSize& size, double opacity = 1)
{
    if (!renderer.isValid() || size.isEmpty())
        return {};
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setOpacity(opacity);
    renderer.render(&painter, QRectF(QPointF(), size));
    return image;
}

// The size is in pixels of the screen. An invalid colour stands for disabled. A null source is read when it
// is needed.
QPixmap GetPixmap(const QByteArray& name, QByteArray source, const QColor& color, const QSize& size)
{
    const QString key = QStringLiteral("luvara/%1/%2/%3x%4")
                            .arg(QLatin1String(name), color.isValid() ? color.name() : QString())
                            .arg(size.width())
                            .arg(size.height());
    QPixmap pixmap;
    if (QPixmapCache::find(key, &pixmap))
        return pixmap;
    if (source.isNull())
        source = ReadSource(name);
    const QColor& lines = color.isValid() ? color : Look::disabledText;
    const bool isFaint = !color.isValid() && !source.contains(lineColor);
    QSvgRenderer renderer(source.replace(lineColor, lines.name().toLatin1()));
    pixmap = QPixmap::fromImage(Render(renderer, size, isFaint ? disabledOpacity : 1));
    QPixmapCache::insert(key, pixmap);
    return pixmap;
}

class Engine : public QIconEngine
{
public:
    Engine(const QByteArray& name, const QByteArray& source, const QColor& color)
        : m_name(name), m_source(source), m_color(color), m_size(QSvgRenderer(source).defaultSize())
    {
    }

    QIconEngine* clone() const override { return new Engine(*this); }
    QString iconName() override { return m_name; }
    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override
    {
        return m_size.scaled(size, Qt::KeepAspectRatio);
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal ratio = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * ratio).toSize(), mode, state));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        return GetPixmap(m_name, m_source, mode == QIcon::Disabled ? QColor() : m_color,
                         actualSize(size, mode, state));
    }

private:
    QByteArray m_name;
    QByteArray m_source;
    QColor m_color;
    QSize m_size;
};

// Called on any thread, and so without a QPixmap, which belongs to the main thread.
XpPixmapNSImageRGBA8NonPremultiplied* LoadNamedImage(const char* name)
{
    QSvgRenderer renderer(ReadSource(QByteArray(name).split('.').constFirst())); // some have an extension
    const QImage image = Render(renderer, renderer.defaultSize()).convertToFormat(QImage::Format_RGBA8888);
    auto pixmap = std::make_unique<XpPixmapNSImageRGBA8NonPremultiplied>();
    if (image.isNull() || pixmap->Create(image.width(), image.height()) != XpOK)
        return nullptr;
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(pixmap->Row(y), image.constScanLine(y), size_t(image.width()) * 4);
    return pixmap.release();
}

} // namespace

QIcon Icons::Get(const char* name)
{
    return Get(name, QColor(lineColor));
}

QIcon Icons::Get(const char* name, const QColor& color)
{
    const QByteArray source = ReadSource(name);
    return source.isEmpty() ? QIcon() : QIcon(new Engine(name, source, color)); // which the icon owns
}

QPixmap Icons::Draw(const char* name, const QSize& size, qreal ratio)
{
    QPixmap pixmap = GetPixmap(name, {}, lineColor, (QSizeF(size) * ratio).toSize());
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}

QCursor Icons::GetCursor(const char* name)
{
    static const QRegularExpression hotSpot(QStringLiteral("Hot spot (\\d+),(\\d+)"));
    const auto place = hotSpot.match(QString::fromUtf8(ReadSource(name)));
    if (!place.hasMatch())
        return {};
    return QCursor(Draw(name, {Look::iconSize, Look::iconSize}, qApp->devicePixelRatio()),
                   place.captured(1).toInt(), place.captured(2).toInt());
}

void Icons::InstallNamedImages()
{
    XpSetNamedImageLoader(LoadNamedImage);
}
