#include "BmReadout.h"

#include <QPainter>
#include <QStyle>

#include <utility>

BmReadout::BmReadout(QWidget* parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void BmReadout::Show(const QString& text)
{
    if (std::exchange(m_text, text) != text)
        update();
}

void BmReadout::paintEvent(QPaintEvent*)
{
    constexpr int margin = 8; // from the buttons
    const QString gap(4, ' ');
    const QRect place = rect().adjusted(margin, 0, -margin, 0);
    QString text = m_text;
    while (fontMetrics().horizontalAdvance(text) > place.width() && !text.isEmpty())
        text = text.contains(gap) ? text.mid(text.indexOf(gap) + gap.size()) : QString();
    QPainter painter(this);
    style()->drawItemText(&painter, place, Qt::AlignRight | Qt::AlignVCenter, palette(), isEnabled(), text,
                          QPalette::PlaceholderText);
}
