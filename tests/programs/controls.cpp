// Shows all shared controls in all their states, or writes them into a picture: controls [FILE.png [SCALE]]

#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "ColorBarView.h"
#include "DialogForm.h"
#include "EmptyView.h"
#include "IconButton.h"
#include "IconLabel.h"
#include "Icons.h"
#include "LuvaraStyle.h"
#include "NumberField.h"
#include "PaletteRow.h"
#include "PaletteSlider.h"
#include "RadioGroup.h"
#include "TextLabel.h"
#include "XpStandardFolders.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QHeaderView>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QStyleOption>
#include <QTabBar>
#include <QTabWidget>
#include <QToolBar>
#include <QTreeWidget>

#include <cstdio>

namespace {

enum State
{
    Normal,
    Hovered,
    Pressed,
    Disabled,
    Focused,
};

// Only one control can have the focus, and none is pressed without a pointer. So the sheet says which ones
// look as if they were.
class SheetStyle : public LuvaraStyle
{
public:
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        Pretend(option, widget);
        LuvaraStyle::drawPrimitive(element, option, painter, widget);
    }
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override
    {
        Pretend(option, widget);
        LuvaraStyle::drawComplexControl(control, option, painter, widget);
    }

private:
    static void Pretend(const QStyleOption* option, const QWidget* widget)
    {
        const int state = widget ? widget->property("state").toInt() : Normal;
        auto& changed = const_cast<QStyleOption*>(option)->state;
        if (state == Focused)
            changed |= State_HasFocus;
        if (state == Pressed)
            changed |= State_Sunken;
    }
};

class Sheet : public QWidget
{
public:
    Sheet()
    {
        resize(1080, 1000);
        AddStates();
        AddPalette(0, true);
        AddPalette(340, false);
        AddDialog();
        AddWindowParts();
    }

private:
    template <class Control>
    Control* Place(Control* control, int x, int y, int width = 0, int height = 0)
    {
        control->setParent(this);
        const QSize size = control->sizeHint();
        control->setGeometry(x, y, width ? width : size.width(), height ? height : size.height());
        return control;
    }

    void AddStates()
    {
        static constexpr const char* states[] = {"Normal", "Pointer over it", "Pressed", "Disabled",
                                                 "Focused"};
        static constexpr const char* rows[] = {"Slider",      "from zero", "Button", "default", "Tool button",
                                               "Menu button", "Field",     "Tick",   "Radio"};
        for (int row = 0; row < 9; ++row) {
            Place(new TextLabel(rows[row], TextLabel::Quiet), 0, 36 + 36 * row, 90, 22);
            auto* line = new QFrame;
            line->setFrameShape(QFrame::HLine);
            Place(line, 0, 28 + 36 * row, 1004, 1);
        }
        for (int state = Normal; state <= Focused; ++state) {
            const int x = 104 + 180 * state;
            Place(new TextLabel(states[state], TextLabel::Quiet), x, 4, 150, 22);
            for (QWidget* control : MakeRow(x)) {
                control->setProperty("state", state);
                control->setAttribute(Qt::WA_UnderMouse, state == Hovered);
                control->setEnabled(state != Disabled);
                if (auto* slider = qobject_cast<QSlider*>(control); slider && state == Pressed)
                    slider->setSliderDown(true);
            }
        }
    }

    QList<QWidget*> MakeRow(int x)
    {
        auto* slider = new PaletteSlider;
        slider->setRange(-600, 600);
        slider->SetNeutral(0);
        slider->setValue(110);
        auto* fromZero = new PaletteSlider;
        fromZero->SetNeutral(0);
        fromZero->setValue(40);
        auto* save = new QPushButton("Save");
        save->setDefault(true);
        auto* ticked = new IconButton("histogram");
        ticked->setCheckable(true);
        ticked->setChecked(true);
        auto* menu = new QComboBox;
        menu->addItem("Daylight");
        auto* number = new NumberField;
        number->ShowText("5200K");
        QList<QWidget*> all = {
            Place(slider, x, 36, 152),
            Place(fromZero, x, 72, 152),
            Place(new QPushButton("Browse..."), x, 108),
            Place(save, x, 144, 80),
            Place(new IconButton("tool-hand"), x, 179),
            Place(ticked, x + 32, 179),
            Place(menu, x, 216, 128),
            Place(number, x, 252, 56),
            Place(new QLineEdit("Table-"), x + 64, 252, 88),
        };
        for (const bool isOn : {false, true}) {
            auto* tick = new QCheckBox(isOn ? "On" : "Off");
            auto* radio = new QRadioButton(isOn ? "On" : "Off");
            radio->setAutoExclusive(false);
            tick->setChecked(isOn);
            radio->setChecked(isOn);
            all << Place(tick, x + 62 * isOn, 288) << Place(radio, x + 62 * isOn, 324);
        }
        return all;
    }

    void AddPalette(int x, bool isEnabled)
    {
        auto* palette = new QWidget;
        auto* rows = new QVBoxLayout(palette);
        rows->setSpacing(Look::paletteRowSpacing);
        const auto add = [&](const PaletteRow::Setup& setup, int value) {
            auto* row = new PaletteRow(setup);
            row->ShowValue(value);
            rows->addWidget(row);
            return row;
        };
        add({.minimum = -600, .maximum = 600, .format = "%+.2fEV", .unit = 300}, 100);
        auto* bar =
            add({.minimum = 2100, .maximum = 9900, .format = "%dK", .neutral = {}, .canReset = false}, 5200)
                ->AddColorBar();
        bar->_setColor1Red(0, 0, 1);
        bar->_setColor2Red(1, 1, 0);
        bar = add({.minimum = -100, .label = "Colour correction"}, -8)->AddColorBar();
        bar->_setColor1Red(0, 1, 0);
        bar->_setColor2Red(1, 0, 1);
        add({.label = "Amount"}, 70);
        rows->addStretch();
        Place(palette, x, 380, 313, 190)->setEnabled(isEnabled);
    }

    void AddDialog()
    {
        auto* dialog = new QDialog;
        auto* layout = new QVBoxLayout(dialog);
        layout->setContentsMargins(Look::dialogMargin, Look::dialogMargin, Look::dialogMargin,
                                   Look::dialogMargin);
        auto* form = new DialogForm;
        form->AddGroup("Development settings");
        form->AddWide(new QRadioButton("Use the settings of each file"));
        form->AddRow("Saved settings",
                     {new QLineEdit, new QPushButton("Browse..."), new QPushButton("View...")});
        form->AddGroup("Files");
        auto* format = new QComboBox;
        format->addItem("JPEG");
        form->AddRow("Format",
                     {format, new QPushButton("Details..."), new TextLabel("sRGB", TextLabel::Quiet)});
        form->AddRow("Text", new QLineEdit("Table-"));
        layout->addLayout(form);
        layout->addStretch();
        auto* buttons = new ButtonRow(dialog);
        buttons->AddLeft(new TextLabel("4 pictures", TextLabel::Quiet));
        buttons->Add("Cancel");
        buttons->Add("Save");
        layout->addLayout(buttons);
        dialog->setWindowFlags(Qt::Widget);
        Place(dialog, 0, 590, 480, 290);
    }

    void AddWindowParts()
    {
        auto* tabs = new QTabWidget;
        auto* list = new QTreeWidget;
        list->setHeaderLabels({"Name", "Receives"});
        list->setRootIsDecorated(false);
        for (const char* name : {"Retouch", "Print layout", "Web gallery"}) {
            auto* item = new QTreeWidgetItem(list, {name, "JPEG, sRGB"});
            item->setIcon(0, Icons::Get("send-to"));
            item->setSelected(name[0] == 'P');
        }
        tabs->addTab(list, "Applications");
        tabs->addTab(new QWidget, "Colour management");
        Place(tabs, 500, 600, 340, 170);

        auto* progress = new QProgressBar;
        progress->setValue(37);
        Place(progress, 500, 790, 340);

        auto* documents = new QTabBar;
        documents->setDocumentMode(true);
        documents->setTabsClosable(true);
        documents->setExpanding(false);
        documents->addTab("ZOR02842.KT2");
        documents->addTab("ZOR02844.KT2 *");
        documents->setCurrentIndex(1);
        Place(documents, 500, 820, 340);

        auto* tools = new QToolBar;
        tools->setFixedHeight(Look::toolBarHeight);
        tools->addAction(Icons::Get("open"), {});
        tools->addAction(Icons::Get("save"), {});
        tools->addSeparator();
        tools->addAction(Icons::Get("undo"), {});
        tools->addAction(Icons::Get("redo"), {})->setEnabled(false);
        auto* layout = new QToolButton;
        layout->setIcon(Icons::Get("layout-edit"));
        layout->setText("Edit");
        layout->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        layout->setCheckable(true);
        layout->setChecked(true);
        tools->addWidget(layout);
        auto* sort = new QToolButton;
        sort->setIcon(Icons::Get("sort-ascending"));
        sort->setText("Date taken");
        sort->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        sort->setPopupMode(QToolButton::InstantPopup);
        sort->setMenu(new QMenu(sort));
        tools->addWidget(sort);
        Place(tools, 500, 860, 340);

        auto* empty = new EmptyView;
        empty->Show("open", "No picture is open", "Open one here, or double-click a thumbnail.", "Open...");
        Place(empty, 860, 600, 200, 180);

        auto* menu = new QMenu;
        menu->addAction("Open in the edit layout")->setShortcut(Qt::Key_Return);
        menu->addSeparator();
        menu->addAction(Icons::Get("rotate-right"), "Rotate right");
        menu->addAction(Icons::Get("trash"), "Move to Trash")->setEnabled(false);
        QAction* ticked = menu->addAction("Raw files only");
        ticked->setCheckable(true);
        ticked->setChecked(true);
        menu->setActiveAction(menu->addMenu("Rating")->menuAction());
        menu->setWindowFlags(Qt::Widget);
        Place(menu, 700, 390);

        Place(new IconLabel(Icons::Get("warning", Look::warning), 16), 960, 400);
        Place(new IconLabel(Icons::Get("error", Look::error), 16), 960, 440);
    }
};

} // namespace

int main(int argc, char** argv)
{
    if (argc > 1)
        qputenv("QT_QPA_PLATFORM", "offscreen");
    if (argc > 2)
        qputenv("QT_SCALE_FACTOR", argv[2]);
    QApplication application(argc, argv);
    BfStringsManager strings;
    static_cast<void>(strings.LoadFromFile(XpGetResourcePath("Strings.xml")));
    Look::SetUp(application);
    application.setStyle(new SheetStyle);

    Sheet sheet;
    sheet.show();
    sheet.setFocus();
    if (argc <= 1)
        return application.exec();
    application.processEvents();
    if (sheet.grab().save(argv[1]))
        return 0;
    std::fprintf(stderr, "%s cannot be written.\n", argv[1]);
    return 1;
}
