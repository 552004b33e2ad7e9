#include "VersionStackView.h"

#include "BfDocument.h"
#include "FocusFrame.h"
#include "Look.h"
#include "ScreenColors.h"
#include "Texts.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>

namespace {

constexpr int rowHeight = 50;  // with a line above
constexpr int firstRows = 4;   // while it floats
constexpr int textHeight = 16; // so that three lines fit into a row
constexpr int markX = 12;
constexpr QRect thumbnailPlace{32, 10, 48, 32};
constexpr int textX = 92;

enum Role
{
    IdRole = Qt::UserRole,
    MarkRole, // whether it has changes that are not saved
};

class VersionRow : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {0, rowHeight}; }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect row = option.rect;
        if (option.state & QStyle::State_Selected)
            painter->fillRect(row, Look::pressed);
        painter->fillRect(row.x(), row.y(), row.width(), 1, Look::line);
        if (index.row() == index.model()->rowCount() - 1)
            painter->fillRect(row.x(), row.bottom(), row.width(), 1, Look::line);

        const bool isEnabled = option.state & QStyle::State_Enabled;
        painter->setOpacity(isEnabled ? 1 : 0.5);
        const QImage thumbnail = index.data(Qt::DecorationRole).value<QImage>();
        QRect place({}, thumbnail.size().scaled(thumbnailPlace.size(), Qt::KeepAspectRatio));
        place.moveCenter(thumbnailPlace.translated(row.topLeft()).center());
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        painter->drawImage(place, thumbnail);

        painter->setPen(Look::text);
        painter->setFont(option.font);
        if (index.data(MarkRole).toBool())
            painter->drawText(row.adjusted(markX, 1, 0, 0), Qt::AlignVCenter, QStringLiteral("*"));

        // The date, and below it what is special about the version.
        const QStringList lines = index.data().toString().split('\n');
        QRect line(row.x() + textX, row.y() + 1 + (rowHeight - 1 - int(lines.size()) * textHeight) / 2,
                   row.width() - textX, textHeight);
        for (const QString& text : lines) {
            painter->drawText(line, Qt::AlignVCenter | Qt::TextDontClip, text);
            painter->setPen(Look::quietText);
            line.translate(0, textHeight);
        }
        painter->setOpacity(1);
    }
};

} // namespace

VersionStackView::VersionStackView(QWidget* parent) : QListWidget(parent)
{
    setItemDelegate(new VersionRow(this));
    setFrameShape(NoFrame);
    viewport()->setBackgroundRole(QPalette::Window);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    new FocusFrame(this);
}

QSize VersionStackView::sizeHint() const
{
    return {Look::paletteWidth, firstRows * rowHeight};
}

void VersionStackView::Show(const XpSharedPtr<BfDocument>& document)
{
    // The rows stay, and with them the place to which the user has scrolled.
    const BfVersionStack empty;
    const BfVersionStack& versions = document ? *document->GetVersionStack() : empty;
    const int versionCount = int(versions.GetCount());
    while (count() > versionCount)
        delete takeItem(count() - 1);
    while (count() < versionCount)
        addItem(new QListWidgetItem);
    // The stored thumbnails are never turned, so they are turned here as the picture is.
    const int quarterTurns = document ? document->GetImageInformation()->GetOrientation() : 0;
    const QTransform turn = QTransform().rotate(-90 * quarterTurns);
    for (int row = 0; row < versionCount; ++row) {
        const XpSharedPtr<BfVersionData> version = versions.GetAt(unsigned(row));
        if (!version)
            break; // another thread has taken it away, and there will be another refresh
        QString text = ToQString(version->GetModified().GetLocaleString());
        if (version->GetId() == BfVersionStack::AsShotVersionId())
            text += '\n' + GetText("Strings/VersionStack/AsShot");
        if (version->GetId() == versions.GetCurrentId())
            text += '\n' + GetText("Strings/VersionStack/Current");
        const XpSharedPtr<XpPixmapNSImageRGBA8> thumbnail = version->GetThumbnail();
        item(row)->setText(text);
        const QImage picture = ConvertForScreen(thumbnail ? thumbnail->GetPrivateHandle() : nullptr);
        item(row)->setData(Qt::DecorationRole, picture.transformed(turn));
        item(row)->setData(IdRole, version->GetId());
        item(row)->setData(MarkRole, document->GetCommandHistory()->HasCommandsForVersion(version->GetId()));
    }
    setCurrentRow(versions.IndexOf(versions.GetEditedId()));
}

xpint32 VersionStackView::GetSelectedId() const
{
    return currentItem() ? currentItem()->data(IdRole).toInt() : -1;
}

void VersionStackView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !itemAt(event->pos()))
        return; // one version is always selected
    QListWidget::mousePressEvent(event);
    emit VersionChosen(GetSelectedId());
}

// The selected one stays in view.
void VersionStackView::resizeEvent(QResizeEvent* event)
{
    QListWidget::resizeEvent(event);
    scrollToItem(currentItem());
}

void VersionStackView::keyPressEvent(QKeyEvent* event)
{
    const xpint32 former = GetSelectedId();
    QListWidget::keyPressEvent(event);
    if (GetSelectedId() != former)
        emit VersionChosen(GetSelectedId());
}
