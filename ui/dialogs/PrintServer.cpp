#include "PrintServer.h"

#include "XpFile.h"

#include <QElapsedTimer>
#include <QSize>

#include <cups/cups.h>
#include <cups/ppd.h>

#include <ctime>
#include <memory>
#include <span>
#include <sys/socket.h>
#include <unistd.h>

// The functions for PPD files are deprecated. But printers still describe their papers in these files, and
// nothing else tells the margins under the same names.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace {

constexpr double timeBetweenLooks = 0.2;
constexpr double timeOfAttempt = 1;
constexpr int pieceSize = 65536;
constexpr double pointLength = 25.4 / 72; // mm

struct FreeDestination
{
    void operator()(cups_dest_t* destination) const { cupsFreeDests(1, destination); }
};
using Destination = std::unique_ptr<cups_dest_t, FreeDestination>;

struct ClosePpd
{
    void operator()(ppd_file_t* ppd) const { ppdClose(ppd); }
};
using Ppd = std::unique_ptr<ppd_file_t, ClosePpd>;

// Opens the PPD file of a printer, with the options that the user has set for all programs. Returns null for
// printers without such a file.
Ppd OpenPpd(http_t* connection, const cups_dest_t& destination)
{
    char path[1024] = "";
    time_t changed = 0;
    if (cupsGetPPD3(connection, destination.name, &changed, path, sizeof path) != HTTP_STATUS_OK)
        return nullptr;
    Ppd ppd(ppdOpenFile(path));
    unlink(path);
    if (ppd) {
        ppdMarkDefaults(ppd.get());
        cupsMarkOptions(ppd.get(), destination.num_options, destination.options);
        ppdLocalize(ppd.get());
    }
    return ppd;
}

void ReadPapers(ppd_file_t* ppd, Printer& printer)
{
    const ppd_option_t* const sizes = ppdFindOption(ppd, "PageSize");
    for (int i = 0; sizes && i < sizes->num_choices; ++i) {
        const ppd_choice_t& choice = sizes->choices[i];
        const ppd_size_t* const size = ppdPageSize(ppd, choice.choice);
        if (!size || size->width < 1 || size->length < 1)
            continue;
        if (choice.marked)
            printer.ownPaper = printer.papers.size();
        const QSize points(qRound(size->width), qRound(size->length));
        printer.papers.push_back(
            {QString::fromUtf8(choice.choice),
             QPageSize(points, QString::fromUtf8(choice.text), QPageSize::ExactMatch),
             QMarginsF(size->left, size->length - size->top, size->width - size->right, size->bottom) *
                 pointLength});
    }
    const float* const margins = ppd->custom_margins;
    if (ppd->variable_sizes)
        printer.customMargins = QMarginsF(margins[0], margins[3], margins[2], margins[1]) * pointLength;
    printer.turnsRight = ppd->landscape < 0;
}

// Reads the options that differ from the printer's own defaults. The size of the page is left out: this
// program chooses it.
void ReadOptions(ppd_file_t* ppd, const cups_dest_t& destination, PrintOptions& options)
{
    for (const ppd_option_t* option = ppdFirstOption(ppd); option; option = ppdNextOption(ppd)) {
        const QByteArray name = option->keyword;
        const ppd_choice_t* const choice = ppdFindMarkedChoice(ppd, name);
        if (choice && name != "PageSize" && name != "PageRegion" &&
            qstrcmp(choice->choice, option->defchoice))
            options[name] = choice->choice;
    }
    for (const char* name : {"job-sheets", "job-billing", "job-priority", "job-hold-until"})
        if (const char* value = cupsGetOption(name, destination.num_options, destination.options))
            options[name] = value;
}

} // namespace

PrintServer::PrintServer(double patience, std::function<bool()> isStopped)
    : m_patience(patience), m_isStopped(std::move(isStopped)), m_connection(Connect())
{
    // Else the library would ask for a password in the terminal, where nobody answers.
    cupsSetPasswordCB2(
        [](const char*, http_t*, const char*, const char*, void*) -> const char* { return {}; }, nullptr);
    if (!m_connection)
        return;
    httpSetTimeout(m_connection, timeBetweenLooks, GoOnWaiting, this);
    // Some later calls don't keep to this time limit, so the server must show first that it answers.
    ipp_t* const answer = cupsDoRequest(m_connection, ippNewRequest(IPP_OP_CUPS_GET_DEFAULT), "/");
    if (!answer)
        m_waited = m_patience;
    ippDelete(answer);
}

// Connects in short attempts, because the library can't be stopped in the middle of one.
http_t* PrintServer::Connect()
{
    while (m_waited < m_patience && !IsStopped()) {
        const double seconds = std::min(timeOfAttempt, m_patience - m_waited);
        QElapsedTimer time;
        time.start();
        http_t* const connection = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(),
                                                1, int(seconds * 1000), nullptr);
        const bool isRefused = time.elapsed() < seconds * 900; // and would be again
        if (connection || isRefused)
            return connection;
        m_waited += seconds;
    }
    return nullptr;
}

PrintServer::~PrintServer()
{
    httpClose(m_connection);
}

int PrintServer::GoOnWaiting(http_t* connection, void* self)
{
    auto& server = *static_cast<PrintServer*>(self);
    server.m_waited += timeBetweenLooks;
    if (server.m_waited < server.m_patience && !server.IsStopped())
        return true;
    server.m_waited = server.m_patience;
    httpSetTimeout(connection, 0.001, GoOnWaiting, self); // whatever the library still tries ends at once
    return false;
}

std::optional<PrintServer::Printers> PrintServer::FindPrinters()
{
    if (!IsAnswering())
        return {};
    cups_dest_t* destinations = nullptr;
    const int count = cupsGetDests2(m_connection, &destinations);
    Printers printers;
    for (const cups_dest_t& destination : std::span(destinations, size_t(count))) {
        QString name = QString::fromUtf8(destination.name);
        if (destination.instance)
            name += u'/' + QString::fromUtf8(destination.instance);
        printers.names << name;
        if (destination.is_default)
            printers.defaultName = name;
    }
    cupsFreeDests(count, destinations);
    return IsAnswering() ? std::optional(printers) : std::nullopt;
}

std::optional<Printer> PrintServer::GetPrinter(const QString& name)
{
    if (!IsAnswering())
        return {};
    const QByteArray queue = name.section(u'/', 0, 0).toUtf8();
    const QByteArray instance = name.section(u'/', 1).toUtf8();
    const Destination destination(
        cupsGetNamedDest(m_connection, queue, instance.isEmpty() ? nullptr : instance.constData()));
    if (!destination)
        return {};
    Printer printer;
    printer.name = name;
    if (const Ppd ppd = OpenPpd(m_connection, *destination)) {
        ReadPapers(ppd.get(), printer);
        ReadOptions(ppd.get(), *destination, printer.options);
    }
    if (printer.papers.empty()) {
        const Printer file = Printer::MakePdf();
        printer.papers = file.papers;
        printer.ownPaper = file.ownPaper;
    }
    return IsAnswering() ? std::optional(printer) : std::nullopt;
}

bool PrintServer::Print(const QString& printer, const XpString& file, const QString& title,
                        const PrintOptions& options)
{
    if (!IsAnswering())
        return false;
    std::vector<cups_option_t> list;
    for (const auto& [name, value] : options)
        list.push_back({const_cast<char*>(name.constData()), const_cast<char*>(value.constData())});
    const QByteArray queue = printer.section(u'/', 0, 0).toUtf8();
    const int job = cupsCreateJob(m_connection, queue, title.toUtf8(), int(list.size()), list.data());
    if (job <= 0)
        return false;
    const bool isSent = Send(file, queue, job);
    // Without this, the server would still print what it has got. The connection is tried first: if the
    // server's computer has left the network, the library would look for it for half a minute.
    if (!isSent && httpReconnect2(m_connection, int(timeOfAttempt * 1000), nullptr) == 0)
        cupsCancelJob2(m_connection, queue, job, false);
    return isSent;
}

bool PrintServer::Send(const XpString& path, const QByteArray& queue, int job)
{
    XpFile file(path);
    XpResult result = file.Open(XpOpenRead);
    http_status_t status = cupsStartDocument(m_connection, queue, job, nullptr, CUPS_FORMAT_PDF, true);
    // With a large send buffer, much would wait on this computer, and look as if the server had taken it.
    setsockopt(httpGetFd(m_connection), SOL_SOCKET, SO_SNDBUF, &pieceSize, sizeof pieceSize);
    std::vector<char> piece(pieceSize);
    while (result == XpOK && status == HTTP_STATUS_CONTINUE && !IsStopped()) {
        m_waited = 0;
        int64_t length = 0;
        result = file.Read(piece.data(), pieceSize, &length);
        if (length > 0)
            status = cupsWriteRequestData(m_connection, piece.data(), size_t(length));
    }
    // When the server doesn't answer at the end, cupsFinishDocument returns the previous answer. So
    // IsAnswering is asked, too.
    return result == XpErrFileEndOfFile && status == HTTP_STATUS_CONTINUE &&
           cupsFinishDocument(m_connection, queue) == IPP_STATUS_OK && IsAnswering();
}
