#include "PrinterDialogs.h"

#include "BfStringsManager.h"
#include "MessageDialogController.h"
#include "Texts.h"

#include <QApplication>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QRadioButton>
#include <QSpinBox>

#include <cups/cups.h>
#include <memory>

namespace {

// A QPrinter always asks the printing system for printers, also when it is only for a PDF file.
std::unique_ptr<QPrinter> MakeDevice(const Printer& printer)
{
    if (printer.IsPdf())
        cupsSetServer("/dev/null"); // where no printing system answers
    auto device = std::make_unique<QPrinter>(QPrinter::HighResolution);
    if (printer.IsPdf())
        cupsSetServer(nullptr); // the usual one
    else
        device->setPrinterName(printer.name);
    return device;
}

PrintOptions GetOptions(const QPrinter& device)
{
    // Qt's private key for the options of the printing system: names and values in turn.
    constexpr auto key = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    const QStringList list = device.printEngine()->property(key).toStringList();
    PrintOptions options;
    for (qsizetype i = 0; i + 1 < list.size(); i += 2)
        options[list[i].toUtf8()] = list[i + 1].toUtf8();
    if (device.copyCount() > 1) {
        options["copies"] = QByteArray::number(device.copyCount());
        if (device.collateCopies())
            options["Collate"] = "True";
    }
    const bool isTwoSided = device.duplex() != QPrinter::DuplexNone;
    const bool isShort = device.duplex() == QPrinter::DuplexShortSide;
    options["sides"] = !isTwoSided ? "one-sided" : isShort ? "two-sided-short-edge" : "two-sided-long-edge";
    if (device.pageOrder() == QPrinter::LastPageFirst)
        options["outputorder"] = "reverse";
    return options;
}

// The fields for the page in a dialog of the toolkit.
class PageFields : public QObject
{
public:
    PageFields(QDialog& dialog, const Printer& printer, const PageChoice& choice)
        : QObject(&dialog), m_dialog(dialog), m_printer(printer)
    {
        Show(choice);
        const auto showOwnMargins = [this] {
            PageChoice choice = GetChoice();
            choice.margins.reset();
            Show(choice);
        };
        connect(m_papers, &QComboBox::currentIndexChanged, this, showOwnMargins);
        connect(m_landscape, &QRadioButton::clicked, this, showOwnMargins);
        connect(m_portrait, &QRadioButton::clicked, this, showOwnMargins);
    }

    PageChoice GetChoice() const
    {
        PageChoice choice{GetPaper(), m_shown.margins, GetOrientation(), m_pagesPerSheet->currentIndex(),
                          m_pageOrder->currentIndex()};
        if (GetMargins() != m_shownMargins)
            choice.margins = m_printer.GetSheetMargins(
                QPageLayout(choice.paper->size, choice.orientation, GetMargins(), GetUnit()));
        return choice;
    }

private:
    template <class Control>
    Control* Find(const char* name) const
    {
        return m_dialog.findChild<Control*>(QString::fromLatin1(name));
    }

    QPageLayout::Unit GetUnit() const { return m_units->currentData().value<QPageLayout::Unit>(); }
    QPageLayout::Orientation GetOrientation() const
    {
        return m_landscape->isChecked() ? QPageLayout::Landscape : QPageLayout::Portrait;
    }
    QMarginsF GetMargins() const
    {
        return {m_margins[0]->value(), m_margins[1]->value(), m_margins[2]->value(), m_margins[3]->value()};
    }

    PrinterPaper GetPaper() const
    {
        const QMarginsF customMargins = m_printer.customMargins.value_or(QMarginsF());
        const auto listed = m_papers->currentData().value<QPageSize>();
        for (const PrinterPaper& paper : m_printer.papers)
            if (paper.key == listed.key())
                return paper;
        if (listed.isValid())
            return {listed.key(), listed, customMargins};
        // The user has entered the size of the paper.
        QSizeF sides(m_width->value(), m_height->value());
        if (GetOrientation() == QPageLayout::Landscape)
            sides.transpose();
        const QPageSize size(sides, QPageSize::Unit(GetUnit()), {}, QPageSize::ExactMatch);
        sides = size.size(QPageSize::Millimeter);
        const QString key = QStringLiteral("Custom.%1x%2mm").arg(sides.width()).arg(sides.height());
        return {key, size, customMargins};
    }

    void Show(const PageChoice& choice)
    {
        PrinterPage page = m_printer.GetPage(choice);
        page.layout.setUnits(GetUnit());
        int index = 0;
        while (index < m_papers->count() &&
               m_papers->itemData(index).value<QPageSize>().key() != page.paper.key)
            ++index;
        if (index == m_papers->count())
            index = m_papers->findData({});
        m_papers->setCurrentIndex(index);
        QRadioButton* const orientation =
            choice.orientation == QPageLayout::Landscape ? m_landscape : m_portrait;
        if (!orientation->isChecked())
            orientation->click();
        if (m_width->isEnabled()) {
            const QSizeF sides = page.layout.fullRect().size();
            m_width->setValue(sides.width());
            m_height->setValue(sides.height());
        }
        const QMarginsF margins = page.layout.margins();
        const double values[] = {margins.left(), margins.top(), margins.right(), margins.bottom()};
        for (size_t i = 0; i < std::size(values); ++i) {
            m_margins[i]->setMinimum(0);
            m_margins[i]->setValue(values[i]);
        }
        m_pagesPerSheet->setCurrentIndex(choice.pagesPerSheet);
        m_pageOrder->setCurrentIndex(choice.pageOrder);
        m_shown = choice;
        m_shownMargins = GetMargins();
    }

    QDialog& m_dialog;
    const Printer& m_printer;
    PageChoice m_shown;
    QMarginsF m_shownMargins;

    QComboBox* const m_papers = Find<QComboBox>("pageSizeCombo");
    QComboBox* const m_units = Find<QComboBox>("unitCombo");
    QRadioButton* const m_portrait = Find<QRadioButton>("portrait");
    QRadioButton* const m_landscape = Find<QRadioButton>("landscape");
    QDoubleSpinBox* const m_width = Find<QDoubleSpinBox>("pageWidth");
    QDoubleSpinBox* const m_height = Find<QDoubleSpinBox>("pageHeight");
    QDoubleSpinBox* const m_margins[4] = {
        Find<QDoubleSpinBox>("leftMargin"), Find<QDoubleSpinBox>("topMargin"),
        Find<QDoubleSpinBox>("rightMargin"), Find<QDoubleSpinBox>("bottomMargin")};
    QComboBox* const m_pagesPerSheet = Find<QComboBox>("pagesPerSheetCombo");
    QComboBox* const m_pageOrder = Find<QComboBox>("pagesPerSheetLayoutCombo");
};

// The toolkit's print dialog. The properties of the printer begin with the page of the preview.
class PrinterDialog : public QPrintDialog
{
public:
    PrinterDialog(QPrinter& device, const Printer& printer, PageChoice& choice,
                  const std::function<bool(const QString&)>& load, QWidget* parent)
        : QPrintDialog(&device, parent), m_printer(printer), m_choice(choice), m_load(load)
    {
        qApp->installEventFilter(this);
    }

    const QPageRanges& GetPages() const { return m_pages; } // when it was accepted

    void accept() override
    {
        const auto list =
            QPageRanges::fromString(findChild<QLineEdit*>(QStringLiteral("pagesLineEdit"))->text());
        const bool isList = IsChosen("pagesRadioButton");
        m_pages = FindPages(list);
        // An unreadable list is left to the toolkit, which tells the user what is wrong with it.
        if (m_pages.isEmpty() && !(isList && list.isEmpty())) {
            const XpString message = BfFormatString("Errors/Print/NoSuchPages", maxPage());
            MessageDialogController(ToQString(message), BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
            return;
        }
        // Older versions of the toolkit refuse every list of pages, because they check the printer's old list
        // before they set the new one.
        printer()->setPageRanges(list);
        QPrintDialog::accept();
    }

protected:
    // A click or a key may make the dialog ask the printing system on this thread. So before each of them,
    // another thread finds out whether there will be an answer.
    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (!object->isWidgetType())
            return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::KeyPress:
        case QEvent::Wheel:
            return !m_isLoading && !LoadPrinter();
        case QEvent::Show:
            if (object->findChild<QComboBox*>(QStringLiteral("pageSizeCombo")))
                if (auto* properties = qobject_cast<QDialog*>(object))
                    ShowPage(*properties);
            return false;
        default:
            return false;
        }
    }

private:
    bool IsChosen(const char* button) const
    {
        return findChild<QRadioButton*>(QString::fromLatin1(button))->isChecked();
    }

    QPageRanges FindPages(const QPageRanges& list) const
    {
        const int from = findChild<QSpinBox*>(QStringLiteral("from"))->value();
        const int to = findChild<QSpinBox*>(QStringLiteral("to"))->value();
        QPageRanges wanted;
        if (IsChosen("pagesRadioButton"))
            wanted = list;
        else if (IsChosen("printRange"))
            wanted.addRange(from, std::max(from, to));
        else
            wanted.addRange(minPage(), maxPage());
        // All of these, the odd or the even ones.
        const int set = findChild<QComboBox*>(QStringLiteral("pageSetCombo"))->currentIndex();
        QPageRanges pages;
        for (int page = minPage(); page <= maxPage(); ++page)
            if (wanted.contains(page) && (set == 0 || page % 2 == set % 2))
                pages.addPage(page);
        return pages;
    }

    bool LoadPrinter()
    {
        m_isLoading = true;
        const bool isLoaded = m_load(findChild<QComboBox*>(QStringLiteral("printers"))->currentText());
        m_isLoading = false;
        if (!isLoaded) {
            reject();
            // The window that was shown during the wait has just closed, and some desktops then leave the
            // keyboard to nobody.
            parentWidget()->activateWindow();
        }
        return isLoaded;
    }

    void ShowPage(QDialog& properties)
    {
        auto* fields = new PageFields(properties, m_printer, m_choice);
        connect(&properties, &QDialog::accepted, fields, [this, fields] { m_choice = fields->GetChoice(); });
        connect(&properties, &QDialog::finished, fields, &QObject::deleteLater);
    }

    const Printer& m_printer;
    PageChoice& m_choice;
    const std::function<bool(const QString&)>& m_load;
    QPageRanges m_pages;
    bool m_isLoading = false;
};

} // namespace

void RunPageSetup(const Printer& printer, PageChoice& choice, QWidget* parent)
{
    const auto device = MakeDevice(printer);
    QPageSetupDialog dialog(device.get(), parent);
    const PageFields fields(dialog, printer, choice);
    if (dialog.exec() == QDialog::Accepted)
        choice = fields.GetChoice();
}

std::optional<PrinterAnswers> RunPrinterDialog(const Printer& printer, PageChoice& choice,
                                               const std::function<bool(const QString&)>& load, int pageCount,
                                               QWidget* parent)
{
    const auto device = MakeDevice(printer);
    PrinterDialog dialog(*device, printer, choice, load, parent);
    dialog.setOption(QAbstractPrintDialog::PrintToFile, false);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, pageCount > 1);
    dialog.setMinMax(1, pageCount);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    if (device->printerName() != printer.name && !load(device->printerName()))
        return {};
    PrinterAnswers answers{GetOptions(*device), dialog.GetPages()};
    // Only the chosen pages are made: the printing system would choose among these once more.
    answers.options.erase("page-ranges");
    answers.options.erase("page-set");
    return answers;
}
