#include "NumberField.h"

#include "IBmApplication.h"
#include "Texts.h"
#include "XpLocale.h"

#include <QFocusEvent>
#include <QKeyEvent>
#include <QRegularExpression>

#include <utility>

namespace {

// Finds sign, whole part, fraction and unit. Beside the user's own decimal separator a point is accepted,
// which number pads have.
QRegularExpressionMatch MatchNumber(const QString& text)
{
    const QString separator = QRegularExpression::escape(ToQString(XpGetLocale().decimalSeparator));
    const QRegularExpression pattern(
        QStringLiteral("^\\s*([+\\-\u2212]?)(\\d*)(?:(?:\\.|%1)(\\d*))?([^\\d.,+\\-\u2212]*)$")
            .arg(separator));
    return pattern.match(text);
}

} // namespace

NumberField::NumberField(QWidget* parent) : QLineEdit(parent)
{
    setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    connect(this, &QLineEdit::editingFinished, this, &NumberField::Take);
    connect(this, &QLineEdit::textEdited, this, [] { BmCheckCommandUI(); }); // there is something to save
}

void NumberField::ShowText(const QString& text)
{
    m_shown = text;
    if (!isModified() && text != this->text())
        Restore();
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

void NumberField::Take()
{
    if (!isModified())
        return;
    const std::optional<double> number = ReadNumber(text());
    Restore(); // until the number is shown in its usual form
    if (number)
        emit NumberEntered(*number);
    BmCheckCommandUI(); // there may be nothing to save any more
}

void NumberField::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    m_isFirstClick = true;
    if (event->reason() != Qt::MouseFocusReason)
        SelectNumber();
}

void NumberField::keyPressEvent(QKeyEvent* event)
{
    const bool wasPending = IsPending();
    if (wasPending && event->key() == Qt::Key_Escape) {
        Restore();
        BmCheckCommandUI();
    } else {
        QLineEdit::keyPressEvent(event);
    }
    if (!wasPending || IsPending())
        return;
    event->accept(); // or a dialog would press its default button
    SelectNumber();  // for the next try
}

void NumberField::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_isFirstClick, false) && !isModified() && !hasSelectedText())
        SelectNumber();
}

void NumberField::mouseDoubleClickEvent(QMouseEvent* event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    SelectNumber(); // the toolkit selects only a part of it
}

// Also lets the next number replace the text, if the focus is here: typed behind the unit, it would be lost.
void NumberField::Restore()
{
    setText(m_shown); // resets isModified
    m_isFirstClick = true;
    if (hasFocus())
        SelectNumber();
}

// Selects the text without its unit, so that typing keeps that. A text without a number, such as "Fit", is
// selected as a whole.
void NumberField::SelectNumber()
{
    const int unit = int(MatchNumber(text()).capturedStart(4));
    setSelection(0, unit > 0 ? unit : int(text().size()));
}
