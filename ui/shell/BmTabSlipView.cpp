#include "BmTabSlipView.h"

#include "BfDocSummary.h"
#include "Look.h"
#include "Texts.h"

#include <QMouseEvent>
#include <QShortcut>
#include <QTextDocument>

#include <algorithm>

namespace {

// Of a tab whose name is cut. Where they need more room, they can be scrolled.
constexpr int leastWidth = 110;

} // namespace

BmTabSlipView::BmTabSlipView(QWidget* parent) : QTabBar(parent), m_widestTab(QWIDGETSIZE_MAX)
{
    setDocumentMode(true);
    setTabsClosable(true);
    setExpanding(false);
    setElideMode(Qt::ElideMiddle);
    setFocusPolicy(Qt::NoFocus);
    QPalette ground = palette();
    ground.setColor(QPalette::Window, Look::line);
    setPalette(ground);
    setAutoFillBackground(true);
    connect(this, &QTabBar::tabCloseRequested, this,
            [this](int index) { emit CloseClicked(m_files[size_t(index)]); });
    for (const auto& [keys, step] : {std::pair("Ctrl+PgUp", -1), std::pair("Ctrl+PgDown", 1)}) {
        auto* shortcut = new QShortcut(QKeySequence(QString(keys)), this);
        connect(shortcut, &QShortcut::activated, this, [this, step = step] {
            const int index = currentIndex() + step;
            if (index >= 0 && index < count())
                emit Chosen(m_files[size_t(index)]);
        });
    }
}

void BmTabSlipView::Show(const std::vector<Summary>& files, const Summary& current)
{
    // Tabs that stay keep their buttons, so that several can be closed one after the other.
    for (int i = count() - 1; i >= 0; --i)
        if (std::ranges::find(files, m_files[size_t(i)]) == files.end())
            removeTab(i);
    m_files = files;
    while (count() < int(files.size()))
        addTab({});
    for (int i = 0; i < count(); ++i) {
        const BfDocSummary& file = *files[size_t(i)];
        QString text = ToQString(file.m_name).replace("&", "&&");
        if (file.m_bModified)
            text += " *";
        setTabText(i, text);
        setTabToolTip(i, Qt::convertFromPlainText(ToQString(file.m_sourcePath)));
    }
    FitTabs();
    setElideMode(elideMode()); // places the tabs anew
    const auto place = std::ranges::find(files, current);
    setCurrentIndex(place == files.end() ? -1 : int(place - files.begin()));
}

QSize BmTabSlipView::sizeHint() const
{
    return {QTabBar::sizeHint().width(), Look::tabBarHeight};
}

QSize BmTabSlipView::tabSizeHint(int index) const
{
    const QSize size = QTabBar::tabSizeHint(index);
    return {std::min(size.width(), m_widestTab), size.height()};
}

void BmTabSlipView::FitTabs()
{
    std::vector<int> widths;
    for (int i = 0; i < count(); ++i)
        widths.push_back(QTabBar::tabSizeHint(i).width());
    std::ranges::sort(widths);
    // Each in turn gets what it needs, or an equal share of what is left.
    int left = width();
    m_widestTab = QWIDGETSIZE_MAX;
    for (size_t i = 0; i < widths.size(); ++i) {
        const int share = left / int(widths.size() - i);
        if (widths[i] > share) {
            m_widestTab = std::max(share, leastWidth);
            return;
        }
        left -= widths[i];
    }
}

void BmTabSlipView::resizeEvent(QResizeEvent* event)
{
    FitTabs();
    QTabBar::resizeEvent(event);
}

void BmTabSlipView::mousePressEvent(QMouseEvent* event)
{
    const int index = tabAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && index >= 0)
        emit Chosen(m_files[size_t(index)]);
}

void BmTabSlipView::wheelEvent(QWheelEvent* event)
{
    event->ignore(); // it would choose other tabs
}
