#include "NumberField.h"

#include "Texts.h"
#include "XpLocale.h"

#include <QFocusEvent>
#include <QKeyEvent>
#include <QRegularExpression>

#include <utility>

namespace {

// The number at the beginning of a text: sign, whole part, fraction. The point is on number pads, so it
// counts beside the user's own separator.
QRegularExpressionMatch MatchNumber(const QString& text)
{
    const QString separator = QRegularExpression::escape(ToQString(XpGetLocale().decimalSeparator));
    const QRegularExpression pattern(
        QStringLiteral("^\\s*([+\\-\u2212]?)(\\d*)(?:(?:\\.|%1)(\\d*))?").arg(separator));
    return pattern.match(text);
}

} // namespace

NumberField::NumberField(QWidget* parent) : QLineEdit(parent)
{
    setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(this, &QLineEdit::editingFinished, this, &NumberField::Finish);
}

void NumberField::ShowText(const QString& text)
{
    m_shown = text;
    if (!isModified() && text != this->text())
        setText(text);
}

std::optional<double> NumberField::ReadNumber(const QString& text)
{
    const QRegularExpressionMatch match = MatchNumber(text);
    if (match.capturedView(2).isEmpty() && match.capturedView(3).isEmpty())
        return {};
    bool isNumber = false;
    const double number =
        QStringLiteral("%1.%2").arg(match.capturedView(2), match.capturedView(3)).toDouble(&isNumber);
    if (!isNumber)
        return {};
    const QStringView sign = match.capturedView(1);
    return sign.isEmpty() || sign == u'+' ? number : -number;
}

void NumberField::Finish()
{
    if (!isModified())
        return;
    const std::optional<double> number = ReadNumber(text());
    setText(m_shown); // until the number's own form is shown; also ends the modification
    if (number)
        emit NumberEntered(*number);
}

void NumberField::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    m_selectOnRelease = event->reason() == Qt::MouseFocusReason;
    if (!m_selectOnRelease)
        SelectNumber();
}

void NumberField::keyPressEvent(QKeyEvent* event)
{
    const bool isDone = isModified() && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter);
    QLineEdit::keyPressEvent(event);
    if (!isDone)
        return;
    event->accept(); // or a dialog would take it for a press of its button
    SelectNumber();  // for the next try
}

void NumberField::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_selectOnRelease, false) && !hasSelectedText())
        SelectNumber();
}

// Without the unit, so that typing leaves it.
void NumberField::SelectNumber()
{
    setSelection(0, int(MatchNumber(text()).capturedLength()));
}
