#include "ControlParts.h"
#include "Icons.h"
#include "Look.h"
#include "LuvaraStyle.h"

#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QStyleOption>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

using namespace ControlParts;

namespace {

constexpr QColor none{0, 0, 0, 0};
constexpr QColor knob{0xC0, 0xC0, 0xC0};
constexpr QColor knobHover{0xD8, 0xD8, 0xD8};
constexpr QColor tickedHover{0x66, 0x66, 0x66};
constexpr QColor disabledMark{0x84, 0x84, 0x84};

constexpr int grooveHeight = 4;
constexpr int neutralHeight = 12;
constexpr double smallArrow = 0.8; // beside texts
constexpr double tinyArrow = 0.5;  // for two arrows one above the other
constexpr int scrollHandleWidth = 6;
constexpr int starSize = 13; // in menus
constexpr int starDistance = 13;
constexpr int shortcutMargin = 12; // from the right edge of a menu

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

// Draws an open line. Its points lie in a square of 16 x 16, which is put into the middle of the rectangle.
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

// A flat button is filled only while hovered, pressed or ticked, and has an outline only with the focus.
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

// Fills the groove from the neutral value to the knob. Inside the range, the neutral value has a thin tick;
// at an end, the groove is filled from its edge.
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

// A scroll bar has the background colour of what it scrolls.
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

void DrawToolButton(QPainter* painter, const QStyleOptionToolButton& button, const QStyle& style,
                    const QWidget* widget)
{
    DrawFlatButton(painter, &button);
    const bool hasArrow = HasMenuArrow(button);
    const QRect whole = button.rect;
    const int end = hasArrow ? toolArrowWidth : 0;
    QStyleOptionToolButton label = button;
    label.rect = whole.adjusted(0, 0, -end, 0);
    if (HasIconAndText(button)) {
        const QRect icon(whole.x() + toolIconMargin, whole.y(), Look::iconSize, whole.height());
        button.icon.paint(painter, QStyle::visualRect(button.direction, whole, icon), Qt::AlignCenter,
                          IsEnabled(&button) ? QIcon::Normal : QIcon::Disabled);
        label.icon = {};
        label.toolButtonStyle = Qt::ToolButtonTextOnly;
        label.rect = QRect(icon.right() + 1 + toolTextGap, whole.y(),
                           label.fontMetrics.horizontalAdvance(label.text) + 1, whole.height());
    }
    label.rect = QStyle::visualRect(button.direction, whole, label.rect);
    style.drawControl(QStyle::CE_ToolButtonLabel, &label, painter, widget);
    if (hasArrow) {
        const QRect arrow(whole.right() - end - 2, whole.y(), end, whole.height());
        DrawChevron(painter, QStyle::visualRect(button.direction, whole, arrow), Qt::DownArrow,
                    TextColor(&button), smallArrow);
    }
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

// Returns the number of stars of an entry in a rating menu, whose text has nothing else; otherwise 0. Not
// every font has stars, so they are painted.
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

// Draws the shortcut at the right edge, in quiet text and on the line of the entry's text, which Fusion
// paints.
void DrawShortcut(QPainter* painter, const QStyleOptionMenuItem& item)
{
    const QString shortcut = item.text.section('\t', 1);
    if (shortcut.isEmpty())
        return;
    painter->setPen(item.palette.color(IsEnabled(&item) ? QPalette::Active : QPalette::Disabled,
                                       QPalette::PlaceholderText));
    painter->drawText(item.rect.adjusted(shortcutMargin, 0, -shortcutMargin, 0),
                      int(QStyle::visualAlignment(item.direction, Qt::AlignRight | Qt::AlignVCenter)),
                      shortcut);
}

} // namespace

void LuvaraStyle::drawItemText(QPainter* painter, const QRect& rect, int flags, const QPalette& palette,
                               bool isEnabled, const QString& text, QPalette::ColorRole role) const
{
    const int odd = flags & Qt::AlignVCenter ? 1 : 0;
    // Not clipped, because some labels are just as high as their text.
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
        // Controls show the focus with their outline, selected rows with their background.
        if (!Has(option, State_Selected) && qobject_cast<const QAbstractItemView*>(widget))
            DrawBox(painter, option->rect, none, Look::accent);
        return;
    case PE_PanelLineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        // The field in a menu button has no frame, and is not painted. One in a list has none either, but
        // must cover the name that is being changed.
        const QWidget* const parent = widget ? widget->parentWidget() : nullptr;
        const bool isInList = parent && qobject_cast<const QAbstractItemView*>(parent->parentWidget());
        if (isInList || (frame && frame->lineWidth > 0))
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
    case PE_PanelTipLabel:
        painter->fillRect(option->rect, Look::raised);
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
    case CE_CheckBox:
    case CE_RadioButton: // Fusion's distance to the text differs from release to release
        if (const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option)) {
            QStyleOptionButton part = *button;
            part.text.clear();
            QProxyStyle::drawControl(element, &part, painter, widget);
            part.text = button->text;
            part.rect = visualRect(option->direction, option->rect,
                                   option->rect.adjusted(tickSize + tickSpacing, 0, 0, 0));
            return QProxyStyle::drawControl(CE_CheckBoxLabel, &part, painter, widget);
        }
        break;
    case CE_MenuItem:
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
            const int stars = CountStars(item->text);
            QStyleOptionMenuItem label = *item;
            label.text = stars ? QString() : item->text.section('\t', 0, 0);
            QProxyStyle::drawControl(element, &label, painter, widget);
            DrawStars(painter, *item, stars);
            return DrawShortcut(painter, *item);
        }
        break;
    case CE_MenuBarItem: {
        const bool hasKeys = widget && widget->hasFocus(); // after Alt
        const bool isChosen = Has(option, State_Selected) && (Has(option, State_Sunken) || hasKeys);
        painter->fillRect(option->rect, isChosen ? Look::pressed : Look::panel);
        return QCommonStyle::drawControl(element, option, painter, widget); // the text alone
    }
    case CE_MenuBarEmptyArea:
        return painter->fillRect(option->rect, Look::panel);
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
        control == CC_ToolButton && button)
        return DrawToolButton(painter, *button, *proxy(), widget);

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
