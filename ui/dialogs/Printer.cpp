#include "Printer.h"

#include <QSize>

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int sizeTolerance = 3; // printers round the sizes of their papers
constexpr double pdfMargin = 10;

constexpr QPageSize::PageSizeId pdfPapers[] = {QPageSize::A2,    QPageSize::A3,     QPageSize::A4,
                                               QPageSize::A5,    QPageSize::A6,     QPageSize::Letter,
                                               QPageSize::Legal, QPageSize::Tabloid};
constexpr size_t pdfOwnPaper = 2; // A4

constexpr const char* sheetDivisions[] = {"1", "2", "4", "6", "9", "16"};
constexpr const char* pageOrders[] = {"lrtb", "lrbt", "rlbt", "rltb", "btlr", "btrl", "tblr", "tbrl"};

bool IsSameSheet(const QPageSize& a, const QPageSize& b)
{
    const QSize difference = a.sizePoints() - b.sizePoints();
    return std::max(std::abs(difference.width()), std::abs(difference.height())) <= sizeTolerance;
}

QMarginsF Turn(const QMarginsF& margins, bool toRight)
{
    return toRight ? QMarginsF(margins.bottom(), margins.left(), margins.top(), margins.right())
                   : QMarginsF(margins.top(), margins.right(), margins.bottom(), margins.left());
}

} // namespace

Printer Printer::MakePdf()
{
    const QMarginsF margins(pdfMargin, pdfMargin, pdfMargin, pdfMargin);
    Printer pdf;
    for (const QPageSize size : pdfPapers)
        pdf.papers.push_back({size.key(), size, margins});
    pdf.ownPaper = pdfOwnPaper;
    pdf.customMargins = margins;
    return pdf;
}

PrinterPage Printer::GetPage(const PageChoice& choice) const
{
    const PrinterPaper paper = choice.paper ? FindPaper(*choice.paper) : papers[ownPaper];
    QMarginsF margins = choice.margins.value_or(paper.margins);
    if (!IsPdf())
        margins = margins | paper.margins; // the wider ones
    // From the sheet to a landscape page, margins turn the other way round.
    if (choice.orientation == QPageLayout::Landscape)
        margins = Turn(margins, !turnsRight);
    return {paper,
            QPageLayout(paper.size, choice.orientation, margins, QPageLayout::Millimeter),
            {{"media", paper.key.toUtf8()},
             {"number-up", sheetDivisions[choice.pagesPerSheet]},
             {"number-up-layout", pageOrders[choice.pageOrder]}}};
}

QMarginsF Printer::GetSheetMargins(const QPageLayout& page) const
{
    const QMarginsF margins = page.margins(QPageLayout::Millimeter);
    return page.orientation() == QPageLayout::Landscape ? Turn(margins, turnsRight) : margins;
}

// Finds the paper of this size: best with the same name, or else with or without borders, as wanted.
PrinterPaper Printer::FindPaper(const PrinterPaper& wanted) const
{
    if (customMargins && wanted.key.startsWith(QStringLiteral("Custom.")))
        return {wanted.key, wanted.size, *customMargins};
    const PrinterPaper* found = nullptr;
    int foundLikeness = -1;
    for (const PrinterPaper& paper : papers) {
        const int likeness =
            (paper.key == wanted.key ? 2 : 0) + (paper.margins.isNull() == wanted.margins.isNull());
        if (likeness > foundLikeness && IsSameSheet(paper.size, wanted.size)) {
            found = &paper;
            foundLikeness = likeness;
        }
    }
    return found ? *found : IsPdf() ? wanted : papers[ownPaper];
}
