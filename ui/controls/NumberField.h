#pragma once

#include <QLineEdit>

#include <optional>

// A field for one number, which may be shown with sign and unit ("+0.33EV"). It tells what the user has
// typed on Return or when the focus leaves, and nothing when the text is untouched. A text without a
// number gives way to the one before.
class NumberField : public QLineEdit
{
    Q_OBJECT

public:
    explicit NumberField(QWidget* parent = nullptr);

    // For refreshes: a text that the user is typing stays.
    void ShowText(const QString& text);

    // The number at the beginning, with the user's decimal separator or a point.
    static std::optional<double> ReadNumber(const QString& text);

signals:
    void NumberEntered(double number);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void Finish();
    void SelectNumber();

    QString m_shown;
    bool m_selectOnRelease = false;
};
