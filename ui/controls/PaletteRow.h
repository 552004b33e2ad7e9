#pragma once

#include <QWidget>

#include <functional>
#include <optional>

class ColorBarView;
class IconButton;
class NumberField;
class PaletteSlider;
class QGridLayout;

// One value of a palette: minus, slider, plus, the number and a reset button, at the same places in every
// palette. The tag is the code of the command that changes the value; the row and its controls carry it as
// the property "tag".
//
//     auto* exposure = new PaletteRow({.tag = BF_COMMAND_DEVELOP_EXPOSURE, .minimum = -600, .maximum = 600,
//                                      .step = 100, .format = "%+.2fEV", .unit = 300});
//     connect(exposure, &PaletteRow::Changed, this, &MyPalette::SetExposure);
//     connect(exposure, &PaletteRow::Finished, this, &MyPalette::ApplyDevelopment);
//     ...
//     exposure->ShowValue(m_pViewDevelopment->GetExposure());
class PaletteRow : public QWidget
{
    Q_OBJECT

public:
    struct Setup
    {
        int tag = -1;
        int minimum = 0; // in the numbers of the model
        int maximum = 100;
        int step = 10;             // minus and plus go to the next multiple of this, counted from the minimum
        const char* format = "%d"; // as printf, shown with the user's decimal separator
        int unit = 1; // the model's value for a shown 1; the format takes a double unless this is 1
        std::optional<int> neutral = 0; // where the filled part of the slider begins
        bool canReset = true;
        QString label = {}; // above the row
    };

    explicit PaletteRow(const Setup& setup, QWidget* parent = nullptr);

    // Sets the name for screen readers, which is that of the label at first.
    void SetName(const QString& name);

    int GetTag() const { return m_setup.tag; }
    int GetValue() const;
    // For refreshes: sends nothing, and leaves alone what the user holds or types.
    void ShowValue(int value);

    // Sets a rule for what minus (direction -1) and plus (1) do to the value, instead of Setup::step. The row
    // keeps the result within its range.
    void SetStepRule(std::function<int(int value, int direction)> rule);
    // A strip below the slider.
    ColorBarView* AddColorBar();

    // From left to right, and in this order for the Tab key.
    IconButton* const minus;
    PaletteSlider* const slider;
    IconButton* const plus;
    NumberField* const field;
    IconButton* const reset; // null in a row without reset

signals:
    // Only sent for what the user does: Changed with a value for the model, and Finished when the gesture is
    // over. One gesture is one undo step.
    void Changed(int value);
    void Finished();
    void ResetClicked();

private:
    QString Format(int value) const;
    void Step(int direction);
    void SetByUser(int value);
    void EnterNumber(double number);

    const Setup m_setup;
    std::function<int(int, int)> m_stepRule;
    QGridLayout* m_controls;
};
