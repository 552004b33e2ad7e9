#pragma once

#include <QAbstractNativeEventFilter>
#include <QCursor>
#include <QDrag>

// Drags files to other programs. On X11, it answers these itself: GNOME asks for its Wayland programs with
// the time when the drag began, and Qt refuses that. Nothing would be dropped, and GNOME's file manager
// crashes over a drag without files.
class FileDrag : public QDrag, QAbstractNativeEventFilter
{
public:
    // It goes by itself. The time is that of the event that begins it.
    FileDrag(QObject* source, uint32_t begin);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
    void TellPlaceAgain();

    const uint32_t m_begin;
    uint64_t m_time = m_begin;        // of what the mouse did last, in ms
    QPointF m_place = QCursor::pos(); // where it did that
    uint64_t m_entered = 0;           // when the drag came back to one of our windows
};
