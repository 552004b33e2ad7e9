#pragma once

#include <QByteArray>
#include <QPageLayout>

#include <map>
#include <optional>
#include <vector>

// Margins are in millimetres, as they lie on the upright sheet.
struct PrinterPaper
{
    QString key;       // the printer's own name for it
    QPageSize size;    // with the name for the user
    QMarginsF margins; // where the printer can't print
};

// What the user has chosen. The printer decides about the rest.
struct PageChoice
{
    std::optional<PrinterPaper> paper;
    std::optional<QMarginsF> margins;
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    // Several pages on a sheet, and their order: places in the lists of the page setup.
    int pagesPerSheet = 0;
    int pageOrder = 0;
};

// By their names in the printing system.
using PrintOptions = std::map<QByteArray, QByteArray>;

struct PrinterPage
{
    PrinterPaper paper;
    QPageLayout layout;
    PrintOptions options; // by which the printer learns of it
};

// What is known of a printer, or of a PDF file in its place: plain values, so nothing here waits for the
// printing system.
struct Printer
{
    // For files, which no printer limits.
    static Printer MakePdf();

    bool IsPdf() const { return name.isEmpty(); }
    // What the preview shows and what is printed.
    PrinterPage GetPage(const PageChoice& choice) const;
    // From a page across to the upright sheet.
    QMarginsF GetSheetMargins(const QPageLayout& page) const;

    QString name;
    std::vector<PrinterPaper> papers; // one at least
    size_t ownPaper = 0;
    std::optional<QMarginsF> customMargins; // for sheets of any size, where it takes them
    bool turnsRight = false;                // how it turns a page across to get it on the sheet
    PrintOptions options;                   // the user's own, for all programs

private:
    PrinterPaper FindPaper(const PrinterPaper& wanted) const;
};
