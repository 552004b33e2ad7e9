#pragma once

#include "Printer.h"
#include "XpString.h"

#include <QStringList>

#include <functional>

struct _http_s;

// A connection to the printing system, on this computer or another one. Each call waits for an answer, so use
// this on other threads than the main one.
class PrintServer
{
public:
    // Gives up after waiting `patience` seconds in all, or when `isStopped` returns true. While pages are
    // sent, the time counts from the last part that the server has taken.
    explicit PrintServer(double patience, std::function<bool()> isStopped = {});
    ~PrintServer();
    PrintServer(const PrintServer&) = delete;
    PrintServer& operator=(const PrintServer&) = delete;

    struct Printers
    {
        QStringList names;
        QString defaultName; // empty when none is the default one
    };
    bool IsAnswering() const { return m_connection && m_waited < m_patience; }
    // These return nothing without an answer, and GetPrinter also when there is no such printer.
    std::optional<Printers> FindPrinters();
    std::optional<Printer> GetPrinter(const QString& name);
    // Sends a PDF file to the printer. Returns whether the server has taken all of it.
    [[nodiscard]] bool Print(const QString& printer, const XpString& file, const QString& title,
                             const PrintOptions& options);

private:
    bool IsStopped() const { return m_isStopped && m_isStopped(); }
    _http_s* Connect();
    static int GoOnWaiting(_http_s* connection, void* self);
    bool Send(const XpString& file, const QByteArray& queue, int job);

    const double m_patience;
    double m_waited = 0;
    const std::function<bool()> m_isStopped;
    _http_s* m_connection;
};
