#include "BmTabSlipView.h"

#include "BfDocSummary.h"
#include "IconButton.h"
#include "Look.h"
#include "Texts.h"

#include <QMenu>
#include <QMouseEvent>
#include <QShortcut>
#include <QTextDocument>

#include <algorithm>

namespace {

// The least width of a tab whose name is cut in its middle: the number at its end can still be read.
constexpr int leastWidth = 150;

QString GetTabText(const BfDocSummary& file)
{
    return ToQString(file.m_name).replace("&", "&&") + (file.m_bModified ? " *" : "");
}

} // namespace

BmTabSlipView::BmTabSlipView(QWidget* parent)
    : QTabBar(parent), m_list(new IconButton("expanded", GetText("Strings/ToolTips/AllTabs"), this))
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
    auto* files = new QMenu(m_list);
    connect(files, &QMenu::aboutToShow, this, [this, files] { FillList(files); });
    m_list->setMenu(files);
    m_list->setPopupMode(QToolButton::InstantPopup);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->hide();
    connect(this, &QTabBar::tabCloseRequested, this,
            [this](int index) { emit CloseClicked(m_files[size_t(index)]); });
    for (const auto& [keys, step] : {std::pair("Ctrl+Tab", 1), std::pair("Ctrl+PgDown", 1),
                                     std::pair("Ctrl+Shift+Tab", -1), std::pair("Ctrl+PgUp", -1)}) {
        auto* shortcut = new QShortcut(QKeySequence(QString(keys)), this);
        connect(shortcut, &QShortcut::activated, this, [this, step = step] {
            if (count() > 1)
                emit Chosen(m_files[size_t((currentIndex() + step + count()) % count())]);
        });
    }
}

void BmTabSlipView::Show(const std::vector<Summary>& files, const Summary& current)
{
    // Tabs that stay keep their buttons, so that several can be closed one after the other.
    for (int i = count() - 1; i >= 0; --i)
        if (std::ranges::find(files, m_files[size_t(i)]) == files.end()) {
            removeTab(i);
            m_first -= i < m_first;
        }
    m_files = files;
    while (count() < int(files.size()))
        addTab({});
    for (int i = 0; i < count(); ++i) {
        if (const QString text = GetTabText(*files[size_t(i)]); text != tabText(i))
            setTabText(i, text); // which lays out all tabs
        tabButton(i, RightSide)->setAccessibleName(GetText("Menu/File/Close") + ": " + tabText(i));
        setTabToolTip(i, Qt::convertFromPlainText(ToQString(files[size_t(i)]->m_sourcePath)));
    }
    const auto place = std::ranges::find(files, current);
    setCurrentIndex(place == files.end() ? -1 : int(place - files.begin()));
    FitTabs();
    setElideMode(elideMode()); // places the tabs anew
}

QSize BmTabSlipView::sizeHint() const
{
    return {QTabBar::sizeHint().width(), Look::tabBarHeight};
}

QSize BmTabSlipView::tabSizeHint(int index) const
{
    const QSize size = QTabBar::tabSizeHint(index);
    return {std::clamp(size.width(), m_narrowestTab, m_widestTab), size.height()};
}

void BmTabSlipView::FitTabs()
{
    std::vector<int> widths;
    int least = 0;
    for (int i = 0; i < count(); ++i) {
        widths.push_back(QTabBar::tabSizeHint(i).width());
        least += std::min(widths.back(), leastWidth);
    }
    m_list->setVisible(least > width());
    if (least > width()) {
        // All of one width, so that each stands where another one stood.
        const int room = width() - m_list->width();
        const int tabCount = std::clamp(room / leastWidth, 1, count());
        m_narrowestTab = m_widestTab = room / tabCount;
        m_list->move(room, (height() - m_list->height()) / 2);
        return ShowTabs(tabCount);
    }
    m_narrowestTab = 0;
    ShowTabs(count());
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

// Shows only so many tabs. The current one is always among them.
void BmTabSlipView::ShowTabs(int tabCount)
{
    const int current = std::max(currentIndex(), 0);
    m_first = std::clamp(m_first, std::max(current - tabCount + 1, 0), current);
    m_first = std::min(m_first, count() - tabCount);
    for (int i = 0; i < count(); ++i)
        setTabVisible(i, i >= m_first && i < m_first + tabCount);
}

void BmTabSlipView::FillList(QMenu* menu)
{
    menu->clear();
    for (int i = 0; i < count(); ++i) {
        QAction* const action = menu->addAction(GetTabText(*m_files[size_t(i)]), this,
                                                [this, file = m_files[size_t(i)]] { emit Chosen(file); });
        action->setCheckable(true);
        action->setChecked(i == currentIndex());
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
