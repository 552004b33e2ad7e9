#include "LuvaraStyle.h"

#include "Icons.h"
#include "Look.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>
#include <QSlider>
#include <QStyleFactory>
#include <QStyleOption>

#include <algorithm>

namespace {

constexpr QColor none{0, 0, 0, 0};
constexpr QColor knob{0xC0, 0xC0, 0xC0};
constexpr QColor knobHover{0xD8, 0xD8, 0xD8};
constexpr QColor tickedHover{0x66, 0x66, 0x66};
constexpr QColor disabledMark{0x84, 0x84, 0x84};

constexpr int tickSize = 14;
constexpr int tickSpacing = 6;
constexpr QSize knobSize{8, 14};
constexpr int grooveHeight = 4;
constexpr int neutralHeight = 12;
constexpr int buttonPadding = 12;  // beside the text of a button
constexpr int fieldPadding = 6;    // beside that of a field
constexpr int menuTextPadding = 8; // and of a menu button,
constexpr int menuArrowWidth = 24; // with its arrow
constexpr int toolPadding = 4;
constexpr int toolTextMargin = 7; // at both ends of a tool button with icon and text
constexpr int toolTextGap = 5;    // between these two
constexpr int toolArrowWidth = 14;
constexpr double smallArrow = 0.8; // beside texts
constexpr double tinyArrow = 0.5;  // one above the other
constexpr int scrollHandleWidth = 6;
constexpr int scrollHandleLength = 24; // at least
constexpr int progressHeight = 8;
constexpr int headerHeight = 20;
constexpr int tabHeight = 24;
constexpr int tabDistance = 8; // between the tabs of a dialog and the line below them
constexpr int tabGap = 4;
constexpr int menuMargin = 4; // above the first and below the last entry
constexpr int starSize = 13;  // in menus
constexpr int starDistance = 13;

bool Has(const QStyleOption* option, QStyle::StateFlag flag)
{
    return option->state.testFlag(flag);
}

bool IsEnabled(const QStyleOption* option)
{
    return Has(option, QStyle::State_Enabled);
}

bool IsHovered(const QStyleOption* option)
{
    return IsEnabled(option) && Has(option, QStyle::State_MouseOver);
}

bool IsFocused(const QStyleOption* option)
{
    return IsEnabled(option) && Has(option, QStyle::State_HasFocus);
}

void DrawBox(QPainter* painter, QRectF rect, const QColor& fill, const QColor& outline,
             qreal corner = Look::corner)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(fill);
    painter->setPen(Qt::NoPen);
    if (outline.alpha()) {
        painter->setPen(QPen(outline, 1));
        rect.adjust(0.5, 0.5, -0.5, -0.5); // a pen is centred on the path
        corner -= 0.5;
    }
    painter->drawRoundedRect(rect, corner, corner);
    painter->restore();
}

// An open line in a square of 16, in the middle of the rectangle.
void DrawLines(QPainter* painter, const QRectF& rect, std::initializer_list<QPointF> points,
               const QColor& color, qreal angle = 0, qreal scale = 1)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, 1.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->translate(rect.center());
    painter->rotate(angle);
    painter->scale(scale, scale);
    painter->translate(-8, -8);
    painter->drawPolyline(points.begin(), int(points.size()));
    painter->restore();
}

void DrawChevron(QPainter* painter, const QRectF& rect, Qt::ArrowType type, const QColor& color,
                 qreal scale = 1)
{
    static constexpr std::pair<Qt::ArrowType, int> angles[] = {
        {Qt::DownArrow, 0}, {Qt::LeftArrow, 90}, {Qt::UpArrow, 180}, {Qt::RightArrow, 270}};
    for (const auto& [arrow, angle] : angles)
        if (arrow == type)
            DrawLines(painter, rect, {{4, 6}, {8, 10}, {12, 6}}, color, angle, scale);
}

QColor TextColor(const QStyleOption* option)
{
    return IsEnabled(option) ? Look::text : Look::disabledText;
}

QColor ButtonFill(const QStyleOption* option)
{
    if (!IsEnabled(option))
        return Has(option, QStyle::State_On) ? Look::raised : none;
    if (Has(option, QStyle::State_Sunken))
        return Look::pressed;
    if (Has(option, QStyle::State_On))
        return IsHovered(option) ? tickedHover : Look::pressed;
    return IsHovered(option) ? Look::hover : Look::raised;
}

void DrawButton(QPainter* painter, const QStyleOption* option, bool isDefault = false)
{
    const QColor outline = IsFocused(option)                ? Look::accent
                           : isDefault && IsEnabled(option) ? Look::quietText
                                                            : Look::line;
    DrawBox(painter, option->rect, ButtonFill(option), outline);
}

// Nothing is seen of a flat button unless it says something.
void DrawFlatButton(QPainter* painter, const QStyleOption* option)
{
    const bool isFilled = IsHovered(option) || Has(option, QStyle::State_On) ||
                          (IsEnabled(option) && Has(option, QStyle::State_Sunken));
    DrawBox(painter, option->rect, isFilled ? ButtonFill(option) : none,
            IsFocused(option) ? Look::accent : none);
}

void DrawField(QPainter* painter, const QStyleOption* option)
{
    const QColor outline = !IsEnabled(option)  ? Look::line
                           : IsFocused(option) ? Look::accent
                           : IsHovered(option) ? Look::hover
                                               : none;
    DrawBox(painter, option->rect, IsEnabled(option) ? Look::line : none, outline);
}

QRectF CenteredSquare(const QRect& rect, int size)
{
    return QRect(rect.x() + (rect.width() - size) / 2, rect.y() + (rect.height() - size) / 2, size, size);
}

bool HasIconAndText(const QStyleOptionToolButton& button)
{
    return button.toolButtonStyle == Qt::ToolButtonTextBesideIcon && !button.icon.isNull() &&
           !button.text.isEmpty();
}

// An icon alone opens its menu without one.
bool HasMenuArrow(const QStyleOptionToolButton& button)
{
    return button.features & QStyleOptionToolButton::MenuButtonPopup ||
           (button.features & QStyleOptionToolButton::HasMenu &&
            button.toolButtonStyle != Qt::ToolButtonIconOnly);
}

// What tick boxes and radio buttons have in common.
void DrawIndicator(QPainter* painter, const QStyleOption* option, const QRectF& box, qreal corner)
{
    const bool isOn = Has(option, QStyle::State_On) || Has(option, QStyle::State_NoChange);
    const QColor outline = !IsEnabled(option)                                        ? Look::pressed
                           : IsFocused(option)                                       ? Look::accent
                           : IsHovered(option) && !Has(option, QStyle::State_Sunken) ? knob
                           : isOn                                                    ? Look::quietText
                                                                                     : Look::disabledText;
    const QColor fill = !IsEnabled(option)                          ? none
                        : isOn || Has(option, QStyle::State_Sunken) ? Look::pressed
                                                                    : Look::line;
    DrawBox(painter, box, fill, outline, corner);
}

void DrawTickMark(QPainter* painter, const QStyleOption* option, const QRectF& box)
{
    const QColor color = IsEnabled(option) ? Look::text : disabledMark;
    if (Has(option, QStyle::State_NoChange))
        DrawLines(painter, box, {{5, 8}, {11, 8}}, color);
    else if (Has(option, QStyle::State_On))
        DrawLines(painter, box, {{4.5, 8}, {7, 10.5}, {11.5, 5.5}}, color);
}

void DrawTick(QPainter* painter, const QStyleOption* option, const QWidget* widget)
{
    const QRectF box = CenteredSquare(option->rect, tickSize);
    if (!qobject_cast<const QMenu*>(widget)) // there the mark stands alone
        DrawIndicator(painter, option, box, Look::corner);
    DrawTickMark(painter, option, box);
}

void DrawRadio(QPainter* painter, const QStyleOption* option)
{
    const QRectF box = CenteredSquare(option->rect, tickSize);
    DrawIndicator(painter, option, box, tickSize / 2.0);
    if (Has(option, QStyle::State_On))
        DrawBox(painter, box.adjusted(4, 4, -4, -4), IsEnabled(option) ? Look::text : Look::disabledText,
                none);
}

// Where the middle of the knob stands for a value.
int GetKnobCenter(const QStyleOptionSlider& slider, int value)
{
    return slider.rect.x() + knobSize.width() / 2 +
           QStyle::sliderPositionFromValue(slider.minimum, slider.maximum, value,
                                           slider.rect.width() - knobSize.width(), slider.upsideDown);
}

QRect GetKnob(const QStyleOptionSlider& slider)
{
    return {{GetKnobCenter(slider, slider.sliderPosition) - knobSize.width() / 2,
             slider.rect.y() + (slider.rect.height() - knobSize.height()) / 2},
            knobSize};
}

// From the neutral value to the knob. One in the middle has a thin tick; one at an end begins where the
// groove does.
void DrawFilledPart(QPainter* painter, const QStyleOptionSlider& slider, const QRect& groove, int neutral)
{
    const bool isAtStart = neutral == slider.minimum, isAtEnd = neutral == slider.maximum;
    int from = GetKnobCenter(slider, neutral);
    if (isAtStart || isAtEnd) {
        from = isAtStart != slider.upsideDown ? groove.left() : groove.right() + 1;
    } else {
        const int top = slider.rect.y() + (slider.rect.height() - neutralHeight) / 2;
        painter->fillRect(from, top, 1, neutralHeight, Look::disabledText);
    }
    const int to = GetKnobCenter(slider, slider.sliderPosition);
    QPainterPath part;
    part.addRect(std::min(from, to), groove.y(), std::abs(to - from), groove.height());
    painter->setClipPath(part, Qt::IntersectClip);
    DrawBox(painter, groove, IsEnabled(&slider) ? Look::accent : Look::pressed, none, grooveHeight / 2.0);
}

void DrawSlider(QPainter* painter, const QStyleOptionSlider& slider, const QWidget* widget)
{
    const QRect handle = GetKnob(slider);
    const QRect groove(slider.rect.x(), slider.rect.y() + (slider.rect.height() - grooveHeight) / 2,
                       slider.rect.width(), grooveHeight);
    painter->save();
    // A gap around the knob sets it off from the groove.
    QPainterPath visible, gap;
    visible.addRect(slider.rect);
    gap.addRect(handle.adjusted(-1, 0, 1, 0));
    painter->setClipPath(visible - gap);
    DrawBox(painter, groove, IsEnabled(&slider) ? Look::edge : Look::line, none, grooveHeight / 2.0);
    if (const QVariant neutral = widget ? widget->property("neutral") : QVariant(); neutral.isValid())
        DrawFilledPart(painter, slider, groove, std::clamp(neutral.toInt(), slider.minimum, slider.maximum));
    painter->restore();

    const auto* control = qobject_cast<const QAbstractSlider*>(widget);
    const QColor color = !IsEnabled(&slider)                  ? Look::pressed
                         : control && control->isSliderDown() ? Look::text
                         : IsHovered(&slider)                 ? knobHover
                                                              : knob;
    DrawBox(painter, handle, color, none);
    if (IsFocused(&slider))
        DrawBox(painter, QRectF(handle).adjusted(-2, -2, 2, 2), none, Look::accent, 5);
}

QRect GetScrollHandle(const QStyleOptionSlider& bar)
{
    const bool isHorizontal = bar.orientation == Qt::Horizontal;
    const int length = isHorizontal ? bar.rect.width() : bar.rect.height();
    const int64_t range = int64_t{bar.maximum} - bar.minimum;
    const int wanted = range ? int(int64_t{length} * bar.pageStep / (range + bar.pageStep)) : length;
    const int handle = std::min(length, std::max(wanted, scrollHandleLength));
    const int start = QStyle::sliderPositionFromValue(bar.minimum, bar.maximum, bar.sliderPosition,
                                                      length - handle, bar.upsideDown);
    return isHorizontal ? QRect(bar.rect.x() + start, bar.rect.y(), handle, bar.rect.height())
                        : QRect(bar.rect.x(), bar.rect.y() + start, bar.rect.width(), handle);
}

// A scroll bar lies on the ground of what it scrolls.
QColor GetScrollGround(const QStyleOption* option, const QWidget* widget)
{
    for (const QWidget* parent = widget; parent; parent = parent->parentWidget())
        if (const auto* area = qobject_cast<const QAbstractScrollArea*>(parent))
            return area->viewport()->palette().color(area->viewport()->backgroundRole());
    return option->palette.color(QPalette::Window);
}

void DrawScrollBar(QPainter* painter, const QStyleOptionSlider& bar, const QWidget* widget)
{
    painter->fillRect(bar.rect, GetScrollGround(&bar, widget));
    if (bar.minimum == bar.maximum)
        return;
    const int side = (Look::scrollBarWidth - scrollHandleWidth) / 2;
    const bool isHeld = Has(&bar, QStyle::State_Sunken) && bar.activeSubControls & QStyle::SC_ScrollBarSlider;
    DrawBox(painter, QRectF(GetScrollHandle(bar)).adjusted(side, side, -side, -side),
            isHeld || IsHovered(&bar) ? Look::disabledText : Look::pressed, none);
}

void DrawComboBox(QPainter* painter, const QStyleOptionComboBox& box)
{
    if (box.frame)
        DrawButton(painter, &box);
    else
        DrawFlatButton(painter, &box);
    const QRect arrow(box.rect.right() + 1 - menuArrowWidth, box.rect.y(), menuArrowWidth, box.rect.height());
    DrawChevron(painter, QStyle::visualRect(box.direction, box.rect, arrow), Qt::DownArrow, TextColor(&box),
                smallArrow);
}

void DrawProgress(QPainter* painter, const QStyleOptionProgressBar& bar)
{
    const int64_t range = int64_t{bar.maximum} - bar.minimum;
    const double part = range > 0 ? double(int64_t{bar.progress} - bar.minimum) / double(range) : 0;
    QRectF done = bar.rect;
    done.setWidth(std::clamp(part, 0.0, 1.0) * done.width());
    if (done.width() >= 1)
        DrawBox(painter, done, Look::quietText, none, std::min(progressHeight, int(done.width())) / 2.0);
}

// The tabs of documents fill their bar, those of dialogs look like buttons.
void DrawTab(QPainter* painter, const QStyleOptionTab& tab)
{
    const bool isSelected = Has(&tab, QStyle::State_Selected);
    if (tab.documentMode) {
        painter->fillRect(tab.rect, isSelected ? Look::canvas : IsHovered(&tab) ? Look::raised : Look::panel);
        painter->fillRect(tab.rect.right(), tab.rect.y(), 1, tab.rect.height(), Look::line);
        return;
    }
    const QColor fill = isSelected ? Look::pressed : IsHovered(&tab) ? Look::hover : none;
    DrawBox(painter, tab.rect.adjusted(0, 0, -tabGap, -tabDistance), fill,
            IsFocused(&tab) ? Look::accent : none);
}

// The entries of a rating menu are texts of stars only, which not every font has.
int CountStars(const QString& text)
{
    const qsizetype end = text.indexOf('\t'); // the shortcut follows
    const QString label = end < 0 ? text : text.left(end);
    return label.count(QChar(0x2605)) == label.size() ? int(label.size()) : 0;
}

void DrawStars(QPainter* painter, const QStyleOptionMenuItem& item, int count)
{
    const int textStart = 7 + std::max(21, item.maxIconWidth); // as Fusion has it
    QRect star(item.rect.x() + textStart, item.rect.center().y() - starSize / 2, starSize, starSize);
    for (int i = 0; i < count; ++i, star.translate(starDistance, 0))
        Icons::Get("RateStar").paint(painter, QStyle::visualRect(item.direction, item.rect, star));
}

QRect GetGroupTitle(const QStyleOptionGroupBox& group)
{
    const int height = group.text.isEmpty() ? 0 : QFontMetrics(Look::GetTitleFont()).height();
    return {group.rect.x(), group.rect.y(), group.rect.width(), height};
}

} // namespace

LuvaraStyle::LuvaraStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}

void LuvaraStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    const bool takesWheel = qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget) ||
                            qobject_cast<QSlider*>(widget);
    if (takesWheel && widget->focusPolicy() == Qt::WheelFocus)
        widget->setFocusPolicy(Qt::StrongFocus);
    if (takesWheel || qobject_cast<QAbstractItemView*>(widget))
        widget->installEventFilter(this);
    if (qobject_cast<QLineEdit*>(widget))
        widget->setAttribute(Qt::WA_Hover);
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
    if (isView || event->type() != QEvent::Wheel || widget->hasFocus())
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
        return tickSpacing + 1; // Fusion draws its text further left than that of radio buttons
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
    case PM_DefaultFrameWidth:
        return 1;
    case PM_MenuPanelWidth:
        return 1;
    case PM_MenuVMargin:
        return menuMargin;
    case PM_HeaderMargin:
        return 5; // as that of the texts below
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
    case SH_UnderlineShortcut:
        return 0;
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
        return {usual.width(), std::max(usual.height(), Look::controlHeight)};
    case CT_ToolButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        const bool hasArrow =
            button && HasMenuArrow(*button) && !(button->features & QStyleOptionToolButton::MenuButtonPopup);
        const int width = button && HasIconAndText(*button)
                              ? 2 * toolTextMargin + Look::iconSize + toolTextGap +
                                    button->fontMetrics.horizontalAdvance(button->text)
                              : size.width() + 2 * toolPadding;
        return {width + (hasArrow ? toolArrowWidth : 0),
                std::max(size.height() + 2 * toolPadding, Look::iconButtonSize)};
    }
    case CT_ItemViewItem:
        return {usual.width(), std::max(usual.height(), Look::listRowHeight)};
    case CT_HeaderSection:
        return {usual.width(), headerHeight};
    case CT_ProgressBar:
        return {size.width(), progressHeight};
    case CT_MenuBarItem:
        return {usual.width(), Look::menuBarHeight};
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
        return field && field->alignment() & Qt::AlignRight // it keeps 2 free for its cursor
                   ? option->rect.adjusted(1, 0, 2 - side, -1)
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
        return tab && !tab->documentMode ? rect.translated(-tabGap / 2, -tabDistance / 2) : rect;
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
        if (!bar)
            return {};
        const QRect handle = GetScrollHandle(*bar);
        const bool isHorizontal = bar->orientation == Qt::Horizontal;
        const bool isBefore = (part == SC_ScrollBarSubPage) != bar->upsideDown;
        switch (part) {
        case SC_ScrollBarGroove:
            return whole;
        case SC_ScrollBarSlider:
            return handle;
        case SC_ScrollBarSubPage:
        case SC_ScrollBarAddPage:
            if (isHorizontal)
                return isBefore ? QRect(whole.topLeft(), QPoint(handle.left() - 1, whole.bottom()))
                                : QRect(QPoint(handle.right() + 1, whole.top()), whole.bottomRight());
            return isBefore ? QRect(whole.topLeft(), QPoint(whole.right(), handle.top() - 1))
                            : QRect(QPoint(whole.left(), handle.bottom() + 1), whole.bottomRight());
        default:
            return {}; // no buttons at the ends
        }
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

void LuvaraStyle::drawItemText(QPainter* painter, const QRect& rect, int flags, const QPalette& palette,
                               bool isEnabled, const QString& text, QPalette::ColorRole role) const
{
    const int odd = flags & Qt::AlignVCenter ? 1 : 0;
    // Labels are as high as their text: clipped to one pixel less, a "g" would lose its tail.
    QProxyStyle::drawItemText(painter, rect.adjusted(0, 0, 0, -odd), flags | Qt::TextDontClip, palette,
                              isEnabled, text, role);
}

void LuvaraStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                const QWidget* widget) const
{
    switch (element) {
    case PE_PanelButtonCommand: {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        if (button && button->features & QStyleOptionButton::Flat)
            return DrawFlatButton(painter, option);
        return DrawButton(painter, option, button && button->features & QStyleOptionButton::DefaultButton);
    }
    case PE_PanelButtonTool:
        return DrawFlatButton(painter, option);
    case PE_FrameDefaultButton:
        return;
    case PE_FrameFocusRect:
        // Controls show the focus with their outline, selected rows with their ground.
        if (!Has(option, State_Selected) && qobject_cast<const QAbstractItemView*>(widget))
            DrawBox(painter, option->rect, none, Look::accent);
        return;
    case PE_PanelLineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        if (frame && frame->lineWidth > 0) // the one in a menu button has no frame
            DrawField(painter, option);
        return;
    }
    case PE_FrameLineEdit:
        return;
    case PE_Frame:
        return DrawBox(painter, option->rect, none,
                       IsFocused(option) && qobject_cast<const QAbstractItemView*>(widget) ? Look::accent
                                                                                           : Look::line);
    case PE_FrameGroupBox:
    case PE_FrameTabWidget: {
        const int y = element == PE_FrameGroupBox ? option->rect.bottom() : option->rect.top();
        return painter->fillRect(option->rect.x(), y, option->rect.width(), 1, Look::line);
    }
    case PE_FrameTabBarBase:
        return;
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        return DrawTick(painter, option, widget);
    case PE_IndicatorRadioButton:
        return DrawRadio(painter, option);
    case PE_IndicatorArrowDown:
    case PE_IndicatorSpinDown:
        return DrawChevron(painter, option->rect, Qt::DownArrow, TextColor(option));
    case PE_IndicatorArrowUp:
    case PE_IndicatorSpinUp:
        return DrawChevron(painter, option->rect, Qt::UpArrow, TextColor(option));
    case PE_IndicatorArrowLeft:
        return DrawChevron(painter, option->rect, Qt::LeftArrow, TextColor(option));
    case PE_IndicatorArrowRight:
        return DrawChevron(painter, option->rect, Qt::RightArrow, TextColor(option));
    case PE_IndicatorBranch:
        if (Has(option, State_Children))
            DrawChevron(painter, option->rect, Has(option, State_Open) ? Qt::DownArrow : Qt::RightArrow,
                        Look::quietText);
        return;
    case PE_IndicatorHeaderArrow: {
        const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
        if (header && header->sortIndicator != QStyleOptionHeader::None)
            DrawChevron(painter, QRect(option->rect.x(), 0, option->rect.width(), headerHeight),
                        header->sortIndicator == QStyleOptionHeader::SortUp ? Qt::UpArrow : Qt::DownArrow,
                        Look::quietText, smallArrow);
        return;
    }
    case PE_IndicatorTabClose: {
        const QRectF cross = CenteredSquare(option->rect, Look::iconSize);
        const QColor color = IsHovered(option) ? Look::text : Look::quietText;
        DrawLines(painter, cross, {{4, 4}, {12, 12}}, color);
        return DrawLines(painter, cross, {{12, 4}, {4, 12}}, color);
    }
    case PE_IndicatorToolBarSeparator: {
        const QPoint center = option->rect.center();
        return Has(option, State_Horizontal)
                   ? painter->fillRect(center.x(), center.y() - 7, 1, 16, Look::raised)
                   : painter->fillRect(center.x() - 7, center.y(), 16, 1, Look::raised);
    }
    case PE_FrameMenu:
        painter->setPen(Look::edge);
        return painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    case PE_PanelMenu:
        return painter->fillRect(option->rect, Look::panel);
    case PE_PanelScrollAreaCorner:
        return painter->fillRect(option->rect, GetScrollGround(option, widget));
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void LuvaraStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const
{
    switch (element) {
    case CE_ShapedFrame: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        const QRect rect = option->rect;
        if (frame && frame->frameShape == QFrame::HLine)
            return painter->fillRect(rect.x(), rect.center().y(), rect.width(), 1, Look::line);
        if (frame && frame->frameShape == QFrame::VLine)
            return painter->fillRect(rect.center().x(), rect.y(), 1, rect.height(), Look::line);
        break;
    }
    case CE_MenuItem:
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
            const int stars = item ? CountStars(item->text) : 0) {
            QStyleOptionMenuItem rest = *item;
            rest.text.remove(QChar(0x2605));
            QProxyStyle::drawControl(element, &rest, painter, widget);
            return DrawStars(painter, *item, stars);
        }
        break;
    case CE_ProgressBarGroove:
        return DrawBox(painter, option->rect, Look::edge, none, progressHeight / 2.0);
    case CE_ProgressBarContents:
        if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option))
            DrawProgress(painter, *bar);
        return;
    case CE_ProgressBarLabel:
        return;
    case CE_TabBarTabShape:
        if (const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option))
            DrawTab(painter, *tab);
        return;
    case CE_TabBarTabLabel:
        if (const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option)) {
            const bool isQuiet = !Has(option, State_Selected);
            drawItemText(painter, subElementRect(SE_TabBarTabText, tab, widget),
                         Qt::AlignCenter | Qt::TextShowMnemonic, tab->palette, IsEnabled(option), tab->text,
                         isQuiet ? QPalette::PlaceholderText : QPalette::WindowText);
        }
        return;
    case CE_HeaderSection:
    case CE_HeaderEmptyArea:
        return painter->fillRect(option->rect, Look::panel);
    case CE_HeaderLabel:
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option)) {
            QStyleOptionHeader quiet = *header;
            quiet.palette.setColor(QPalette::ButtonText, Look::quietText);
            quiet.rect.setTop(0); // the margin is meant for the sides
            quiet.rect.setBottom(headerHeight - 1);
            quiet.state &= ~State_On; // else the text of a column with a chosen cell is bold
            return QProxyStyle::drawControl(element, &quiet, painter, widget);
        }
        break;
    case CE_ToolBar:
        painter->fillRect(option->rect, Look::panel);
        return painter->fillRect(option->rect.x(), option->rect.bottom(), option->rect.width(), 1,
                                 Look::line);
    default:
        break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void LuvaraStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                     QPainter* painter, const QWidget* widget) const
{
    const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control == CC_Slider && slider && slider->orientation == Qt::Horizontal)
        return DrawSlider(painter, *slider, widget);
    if (control == CC_ScrollBar && slider)
        return DrawScrollBar(painter, *slider, widget);
    if (control == CC_SpinBox) {
        DrawField(painter, option);
        for (const auto& [part, arrow] :
             {std::pair(SC_SpinBoxUp, Qt::UpArrow), {SC_SpinBoxDown, Qt::DownArrow}})
            DrawChevron(painter, proxy()->subControlRect(control, option, part, widget), arrow,
                        TextColor(option), tinyArrow);
        return;
    }
    if (const auto* box = qstyleoption_cast<const QStyleOptionComboBox*>(option);
        control == CC_ComboBox && box)
        return DrawComboBox(painter, *box);

    if (const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        control == CC_ToolButton && button) {
        DrawFlatButton(painter, button);
        const bool hasArrow = HasMenuArrow(*button);
        const QRect whole = option->rect;
        const int end = hasArrow ? toolArrowWidth : 0;
        QStyleOptionToolButton label = *button;
        label.rect = whole.adjusted(0, 0, -end, 0);
        if (HasIconAndText(*button)) {
            const QRect icon(whole.x() + toolTextMargin, whole.y(), Look::iconSize, whole.height());
            button->icon.paint(painter, visualRect(option->direction, whole, icon), Qt::AlignCenter,
                               IsEnabled(option) ? QIcon::Normal : QIcon::Disabled);
            label.icon = {};
            label.toolButtonStyle = Qt::ToolButtonTextOnly;
            label.rect = QRect(icon.right() + 1 + toolTextGap, whole.y(),
                               label.fontMetrics.horizontalAdvance(label.text) + 1, whole.height());
        }
        label.rect = visualRect(option->direction, whole, label.rect);
        proxy()->drawControl(CE_ToolButtonLabel, &label, painter, widget);
        if (hasArrow) {
            const QRect arrow(whole.right() - end - 2, whole.y(), end, whole.height());
            DrawChevron(painter, visualRect(option->direction, whole, arrow), Qt::DownArrow,
                        TextColor(option), smallArrow);
        }
        return;
    }

    if (const auto* group = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
        control == CC_GroupBox && group && !(group->subControls & SC_GroupBoxCheckBox)) {
        painter->save();
        painter->setFont(Look::GetTitleFont());
        drawItemText(painter, GetGroupTitle(*group), Qt::AlignLeft | Qt::TextShowMnemonic, group->palette,
                     IsEnabled(option), group->text, QPalette::WindowText);
        painter->restore();
        if (group->subControls & SC_GroupBoxFrame)
            drawPrimitive(PE_FrameGroupBox, option, painter, widget);
        return;
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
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
        {SP_MessageBoxInformation, "information", knobHover},
        {SP_MessageBoxQuestion, "information", knobHover},
        {SP_MessageBoxWarning, "warning", Look::warning},
        {SP_MessageBoxCritical, "error", Look::error},
        {SP_ComputerIcon, "volume", knobHover},
        {SP_DriveHDIcon, "volume", knobHover},
        {SP_DirHomeIcon, "folder-user", knobHover},
        {SP_DirIcon, "folder", knobHover},
        {SP_DirClosedIcon, "folder", knobHover},
        {SP_DirOpenIcon, "open", knobHover},
        {SP_TrashIcon, "trash", knobHover},
        {SP_ArrowBack, "back", knobHover},
        {SP_ArrowForward, "forward", knobHover},
        {SP_ToolBarHorizontalExtensionButton, "collapsed", knobHover},
        {SP_FileDialogBack, "back", knobHover},
        {SP_FileDialogToParent, "up", knobHover},
        {SP_FileDialogNewFolder, "folder-new", knobHover},
        {SP_FileDialogListView, "layout-thumbnails", knobHover},
        {SP_FileDialogDetailedView, "settings-list", knobHover},
        {SP_BrowserReload, "refresh", knobHover},
        {SP_LineEditClearButton, "close", Look::quietText},
    };
    for (const Standard& standard : icons)
        if (standard.icon == icon)
            return Icons::Get(standard.name, standard.color);
    return QProxyStyle::standardIcon(icon, option, widget);
}
