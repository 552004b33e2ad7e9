#pragma once

#include <QAbstractNativeEventFilter>
#include <QCursor>
#include <QDrag>

// Drags files to other programs. On X11, it answers their requests for the files itself: for Wayland
// programs, GNOME asks with the time when the drag began, which Qt refuses. Then nothing would be dropped,
// and GNOME's file manager would crash over a drag without files.
class FileDrag : public QDrag, QAbstractNativeEventFilter
{
public:
    // Qt deletes the drag when it is over. `begin` is the time of the mouse event that starts it.
    FileDrag(QObject* source, uint32_t begin);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
    void TellPlaceAgain();

    const uint32_t m_begin;
    uint64_t m_time = m_begin;        // of the last mouse event, in ms
    QPointF m_place = QCursor::pos(); // where the pointer was then
    uint64_t m_entered = 0;           // when the drag last came to one of our windows
};
