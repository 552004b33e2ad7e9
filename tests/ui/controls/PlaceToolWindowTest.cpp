#include "PlaceToolWindow.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <gtest/gtest.h>

TEST(ToolWindow, ComesWhollyOntoAScreen)
{
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const QPoint corner = screen.topLeft();
    const struct
    {
        const char* name;
        QPoint place;
        QSize size;
        QPoint expected;
    } cases[] = {
        {"is there", {50, 60}, {200, 100}, {50, 60}},
        {"30 pixels in sight", {screen.width() - 30, 60}, {200, 100}, {screen.width() - 200, 60}},
        {"of a screen at the left", {-500, -700}, {200, 100}, {0, 0}},
        {"too wide", {-40, 60}, {screen.width() + 100, 100}, {0, 60}},
        {"too high", {50, 60}, {200, screen.height() + 100}, {50, 0}},
    };
    for (const auto& each : cases) {
        QWidget window(nullptr, Qt::Tool | Qt::FramelessWindowHint);
        window.setGeometry(QRect(corner + each.place, each.size));
        MoveOntoScreen(window);
        EXPECT_EQ(window.pos(), corner + each.expected) << each.name;
    }
}
