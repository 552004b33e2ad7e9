#pragma once

#include "Printer.h"
#include "XpString.h"

#include <QStringList>

#include <functional>

struct _http_s;

// The printing system of this computer or another one. All that is asked here waits for its answer, but not
// long: so these are for other threads than the main one.
class PrintServer
{
public:
    // Gives up when it has waited for so many seconds in all, or when it is stopped. While it sends pages,
    // only the time since the server took some counts.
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
    // Nothing when there is no answer.
    std::optional<Printers> FindPrinters();
    std::optional<Printer> GetPrinter(const QString& name);
    // Whether it has taken the PDF file.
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
