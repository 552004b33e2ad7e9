#include "ControlParts.h"

#include "Look.h"

#include <QStyle>

#include <algorithm>
#include <cstdint>

namespace ControlParts {

bool HasIconAndText(const QStyleOptionToolButton& button)
{
    return button.toolButtonStyle == Qt::ToolButtonTextBesideIcon && !button.icon.isNull() &&
           !button.text.isEmpty();
}

bool HasMenuArrow(const QStyleOptionToolButton& button)
{
    return button.features & QStyleOptionToolButton::MenuButtonPopup ||
           (button.features & QStyleOptionToolButton::HasMenu &&
            button.toolButtonStyle != Qt::ToolButtonIconOnly);
}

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

QRect GetGroupTitle(const QStyleOptionGroupBox& group)
{
    const int height = group.text.isEmpty() ? 0 : QFontMetrics(Look::GetTitleFont()).height();
    return {group.rect.x(), group.rect.y(), group.rect.width(), height};
}

} // namespace ControlParts
