#include "BmCommandActions.h"

#include "BfOperationSettings.h"
#include "BmCommandTable.h"
#include "BusyWatch.h"
#include "IBmApplication.h"
#include "Icons.h"
#include "PendingInput.h"
#include "Texts.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>

#include <algorithm>

namespace {

QList<QKeySequence> ReadShortcuts(const char* text)
{
    QList<QKeySequence> shortcuts;
    for (const QString& keys : QString(text).split(' ', Qt::SkipEmptyParts))
        shortcuts << QKeySequence(keys, QKeySequence::PortableText);
    return shortcuts;
}

bool CanRun(const BmCommandRow* row)
{
    return row && (!row->isEnabled || row->isEnabled());
}

} // namespace

BmCommandActions::BmCommandActions()
{
    std::vector<QMenu*> open;
    for (const BmCommandRow& row : BmGetCommandTable()) {
        switch (row.kind) {
        case BmCommandRow::Menu:
            m_menus.push_back(std::make_unique<QMenu>(GetMenuText(row.text)));
            open.push_back(m_menus.back().get());
            break;
        case BmCommandRow::Submenu:
            open.push_back(AddSubmenu(open.back(), row));
            break;
        case BmCommandRow::End:
            open.pop_back();
            break;
        case BmCommandRow::Line:
            open.back()->addSeparator();
            break;
        case BmCommandRow::Command:
            AddCommand(open.back(), row);
            break;
        }
    }
}

BmCommandActions::~BmCommandActions() = default;

void BmCommandActions::AddCommand(QMenu* menu, const BmCommandRow& row)
{
    Entry& entry = m_entries[row.command];
    if (entry.action) {
        entry.rows[1] = &row;
    } else {
        entry.rows[0] = &row;
        entry.action = menu->addAction(GetMenuText(row.text));
        if (row.icon)
            entry.action->setIcon(Icons::Get(row.icon));
        QObject::connect(entry.action, &QAction::triggered, menu, [&entry] {
            if (!IsWindowBusy())
                entry.Run();
            BmGetApplication()->_checkCommandUI(); // Qt has changed the tick with the click, perhaps wrongly
        });
    }
    if (row.isTicked)
        entry.action->setCheckable(true);
}

QMenu* BmCommandActions::AddSubmenu(QMenu* menu, const BmCommandRow& row)
{
    QMenu* const submenu = menu->addMenu(GetMenuText(row.text));
    QAction* const action = submenu->menuAction();
    if (row.icon)
        action->setIcon(Icons::Get(row.icon));
    action->setIconVisibleInMenu(false);
    m_entries[row.command] = {action, {&row}};
    if (row.fill)
        QObject::connect(submenu, &QMenu::aboutToShow, submenu, [submenu, fill = row.fill] {
            submenu->clear();
            fill(submenu);
        });
    return submenu;
}

void BmCommandActions::FillMenuBar(QMenuBar* bar) const
{
    // Escape closes a menu, but Qt would leave the keys to the bar until it is pressed once more.
    const auto leave = [bar] {
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        if (bar->hasFocus() && !QApplication::activePopupWidget())
            static_cast<QObject*>(bar)->event(&escape);
    };
    for (const auto& menu : m_menus) {
        bar->addMenu(menu.get());
        QObject::connect(menu.get(), &QMenu::aboutToHide, bar, leave, Qt::QueuedConnection);
    }
}

bool BmCommandActions::RunShortcut(const QKeySequence& keys) const
{
    const auto found = std::ranges::find_if(m_entries, [&](const auto& each) {
        return each.second.action->isEnabled() && each.second.action->shortcuts().contains(keys);
    });
    if (found == m_entries.end())
        return false;
    found->second.action->trigger();
    return true;
}

const BmCommandRow* BmCommandActions::Entry::FindPresentRow() const
{
    const int layout = (1 << BfGetViewMode()) >> BF_VIEW_MODE_THUMBNAIL; // 0 before the first layout is shown
    for (const BmCommandRow* const row : rows)
        if (row && row->layouts & layout)
            return row;
    return nullptr;
}

void BmCommandActions::Entry::Run() const
{
    TakePendingInput();
    // The command may have become unavailable since its menu or button was painted.
    if (const BmCommandRow* const row = FindPresentRow(); CanRun(row))
        row->run(row->value);
}

void BmCommandActions::RefreshEnabled() const
{
    for (const auto& [command, entry] : m_entries)
        entry.action->setEnabled(CanRun(entry.FindPresentRow()));
}

void BmCommandActions::Refresh() const
{
    if (!BfGetViewMode())
        return; // the first layout is still to come
    RefreshEnabled();
    for (const auto& [command, entry] : m_entries) {
        const BmCommandRow* const row = entry.FindPresentRow();
        entry.action->setVisible(row);
        if (!row)
            continue;
        entry.action->setShortcuts(ReadShortcuts(row->shortcuts ? row->shortcuts : entry.rows[0]->shortcuts));
        if (entry.action->isCheckable())
            entry.action->setChecked(row->isTicked && row->isTicked(row->value));
        if (row->getText)
            entry.action->setText(row->getText());
    }
}
