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

    // Called at first, and again for each picture that the user turns to. The model must outlive the palette.
    virtual void _initialize(BfViewDevelopment* view);
    // Shows the present values of the model, and changes none of them. A slider that the user holds and a
    // field in which they type stay as they are.
    void _updateControls();

    // While the palette is locked, its controls neither change the model nor follow it. This is for the
    // moment when the palette changes its window: a field then reports what was typed.
    void setLockControles(bool isLocked);
    bool getLockControles() const { return m_LockControles; }

protected:
    using Getter = std::function<int(const BfViewDevelopment&)>;
    using Setter = std::function<void(BfViewDevelopment&, int value)>;
    using Change = std::function<void(BfViewDevelopment&)>;

    // Shows all settings that have no row. The rows are updated afterwards.
    virtual void ShowSettings(BfViewDevelopment&) {}

    // Applies what the user has changed in one gesture, as one step of the history, and shows the result.
    void Submit(const Change& change);
    // Asks the commands of the program whether they are still enabled.
    static void _updateCommandUI();

    // The distance is that to the control above. The reset button of a row sets 0.
    void Add(QWidget* control, int distance = Look::paletteRowSpacing);
    PaletteRow* AddRow(const PaletteRow::Setup& setup, const Getter& get, const Setter& set,
                       int distance = Look::paletteRowSpacing);
    // Adds a line for controls side by side. It reaches from the labels of the rows to their reset buttons.
    QHBoxLayout* AddLine(int distance = Look::paletteRowSpacing);
    // Adds radio buttons, side by side, or one below the other when they are too long. Their ids count from
    // 0, and `texts` are the keys of their texts.
    RadioGroup* AddRadios(std::initializer_list<const char*> texts);
    QWidget* AddHeading(const char* text);
    // Adds a button that resets all values at once.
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
