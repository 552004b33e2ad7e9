#pragma once

#include "PendingInput.h"

#include <QLineEdit>

#include <optional>

// A field for one number, which may be shown with sign and unit ("+0.33EV"). On Return, or when the focus
// leaves, it sends what the user has typed; nothing when the text is untouched. After Escape, or a text that
// is no number, the former text comes back.
class NumberField : public QLineEdit, public PendingInput
{
    Q_OBJECT

public:
    explicit NumberField(QWidget* parent = nullptr);

    // For refreshes: a text that the user is typing stays.
    void ShowText(const QString& text);

    // A number with the user's decimal separator or a point, and perhaps a unit.
    static std::optional<double> ReadNumber(const QString& text);

    bool IsPending() const override { return isModified(); }
    void Take() override;

signals:
    void NumberEntered(double number);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void Restore();
    void SelectNumber();

    QString m_shown;
    bool m_isFirstClick = false; // the next click is the first since the focus came or the text changed
};
