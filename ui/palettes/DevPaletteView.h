#pragma once

#include "Look.h"
#include "PaletteRow.h"

#include <vector>

class BfViewDevelopment;
class QHBoxLayout;
class QVBoxLayout;
class RadioGroup;

// The base of the palettes in the edit layout. A palette shows settings of the current document and hands on
// what the user does to them; the model decides what comes of it. It stands in a frame (BmWidgetView), in the
// column or in a window of its own.
//
// Controls are put in from top to bottom. Those with a value of their own are rows:
//
//     AddRow({.tag = BF_COMMAND_DEVELOP_CONTRAST, .minimum = -100}, &BfViewDevelopment::GetContrast,
//            &BfViewDevelopment::SetContrast);
class DevPaletteView : public QWidget
{
    Q_OBJECT

public:
    DevPaletteView();

    // At first, and again for each picture that the user turns to. The model outlives the palette.
    virtual void _initialize(BfViewDevelopment* view);
    // Shows what the model has now. Sends nothing, and leaves alone what the user holds or types.
    void _updateControls();

    // While the palette is locked, nothing that its controls say reaches the model, and they stay as they
    // are. A field that loses its window says what was typed.
    void setLockControles(bool isLocked);
    bool getLockControles() const { return m_LockControles; }

protected:
    using Getter = std::function<int(const BfViewDevelopment&)>;
    using Setter = std::function<void(BfViewDevelopment&, int value)>;
    using Change = std::function<void(BfViewDevelopment&)>;

    // Everything but the rows, which follow.
    virtual void ShowSettings(BfViewDevelopment&) {}

    // For what the user does with one click: it becomes a step of the history. Then the palette shows what
    // has come of it.
    void Submit(const Change& change);
    // Asks the commands of the program whether they are still enabled.
    static void _updateCommandUI();

    // The distance is that to the control above. The reset button of a row sets 0.
    void Add(QWidget* control, int distance = Look::paletteRowSpacing);
    PaletteRow* AddRow(const PaletteRow::Setup& setup, const Getter& get, const Setter& set,
                       int distance = Look::paletteRowSpacing);
    // For controls side by side, from the place of the labels to that of the reset buttons.
    QHBoxLayout* AddLine(int distance = Look::paletteRowSpacing);
    // Side by side, or one below the other when they are too long; their ids count from 0. The texts are
    // given by their keys.
    RadioGroup* AddRadios(std::initializer_list<const char*> texts);
    QWidget* AddHeading(const char* text);
    // For all values at once.
    void AddResetButton(const Change& reset);

    BfViewDevelopment* m_pViewDevelopment = nullptr;

private:
    struct Value
    {
        PaletteRow* row;
        Getter get;
    };

    bool m_LockControles = false;
    std::vector<Value> m_values;
    QVBoxLayout* m_layout;
};
