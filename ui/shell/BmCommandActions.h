#pragma once

#include "BmCommand.h"

#include <map>
#include <memory>
#include <vector>

class QAction;
class QKeySequence;
class QMenu;
class QMenuBar;
struct BmCommandRow;

// The actions and menus made from the table of commands. Each command has one action, which all menus and
// toolbars share.
class BmCommandActions
{
public:
    BmCommandActions();
    ~BmCommandActions();
    BmCommandActions(const BmCommandActions&) = delete;
    BmCommandActions& operator=(const BmCommandActions&) = delete;

    QAction* Get(BmCommand command) const { return m_entries.at(command).action; }
    void FillMenuBar(QMenuBar* bar) const;
    // Runs the enabled command with this shortcut. Returns false when there is none.
    bool RunShortcut(const QKeySequence& keys) const;

    // Asks each command anew whether it is there, enabled and ticked, and what it is called.
    void Refresh() const;
    // Like Refresh, but only enables and disables, so that nothing moves below the pointer.
    void RefreshEnabled() const;

private:
    struct Entry
    {
        QAction* action = nullptr;                  // belongs to its menu
        const BmCommandRow* rows[2] = {};           // the second one, if any, for another layout
        const BmCommandRow* FindPresentRow() const; // null if the present layout doesn't have the command
        void Run() const;
    };

    void AddCommand(QMenu* menu, const BmCommandRow& row);
    QMenu* AddSubmenu(QMenu* menu, const BmCommandRow& row);

    std::vector<std::unique_ptr<QMenu>> m_menus; // of the menu bar
    std::map<BmCommand, Entry> m_entries;
};
