#include "SizeField.h"

#include <algorithm>

namespace {

constexpr int mostDigits = 5;
constexpr int largestSize = 10000;
constexpr int fieldWidth = 56;

} // namespace

SizeField::SizeField(QWidget* parent) : NumberField(parent)
{
    setFixedWidth(fieldWidth);
    connect(this, &QLineEdit::textEdited, this, &SizeField::Correct);
}

void SizeField::ShowSize(int size)
{
    ShowText(QString::number(size));
}

void SizeField::Correct(const QString& typed)
{
    QString digits;
    for (const QChar c : typed)
        if (c >= u'0' && c <= u'9' && digits.size() < mostDigits)
            digits += c;
    const int size = std::min(digits.toInt(), largestSize);
    const QString text = digits.isEmpty() ? digits : QString::number(size);
    if (text != typed) {
        const int place = cursorPosition();
        setText(text);
        setModified(true);
        setCursorPosition(place);
    }
    emit SizeEdited(size);
}
