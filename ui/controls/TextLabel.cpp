#include "TextLabel.h"

#include "Look.h"

TextLabel::TextLabel(const QString& text, Kind kind, QWidget* parent) : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
    setText(text);
    if (kind == Quiet)
        setForegroundRole(QPalette::PlaceholderText);
    if (kind == Strong)
        setFont(Look::GetStrongFont());
    if (kind == Title)
        setFont(Look::GetTitleFont());
}
