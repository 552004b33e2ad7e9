#include "DevPaletteView.h"

#include "BfViewDevelopment.h"
#include "IBmApplication.h"
#include "RadioGroup.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

namespace {

constexpr int topMargin = 4;
constexpr int labelIndent = 4; // as that of the labels above rows
constexpr int radioDistance = 16;

} // namespace

DevPaletteView::DevPaletteView() : m_layout(new QVBoxLayout(this))
{
    m_layout->setContentsMargins(0, topMargin, 0, Look::paletteMargin);
    m_layout->setSpacing(0);
}

void DevPaletteView::_initialize(BfViewDevelopment* view)
{
    m_pViewDevelopment = view;
    _updateControls();
}

void DevPaletteView::_updateControls()
{
    if (m_LockControles || !m_pViewDevelopment)
        return;
    ShowSettings(*m_pViewDevelopment);
    for (const Value& value : m_values)
        value.row->ShowValue(value.get(*m_pViewDevelopment));
}

void DevPaletteView::setLockControles(bool isLocked)
{
    m_LockControles = isLocked;
    _updateControls(); // what was changed in the controls meanwhile is lost
}

void DevPaletteView::Submit(const Change& change)
{
    if (m_LockControles || !m_pViewDevelopment)
        return;
    change(*m_pViewDevelopment);
    m_pViewDevelopment->ApplyDevelopment();
    _updateControls();
    _updateCommandUI();
}

void DevPaletteView::_updateCommandUI()
{
    BmCheckCommandUI();
}

void DevPaletteView::Add(QWidget* control, int distance)
{
    if (!m_layout->isEmpty())
        m_layout->addSpacing(distance);
    m_layout->addWidget(control);
}

PaletteRow* DevPaletteView::AddRow(const PaletteRow::Setup& setup, const Getter& get, const Setter& set,
                                   int distance)
{
    auto* row = new PaletteRow(setup, this);
    Add(row, distance);
    m_values.push_back({row, get});
    connect(row, &PaletteRow::Changed, this, [this, set](int value) {
        if (!m_LockControles && m_pViewDevelopment)
            set(*m_pViewDevelopment, value);
    });
    connect(row, &PaletteRow::Finished, this, [this] { Submit([](BfViewDevelopment&) {}); });
    connect(row, &PaletteRow::ResetClicked, this,
            [this, set] { Submit([&](BfViewDevelopment& view) { set(view, 0); }); });
    return row;
}

QHBoxLayout* DevPaletteView::AddLine(int distance)
{
    if (!m_layout->isEmpty())
        m_layout->addSpacing(distance);
    auto* line = new QHBoxLayout;
    line->setContentsMargins(Look::paletteMargin + labelIndent, 0, Look::paletteMargin, 0);
    line->setSpacing(0);
    line->addStrut(Look::paletteRowHeight);
    m_layout->addLayout(line);
    return line;
}

RadioGroup* DevPaletteView::AddRadios(std::initializer_list<const char*> texts)
{
    auto* group = new RadioGroup(this);
    int width = -radioDistance;
    for (const char* text : texts) {
        auto* radio = new QRadioButton(GetText(text), this);
        group->addButton(radio, int(group->buttons().size()));
        width += radio->sizeHint().width() + radioDistance;
    }
    const int free = Look::paletteWidth - Look::scrollBarWidth - 2 * Look::paletteMargin - labelIndent;
    QHBoxLayout* line = nullptr;
    for (QAbstractButton* radio : group->buttons()) {
        if (!line) {
            line = AddLine();
        } else if (width > free) {
            line->addStretch();
            line = AddLine(0);
        } else {
            line->addSpacing(radioDistance);
        }
        line->addWidget(radio);
    }
    line->addStretch();
    return group;
}

QWidget* DevPaletteView::AddHeading(const char* text)
{
    auto* heading = new TextLabel(GetText(text), TextLabel::Strong, this);
    heading->setFixedHeight(Look::paletteRowHeight);
    heading->setIndent(Look::paletteMargin + labelIndent);
    Add(heading);
    return heading;
}

void DevPaletteView::AddResetButton(const Change& reset)
{
    QHBoxLayout* line = AddLine();
    auto* button = new QPushButton(GetText("Strings/PaletteFixedString/Reset"), this);
    line->addStretch();
    line->addWidget(button);
    line->addSpacing(Look::iconButtonSize); // the place of the rows' reset buttons
    connect(button, &QPushButton::clicked, this, [this, reset] { Submit(reset); });
}
