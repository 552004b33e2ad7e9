#include "LuvaraStyle.h"

#include "ControlParts.h"
#include "Icons.h"
#include "Look.h"

#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QFileDialog>
#include <QGroupBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QStyleFactory>
#include <QTreeView>

#include <algorithm>

using namespace ControlParts;

namespace {

constexpr QColor iconColor{0xD8, 0xD8, 0xD8};

constexpr int buttonPadding = 12;  // beside the text of a button
constexpr int fieldPadding = 6;    // beside the text of a field
constexpr int menuTextPadding = 8; // beside the text of a menu button
constexpr int toolPadding = 4;
constexpr int tabHeight = 24;
constexpr int menuMargin = 4;     // above the first and below the last entry
constexpr int menuLineHeight = 9; // with the free space around it
constexpr int menuBarMargin = 4;
constexpr int menuBarPadding = 8; // beside the text of a menu
constexpr int tabCloseMargin = 8;

QRect GetScrollPart(const QStyleOptionSlider& bar, QStyle::SubControl part)
{
    const QRect whole = bar.rect;
    const QRect handle = GetScrollHandle(bar);
    const bool isHorizontal = bar.orientation == Qt::Horizontal;
    const bool isBefore = (part == QStyle::SC_ScrollBarSubPage) != bar.upsideDown;
    switch (part) {
    case QStyle::SC_ScrollBarGroove:
        return whole;
    case QStyle::SC_ScrollBarSlider:
        return handle;
    case QStyle::SC_ScrollBarSubPage:
    case QStyle::SC_ScrollBarAddPage:
        if (isHorizontal)
            return isBefore ? QRect(whole.topLeft(), QPoint(handle.left() - 1, whole.bottom()))
                            : QRect(QPoint(handle.right() + 1, whole.top()), whole.bottomRight());
        return isBefore ? QRect(whole.topLeft(), QPoint(whole.right(), handle.top() - 1))
                        : QRect(QPoint(whole.left(), handle.bottom() + 1), whole.bottomRight());
    default:
        return {}; // no buttons at the ends
    }
}

// Whether the wheel may change a control: only with the focus, and never in a palette, docked or floating,
// nor in anything else that scrolls. There the user wants to see what lies below.
bool MayTakeWheel(const QWidget& control)
{
    const QWidget* outer = &control;
    while (!outer->isWindow() && !qobject_cast<const QAbstractScrollArea*>(outer))
        outer = outer->parentWidget();
    return control.hasFocus() && !qobject_cast<const QAbstractScrollArea*>(outer) &&
           outer->windowType() != Qt::Tool;
}

// Whether a control may react to a key. In dialogs, Return is for the default button: GNOME's theme would let
// it press whatever has the focus, and group boxes wouldn't pass it on.
bool MayTakeKey(const QWidget& control, const QKeyEvent& event)
{
    const bool isReturn = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    if (!isReturn || !qobject_cast<const QDialog*>(control.window()))
        return true;
    if (const auto* const list = qobject_cast<const QComboBox*>(&control))
        return list->isEditable();
    if (const auto* const button = qobject_cast<const QPushButton*>(&control))
        return button->autoDefault();
    return !qobject_cast<const QCheckBox*>(&control) && !qobject_cast<const QRadioButton*>(&control) &&
           !qobject_cast<const QGroupBox*>(&control);
}

bool MayTake(const QWidget& control, const QEvent& event)
{
    switch (event.type()) {
    case QEvent::Wheel:
        return MayTakeWheel(control);
    case QEvent::KeyPress:
        return MayTakeKey(control, static_cast<const QKeyEvent&>(event));
    default:
        return true;
    }
}

// Makes the columns with sizes and dates wide enough for their texts. The names of files get the rest.
void ArrangeColumns(QHeaderView& header)
{
    header.setSectionResizeMode(QHeaderView::ResizeToContents);
    header.setSectionResizeMode(0, QHeaderView::Stretch);
    header.setStretchLastSection(false);
}

} // namespace

LuvaraStyle::LuvaraStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}

void LuvaraStyle::polish(QApplication* application)
{
    QProxyStyle::polish(application);
    application->setPalette(Look::GetPalette());
    application->setFont(Look::GetTextFont());
}

void LuvaraStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    const bool takesWheel = qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget) ||
                            qobject_cast<QSlider*>(widget);
    if (takesWheel && widget->focusPolicy() == Qt::WheelFocus)
        widget->setFocusPolicy(Qt::StrongFocus);
    if (takesWheel || qobject_cast<QAbstractItemView*>(widget) || qobject_cast<QAbstractButton*>(widget) ||
        qobject_cast<QGroupBox*>(widget))
        widget->installEventFilter(this);
    if (qobject_cast<QLineEdit*>(widget))
        widget->setAttribute(Qt::WA_Hover);
    if (auto* const button = qobject_cast<QPushButton*>(widget);
        button && !qobject_cast<QDialog*>(widget->window()))
        button->setAutoDefault(true); // Return presses it, as in dialogs
    // What is dropped on a tool tip must reach what lies below it. Without WindowStaysOnTopHint, the toolkit
    // makes the window anew on X11, and the new one would take the drop.
    if (widget->windowType() == Qt::ToolTip)
        widget->setWindowFlags(widget->windowFlags() | Qt::WindowTransparentForInput |
                               Qt::WindowStaysOnTopHint);
    // The paper in the toolkit's page setup has the colours of buttons, which are dark.
    const QWidget* const parent = widget->parentWidget();
    if (parent && parent->inherits("QPageSetupWidget") && widget->objectName() == QLatin1String("preview"))
        widget->setPalette(QPalette(Qt::white));
}

void LuvaraStyle::unpolish(QWidget* widget)
{
    widget->removeEventFilter(this);
    QProxyStyle::unpolish(widget);
}

bool LuvaraStyle::eventFilter(QObject* object, QEvent* event)
{
    auto* widget = qobject_cast<QWidget*>(object);
    const bool isView = qobject_cast<QAbstractItemView*>(object) != nullptr;
    if (isView && (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut))
        widget->update(); // its frame shows the focus
    if (auto* const files = qobject_cast<QTreeView*>(object);
        files && event->type() == QEvent::Show && qobject_cast<QFileDialog*>(files->window()))
        ArrangeColumns(*files->header()); // which has its columns only now
    if (isView || MayTake(*widget, *event))
        return QProxyStyle::eventFilter(object, event);
    event->ignore(); // the parent gets it
    return true;
}

int LuvaraStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric) {
    case PM_SmallIconSize:
    case PM_ButtonIconSize:
    case PM_ToolBarIconSize:
    case PM_TabBarIconSize:
    case PM_ListViewIconSize:
        return Look::iconSize;
    case PM_MessageBoxIconSize:
        return 24;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return tickSize;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return tickSpacing;
    case PM_SliderLength:
        return knobSize.width();
    case PM_SliderThickness:
    case PM_SliderControlThickness:
        return Look::controlHeight;
    case PM_ScrollBarExtent:
        return Look::scrollBarWidth;
    case PM_ScrollBarSliderMin:
        return scrollHandleLength;
    case PM_ScrollView_ScrollBarSpacing:
    case PM_ScrollView_ScrollBarOverlap:
    case PM_TabBarBaseOverlap:
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabShiftHorizontal:
        return 0;
    case PM_TabBarTabHSpace:
        return 2 * buttonPadding;
    case PM_TabCloseIndicatorWidth:
    case PM_TabCloseIndicatorHeight:
        return Look::iconSize;
    case PM_DefaultFrameWidth:
        return 1;
    case PM_MenuPanelWidth:
        return 1;
    case PM_MenuVMargin:
        return menuMargin;
    case PM_MenuBarHMargin:
        return menuBarMargin;
    case PM_MenuBarItemSpacing:
        return 0;
    case PM_HeaderMargin:
        return 5; // as the margin of the texts below
    case PM_HeaderDefaultSectionSizeVertical:
        return Look::listRowHeight;
    case PM_FocusFrameHMargin:
        return 4;
    case PM_ToolBarFrameWidth:
        return 8;
    case PM_ToolBarExtensionExtent:
        return Look::iconSize;
    case PM_ToolBarItemMargin:
        return 0;
    case PM_ToolBarItemSpacing:
        return 4;
    case PM_ToolBarSeparatorExtent:
        return 17;
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
        return Look::dialogSpacing;
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        return widget && widget->isWindow() ? Look::dialogMargin : 0;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int LuvaraStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                           QStyleHintReturn* data) const
{
    switch (hint) {
    case SH_Slider_AbsoluteSetButtons:
        return Qt::LeftButton; // a click on the groove goes there
    case SH_Slider_PageSetButtons:
        return Qt::NoButton;
    case SH_Button_FocusPolicy:
        return Qt::StrongFocus;
    case SH_DialogButtonLayout:
        return QDialogButtonBox::GnomeLayout; // the default one last
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_EtchDisabledText:
        return 0;
    case SH_UnderlineShortcut:
        return qobject_cast<const QMenu*>(widget) != nullptr; // nowhere else
    case SH_FormLayoutLabelAlignment:
        return int(Qt::AlignRight | Qt::AlignVCenter);
    case SH_ItemView_ShowDecorationSelected:
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
}

QSize LuvaraStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                                    const QWidget* widget) const
{
    const QSize usual = QProxyStyle::sizeFromContents(type, option, size, widget);
    switch (type) {
    case CT_PushButton:
        return {size.width() + 2 * buttonPadding, Look::controlHeight};
    case CT_ComboBox:
        return {size.width() + menuTextPadding + menuArrowWidth, Look::controlHeight};
    case CT_LineEdit:
        return {size.width() + 2 * fieldPadding, Look::controlHeight};
    case CT_CheckBox:
    case CT_RadioButton:
        // Qt leaves 4 behind the text, as if the next control followed without a distance.
        return {usual.width() - 3, std::max(usual.height(), Look::controlHeight)};
    case CT_ToolButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        const bool hasArrow =
            button && HasMenuArrow(*button) && !(button->features & QStyleOptionToolButton::MenuButtonPopup);
        const int width = button && HasIconAndText(*button)
                              ? toolIconMargin + Look::iconSize + toolTextGap +
                                    button->fontMetrics.horizontalAdvance(button->text) + toolTextMargin
                              : size.width() + 2 * toolPadding;
        const bool hasText = button && button->toolButtonStyle != Qt::ToolButtonIconOnly;
        return {width + (hasArrow ? toolArrowWidth : 0),
                std::max(size.height() + (hasText ? 0 : 2 * toolPadding), Look::iconButtonSize)};
    }
    case CT_ItemViewItem:
        return {usual.width(), std::max(usual.height(), Look::listRowHeight)};
    case CT_HeaderSection:
        return {usual.width(), headerHeight};
    case CT_ProgressBar:
        return {size.width(), progressHeight};
    case CT_MenuBarItem:
        return {size.width() + 2 * menuBarPadding, Look::menuBarHeight};
    case CT_MenuItem: {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        const bool isLine = item && item->menuItemType == QStyleOptionMenuItem::Separator;
        return {usual.width(), isLine ? menuLineHeight : Look::listRowHeight};
    }
    case CT_TabBarTab: {
        const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option);
        return tab && tab->documentMode ? QSize(size.width(), Look::tabBarHeight)
                                        : QSize(size.width() + tabGap, tabHeight + tabDistance);
    }
    default:
        return usual;
    }
}

QRect LuvaraStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const
{
    switch (element) {
    case SE_LineEditContents: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        if (!frame || frame->lineWidth <= 0)
            return option->rect.adjusted(0, 0, 0, -1);
        const int side = fieldPadding - 2; // the field itself adds 2
        const auto* field = qobject_cast<const QLineEdit*>(widget);
        return field && field->alignment() & Qt::AlignRight // such a field keeps 2 free for its cursor
                   ? option->rect.adjusted(-1, 0, 2 - side, -1)
                   : option->rect.adjusted(side, 0, -side, -1);
    }
    case SE_TabWidgetTabContents: // below the line
        return QProxyStyle::subElementRect(SE_TabWidgetTabPane, option, widget)
            .adjusted(0, 1 + Look::dialogMargin, 0, 0);
    case SE_TabBarTabText:
    case SE_TabBarTabRightButton:
    case SE_TabBarTabLeftButton: {
        const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option);
        const QRect rect = QProxyStyle::subElementRect(element, option, widget);
        if (tab && !tab->documentMode)
            return rect.translated(-tabGap / 2, -tabDistance / 2);
        return element == SE_TabBarTabRightButton ? rect.translated(buttonPadding - tabCloseMargin, 0) : rect;
    }
    default:
        return QProxyStyle::subElementRect(element, option, widget);
    }
}

QRect LuvaraStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                  const QWidget* widget) const
{
    const QRect whole = option->rect;
    if (control == CC_Slider) {
        const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (slider && slider->orientation == Qt::Horizontal)
            return part == SC_SliderHandle ? GetKnob(*slider) : whole;
    }
    if (control == CC_ScrollBar) {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        return bar ? GetScrollPart(*bar, part) : QRect();
    }
    if (control == CC_ComboBox) {
        const QRect arrow(whole.right() + 1 - menuArrowWidth, whole.y(), menuArrowWidth, whole.height());
        if (part == SC_ComboBoxArrow)
            return visualRect(option->direction, whole, arrow);
        if (part == SC_ComboBoxEditField)
            return visualRect(option->direction, whole,
                              whole.adjusted(menuTextPadding - 1, 1, 1 - menuArrowWidth, -1));
    }
    if (control == CC_ToolButton) {
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        const bool isSplit = button && button->features & QStyleOptionToolButton::MenuButtonPopup;
        const int end = isSplit ? toolArrowWidth : 0;
        const QRect rect = part == SC_ToolButtonMenu
                               ? QRect(whole.right() + 1 - end, whole.y(), end, whole.height())
                               : whole.adjusted(0, 0, -end, 0);
        return visualRect(option->direction, whole, rect);
    }
    if (control == CC_GroupBox) {
        const auto* group = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
        if (group && !(group->subControls & SC_GroupBoxCheckBox)) {
            const QRect title = GetGroupTitle(*group);
            if (part == SC_GroupBoxLabel)
                return title;
            if (part == SC_GroupBoxContents)
                return whole.adjusted(0, title.height() ? title.height() + 8 : 0, 0, -Look::dialogMargin);
            return whole;
        }
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

QIcon LuvaraStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const
{
    struct Standard
    {
        StandardPixmap icon;
        const char* name;
        QColor color;
    };
    static constexpr Standard icons[] = {
        {SP_MessageBoxInformation, "information", iconColor},
        {SP_MessageBoxQuestion, "information", iconColor},
        {SP_MessageBoxWarning, "warning", Look::warning},
        {SP_MessageBoxCritical, "error", Look::error},
        {SP_ComputerIcon, "volume", iconColor},
        {SP_DriveHDIcon, "volume", iconColor},
        {SP_DirHomeIcon, "folder-user", iconColor},
        {SP_DirIcon, "folder", iconColor},
        {SP_DirClosedIcon, "folder", iconColor},
        {SP_DirOpenIcon, "open", iconColor},
        {SP_TrashIcon, "trash", iconColor},
        {SP_ArrowBack, "back", iconColor},
        {SP_ArrowForward, "forward", iconColor},
        {SP_ToolBarHorizontalExtensionButton, "collapsed", iconColor},
        {SP_FileDialogBack, "back", iconColor},
        {SP_FileDialogToParent, "up", iconColor},
        {SP_FileDialogNewFolder, "folder-new", iconColor},
        {SP_FileDialogListView, "layout-thumbnails", iconColor},
        {SP_FileDialogDetailedView, "settings-list", iconColor},
        {SP_BrowserReload, "refresh", iconColor},
        {SP_LineEditClearButton, "close", Look::quietText},
    };
    if (icon == SP_FileIcon) { // an empty place, so that the names of files and folders begin at one edge
        QPixmap empty(Look::iconSize, Look::iconSize);
        empty.fill(Qt::transparent);
        return empty;
    }
    for (const Standard& standard : icons)
        if (standard.icon == icon)
            return Icons::Get(standard.name, standard.color);
    return QProxyStyle::standardIcon(icon, option, widget);
}
