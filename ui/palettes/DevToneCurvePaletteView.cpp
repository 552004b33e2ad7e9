#include "DevToneCurvePaletteView.h"

#include "BfViewDevelopment.h"
#include "Texts.h"
#include "ToneCurveView.h"

#include <QComboBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

struct Entry
{
    const char* text;
    int channel;
};

constexpr Entry entries[] = {{"Strings/ToneCurveType/Y", 3},
                             {"Strings/ToneCurveType/R", 0},
                             {"Strings/ToneCurveType/G", 1},
                             {"Strings/ToneCurveType/B", 2}};

} // namespace

DevToneCurvePaletteView::DevToneCurvePaletteView()
    : m_popupChannel(new QComboBox), m_viewToneCurve(new ToneCurveView)
{
    for (const Entry& entry : entries)
        m_popupChannel->addItem(GetText(entry.text), entry.channel);
    connect(m_popupChannel, &QComboBox::activated, this, &DevToneCurvePaletteView::_updateControls);

    // The controls are as wide as the plot.
    auto* controls = new QHBoxLayout;
    controls->setContentsMargins(ToneCurveView::margin, 0, ToneCurveView::margin, 0);
    controls->setSpacing(Look::paletteRowSpacing);
    controls->addStrut(Look::paletteRowHeight);
    controls->addWidget(m_popupChannel, 1);
    controls->addSpacing(Look::paletteRowSpacing);
    const auto addReset = [&](const char* text, void (BfViewDevelopment::*reset)()) {
        auto* button = new QPushButton(GetText(text));
        controls->addWidget(button);
        connect(button, &QPushButton::clicked, this, [this, reset] { Submit(reset); });
    };
    addReset("Strings/PaletteFixedString/Reset", &BfViewDevelopment::ResetActiveToneCurve);
    addReset("Strings/PaletteFixedString/ResetAll", &BfViewDevelopment::ResetAllToneCurves);

    auto* block = new QVBoxLayout;
    block->setSpacing(2); // the plot has a margin of its own
    block->addLayout(controls);
    block->addWidget(m_viewToneCurve, 0, Qt::AlignLeft);
    QHBoxLayout* line = AddLine();
    const int side = line->contentsMargins().left() - ToneCurveView::margin;
    line->setContentsMargins(side, 0, side, 0);
    line->addLayout(block);
    line->addStretch();
}

void DevToneCurvePaletteView::_initialize(BfViewDevelopment* view)
{
    m_popupChannel->setCurrentIndex(0);
    DevPaletteView::_initialize(view);
}

void DevToneCurvePaletteView::ShowSettings(BfViewDevelopment& view)
{
    const int channel = m_popupChannel->currentData().toInt();
    if (view.GetToneCurveChannelAt(0) != channel)
        view.SelectToneCurveChannel(channel);
    m_viewToneCurve->Show(view);
}
