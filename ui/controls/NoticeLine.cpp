#include "NoticeLine.h"

#include "IconLabel.h"
#include "Look.h"
#include "TextLabel.h"

#include <QHBoxLayout>

NoticeLine::NoticeLine(const QIcon& icon, QWidget* parent) : QWidget(parent), m_text(new TextLabel)
{
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Button);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(12, 8, 12, 8);
    layout->setSpacing(8);
    layout->addWidget(new IconLabel(icon, Look::iconSize), 0, Qt::AlignTop);
    m_text->setWordWrap(true);
    layout->addWidget(m_text, 1);
    hide();
}

void NoticeLine::Show(const QString& text)
{
    m_text->setText(text);
    setVisible(!text.isEmpty());
}
