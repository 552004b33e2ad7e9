#pragma once

#include <QTimer>
#include <QWidget>

class IconButton;

// The line above a palette in the column: a chevron that opens and closes it, its title, and a button that
// lets it float. A click beside the buttons opens and closes it too, and a double click lets it float.
class PaletteHeader : public QWidget
{
    Q_OBJECT

public:
    explicit PaletteHeader(const QString& title, QWidget* parent = nullptr);

    void ShowState(bool isOpen, bool isFloating);
    // The title of a palette that can't be used is quiet.
    void SetQuiet(bool isQuiet);

signals:
    void Toggled();
    void Floated(); // or docked

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    const QString m_title;
    IconButton* m_toggleClose;
    IconButton* m_toggleFloat;
    QTimer m_ClickTimer; // runs until it is certain that a click is a single one
    bool m_isPressed = false;
    bool m_isQuiet = false;
};
