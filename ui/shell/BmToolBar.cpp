#include "BmToolBar.h"

#include "BfOperationSettings.h"
#include "BmApplication.h"
#include "BmCommandTable.h"
#include "BmReadout.h"
#include "BmZoomBox.h"
#include "BrowserCommands.h"
#include "EditCommands.h"
#include "Icons.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>

using enum BmCommand;

namespace {

constexpr int switchWidth = 293; // up to where the folder tree ends, at first
constexpr int switchSpacing = 4;

QAction* GetAction(BmCommand command)
{
    return BmApplication::Get().GetCommandAction(command);
}

// When the pointer leaves the button while its menu is open, nobody tells the button.
void ForgetPointerAfter(const QMenu* menu, QToolButton* button)
{
    QObject::connect(menu, &QMenu::aboutToHide, button, [button] {
        button->setAttribute(Qt::WA_UnderMouse,
                             button->rect().contains(button->mapFromGlobal(QCursor::pos())));
        button->update();
    });
}

} // namespace

BmToolBar::BmToolBar(int viewMode, QWidget* parent) : QToolBar(parent)
{
    setMovable(false);
    setMinimumHeight(Look::toolBarHeight); // more when a narrow window shows the rest in a second row
    AddLayoutSwitch();
    if (viewMode == BF_VIEW_MODE_EDIT) {
        AddEditTools();
    } else {
        AddBrowserTools();
        if (viewMode == BF_VIEW_MODE_LIGHTBOX) {
            addSeparator();
            AddZoom(true);
            addSeparator();
            AddMenuButton(GridMenu);
            AddGroup({Navigator, Histogram, DevelopmentSettings});
        }
        AddSpace();
        m_sort = AddMenuButton(SortMenu);
        m_sort->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    }
    connect(&BmApplication::Get(), &BmApplication::CommandsRefreshed, this, &BmToolBar::Refresh);
}

void BmToolBar::AddLayoutSwitch()
{
    auto* group = new QWidget;
    group->setFixedWidth(switchWidth);
    auto* buttons = new QHBoxLayout(group);
    buttons->setContentsMargins(0, 0, 0, 0);
    buttons->setSpacing(switchSpacing);
    for (const BmCommand command : {LayoutThumbnails, LayoutLightbox, LayoutEdit}) {
        auto* button = new QToolButton;
        button->setDefaultAction(GetAction(command));
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus); // as all others of a toolbar
        buttons->addWidget(button);
    }
    buttons->addStretch();
    addWidget(group);
}

void BmToolBar::AddBrowserTools()
{
    AddGroup({RotateLeft, RotateRight});
    addSeparator();
    AddGroup({CopySettings, PasteSettings});
    addSeparator();
    AddGroup({SaveSeveral});
    AddMenuButton(SendToMenu);
    AddGroup({Print});
    addSeparator();
    AddGroup({MoveToTrash});
}

void BmToolBar::AddEditTools()
{
    AddGroup({Open, Save, Export, Print});
    addSeparator();
    AddGroup({Undo, Redo});
    AddSteps(Undo, EditCommands::FillUndoSteps);
    AddSteps(Redo, EditCommands::FillRedoSteps);
    addSeparator();
    AddGroup({CopySettings, PasteSettings});
    addSeparator();
    AddGroup({RotateLeft, RotateRight});
    addSeparator();
    AddGroup({Hand, Magnifier});
    addSeparator();
    AddZoom(false);
    addSeparator();
    AddGroup({Compare});
    m_readout = new BmReadout;
    addWidget(m_readout);
    AddGroup({Navigator, PictureInformation});
}

void BmToolBar::AddGroup(std::initializer_list<BmCommand> commands)
{
    for (const BmCommand command : commands)
        addAction(GetAction(command));
}

void BmToolBar::AddZoom(bool isForLightbox)
{
    AddGroup({ZoomOut});
    m_zoom = new BmZoomBox(isForLightbox);
    addWidget(m_zoom);
    AddGroup({ZoomIn, ZoomFit, ActualPixels});
}

QToolButton* BmToolBar::AddMenuButton(BmCommand command)
{
    auto* button = new QToolButton;
    button->setDefaultAction(GetAction(command));
    button->setPopupMode(QToolButton::InstantPopup);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    ForgetPointerAfter(GetAction(command)->menu(), button);
    addWidget(button);
    return button;
}

// Adds a menu of steps to the button of the command. It opens when the button is held.
void BmToolBar::AddSteps(BmCommand command, void (*fill)(QMenu*))
{
    auto* button = qobject_cast<QToolButton*>(widgetForAction(GetAction(command)));
    auto* steps = new QMenu(button);
    connect(steps, &QMenu::aboutToShow, steps, [steps, fill] {
        steps->clear();
        fill(steps);
    });
    ForgetPointerAfter(steps, button);
    button->setMenu(steps);
    button->setPopupMode(QToolButton::DelayedPopup);
}

void BmToolBar::AddSpace()
{
    auto* space = new QWidget;
    space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    addWidget(space);
}

void BmToolBar::ShowReadout(const QString& text)
{
    m_readout->Show(text);
}

void BmToolBar::Refresh()
{
    if (!isVisible())
        return;
    if (m_zoom)
        m_zoom->Refresh();
    if (!m_sort)
        return;
    // The button says how the pictures are sorted.
    for (const BmCommandRow& row : BmGetCommandTable())
        if (row.run == BrowserCommands::SortBy && GetAction(row.command)->isChecked())
            m_sort->setText(GetAction(row.command)->iconText());
    m_sort->setIcon(Icons::Get(BrowserCommands::IsAscending(true) ? "sort-ascending" : "sort-descending"));
}
