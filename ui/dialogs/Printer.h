#pragma once

#include <QByteArray>
#include <QPageLayout>

#include <map>
#include <optional>
#include <vector>

// A size of paper that a printer offers. Margins are in millimetres, on the upright sheet.
struct PrinterPaper
{
    QString key;       // the printer's own name for it
    QPageSize size;    // with the name for the user
    QMarginsF margins; // where the printer can't print
};

// The page that the user has chosen. Where there is no value, the printer's own applies.
struct PageChoice
{
    std::optional<PrinterPaper> paper;
    std::optional<QMarginsF> margins;
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    // How many pages are printed on a sheet, and in which order: indices into the lists of the page setup.
    int pagesPerSheet = 0;
    int pageOrder = 0;
};

// Names and values as the printing system knows them.
using PrintOptions = std::map<QByteArray, QByteArray>;

struct PrinterPage
{
    PrinterPaper paper;
    QPageLayout layout;
    PrintOptions options; // that tell the printer about this page
};

// What is known of a printer, or of a PDF file in its place: plain values, so nothing here waits for the
// printing system.
struct Printer
{
    // Returns what applies to PDF files, which no printer limits.
    static Printer MakePdf();

    bool IsPdf() const { return name.isEmpty(); }
    // Returns the page for this choice, as the preview shows it and as it is printed.
    PrinterPage GetPage(const PageChoice& choice) const;
    // Returns the margins of a page as they lie on the upright sheet.
    QMarginsF GetSheetMargins(const QPageLayout& page) const;

    QString name;
    std::vector<PrinterPaper> papers;       // one at least
    size_t ownPaper = 0;                    // index of the default one
    std::optional<QMarginsF> customMargins; // for sizes that the user enters, if the printer takes these
    bool turnsRight = false;                // whether landscape pages are turned clockwise onto the sheet
    PrintOptions options;                   // that the user has set for all programs

private:
    PrinterPaper FindPaper(const PrinterPaper& wanted) const;
};
