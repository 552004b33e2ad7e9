#include "PaletteRow.h"

#include "ColorBarView.h"
#include "IconButton.h"
#include "Look.h"
#include "NumberField.h"
#include "PaletteSlider.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QGridLayout>

#include <algorithm>
#include <cmath>

namespace {

constexpr int sliderWidth = 160; // at least: a wider column stretches it
constexpr int fieldWidth = 60;
constexpr int fieldGap = 4;
constexpr int labelIndent = 4;
constexpr int barDistance = 4; // from a colour strip to what follows

enum Column
{
    MinusColumn,
    SliderColumn,
    PlusColumn,
    GapColumn,
    FieldColumn,
    ResetColumn,
};

} // namespace

PaletteRow::PaletteRow(const Setup& setup, QWidget* parent)
    : QWidget(parent), minus(new IconButton("minus", GetText("Strings/ToolTips/Less"), this)),
      slider(new PaletteSlider(this)), plus(new IconButton("plus", GetText("Strings/ToolTips/More"), this)),
      field(new NumberField(this)),
      reset(setup.canReset ? new IconButton("reset", GetText("Strings/PaletteFixedString/Reset"), this)
                           : nullptr),
      m_setup(setup), m_controls(new QGridLayout(this))
{
    slider->setRange(setup.minimum, setup.maximum);
    slider->setPageStep(std::max(setup.step, 1));
    slider->setSingleStep(std::max(setup.step / 10, 1));
    slider->SetNeutral(setup.neutral);
    slider->setMinimumWidth(sliderWidth);
    field->setFixedWidth(fieldWidth);

    m_controls->setContentsMargins(Look::paletteMargin, 0, Look::paletteMargin, 0);
    m_controls->setSpacing(0);
    if (!setup.label.isEmpty()) {
        auto* label = new TextLabel(setup.label, TextLabel::Quiet, this);
        label->setFixedHeight(Look::paletteLabelHeight);
        label->setIndent(labelIndent);
        m_controls->addWidget(label, 0, MinusColumn, 1, -1);
    }
    m_controls->addWidget(minus, 1, MinusColumn);
    m_controls->addWidget(slider, 1, SliderColumn);
    m_controls->addWidget(plus, 1, PlusColumn);
    m_controls->addWidget(field, 1, FieldColumn);
    if (reset)
        m_controls->addWidget(reset, 1, ResetColumn);
    m_controls->setRowMinimumHeight(1, Look::paletteRowHeight);
    m_controls->setColumnStretch(SliderColumn, 1);
    m_controls->setColumnMinimumWidth(GapColumn, fieldGap);
    m_controls->setColumnMinimumWidth(ResetColumn, Look::iconButtonSize);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);

    for (QWidget* control : std::initializer_list<QWidget*>{this, slider, field, minus, plus, reset})
        if (control)
            control->setProperty("tag", setup.tag);
    SetName(setup.label);
    field->ShowText(Format(slider->value()));

    connect(slider, &QSlider::sliderMoved, this, [this](int value) { field->ShowText(Format(value)); });
    connect(slider, &PaletteSlider::ValueSent, this, [this](int value) {
        field->ShowText(Format(value));
        emit Changed(value);
    });
    connect(slider, &PaletteSlider::GestureEnded, this, &PaletteRow::Finished);
    connect(field, &NumberField::NumberEntered, this, &PaletteRow::EnterNumber);
    connect(minus, &QToolButton::clicked, this, [this] { Step(-1); });
    connect(plus, &QToolButton::clicked, this, [this] { Step(1); });
    if (reset)
        connect(reset, &QToolButton::clicked, this, &PaletteRow::ResetClicked);
}

void PaletteRow::SetName(const QString& name)
{
    for (QWidget* const control : std::initializer_list<QWidget*>{this, slider, field})
        control->setAccessibleName(name);
    for (IconButton* const button : {minus, plus, reset})
        if (button)
            button->setAccessibleName(name + ": " + button->toolTip());
}

int PaletteRow::GetValue() const
{
    return slider->value();
}

void PaletteRow::ShowValue(int value)
{
    if (slider->isSliderDown())
        return;
    slider->setValue(value);
    // Once a step of the picture is undone, "Redo" means that, not digits that were taken back before.
    if (!field->IsPending() && field->isRedoAvailable())
        field->setText({});
    field->ShowText(Format(value));
}

void PaletteRow::SetStepRule(std::function<int(int value, int direction)> rule)
{
    m_stepRule = std::move(rule);
}

ColorBarView* PaletteRow::AddColorBar()
{
    auto* bar = new ColorBarView(this);
    m_controls->addWidget(bar, 1, SliderColumn, Qt::AlignBottom);
    m_controls->setContentsMargins(Look::paletteMargin, 0, Look::paletteMargin, barDistance);
    return bar;
}

QString PaletteRow::Format(int value) const
{
    XpString text;
    if (m_setup.unit == 1)
        text.FormatLocalized(m_setup.format, value);
    else
        text.FormatLocalized(m_setup.format, double(value) / m_setup.unit);
    return ToQString(text);
}

void PaletteRow::Step(int direction)
{
    const int value = slider->value();
    if (m_stepRule)
        return SetByUser(m_stepRule(value, direction));
    if (m_setup.step <= 0)
        return;
    // To the next multiple of the step, also from a value between two.
    const int distance = value - m_setup.minimum;
    const int steps =
        direction < 0 ? (distance - 1) / m_setup.step : (distance + m_setup.step) / m_setup.step;
    SetByUser(m_setup.minimum + m_setup.step * steps);
}

void PaletteRow::SetByUser(int value)
{
    slider->setValue(value); // within its range
    field->ShowText(Format(slider->value()));
    emit Changed(slider->value());
    emit Finished();
}

void PaletteRow::EnterNumber(double number)
{
    // Cut toward zero. But 0.41 x 300 comes out a little less than 123, and must give 123.
    const double value = number * m_setup.unit;
    const double whole = std::trunc(value + std::copysign(1e-6, value));
    SetByUser(int(std::clamp(whole, double(m_setup.minimum), double(m_setup.maximum))));
}
