#include "HistogramView.h"

#include "BfPixmap.h"
#include "Look.h"
#include "ScreenColors.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QActionGroup>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

#include <cmath>

namespace {

constexpr QRect plot{12, 24, 258, 100};
constexpr int bottomMargin = 12;
constexpr int buttonX = 278;
constexpr QSize buttonSize{26, Look::controlHeight};
constexpr int buttonDistance = 4;
constexpr int menuMargin = 16;

struct Entry
{
    const char* text;
    int channels; // a bit for each
};

constexpr Entry entries[] = {{"Strings/Histogram/ColorType/All", 15},
                             {"Strings/Histogram/ColorType/RGB", 7},
                             {"Strings/Histogram/ColorType/Y", 8}};

struct Channel
{
    const char* letter;
    const char* name;
    QColor color;
};

constexpr Channel channels[] = {{"Strings/Histogram/Channel/R", "Strings/ToneCurveType/R", Look::redLetter},
                                {"Strings/Histogram/Channel/G", "Strings/ToneCurveType/G", Look::greenLetter},
                                {"Strings/Histogram/Channel/B", "Strings/ToneCurveType/B", Look::blueLetter},
                                {"Strings/Histogram/Channel/Y", "Strings/ToneCurveType/Y", Look::text}};

} // namespace

HistogramView::HistogramView(QWidget* parent) : QWidget(parent), m_popupColorType(new QToolButton)
{
    setFixedHeight(plot.bottom() + 1 + bottomMargin);
    FillMenu();

    auto* title = new QHBoxLayout;
    title->setContentsMargins(plot.left(), 0, menuMargin, 0);
    title->addStrut(plot.top());
    title->addWidget(new TextLabel(GetText("Strings/PaletteTitle/Histogram"), TextLabel::Title));
    title->addStretch();
    title->addWidget(m_popupColorType);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addLayout(title);
    layout->addLayout(MakeButtons());
    layout->addStretch();

    UpdateSize();
    m_popupColorType->menu()->actions().constFirst()->trigger();
}

void HistogramView::FillMenu()
{
    auto* menu = new QMenu(m_popupColorType);
    auto* choice = new QActionGroup(menu);
    for (const Entry& entry : entries) {
        QAction* const action = menu->addAction(GetText(entry.text));
        action->setCheckable(true);
        action->setData(entry.channels);
        choice->addAction(action);
    }
    connect(choice, &QActionGroup::triggered, this, &HistogramView::Choose);
    m_popupColorType->setMenu(menu);
    m_popupColorType->setPopupMode(QToolButton::InstantPopup);
    m_popupColorType->setAutoRaise(true);
}

QLayout* HistogramView::MakeButtons()
{
    auto* buttons = new QVBoxLayout;
    buttons->setContentsMargins(buttonX, 0, 0, 0);
    buttons->setSpacing(buttonDistance);
    for (int i = 0; i < int(std::size(channels)); ++i) {
        auto* button = new QPushButton(GetText(channels[i].letter));
        button->setToolTip(GetText(channels[i].name));
        button->setFixedSize(buttonSize);
        button->setCheckable(true); // ticked while its channel is shown
        QPalette colors = button->palette();
        colors.setColor(QPalette::Active, QPalette::ButtonText, channels[i].color);
        colors.setColor(QPalette::Inactive, QPalette::ButtonText, channels[i].color);
        button->setPalette(colors);
        connect(button, &QPushButton::clicked, this, [this, i, button] {
            button->setChecked(true);
            m_pViewHistogram->BringChannelToFront(i);
            m_pViewHistogram->Redraw();
            update();
        });
        buttons->addWidget(button);
        m_buttons.push_back(button);
    }
    return buttons;
}

void HistogramView::UpdateSize()
{
    const QSize pixels = (QSizeF(plot.size()) * devicePixelRatioF()).toSize();
    (void)m_pViewHistogram->CreateImage(pixels.width(), pixels.height()); // without memory there is none
    update();
}

void HistogramView::Choose(const QAction* entry)
{
    m_popupColorType->setText(entry->text());
    for (int i = 0; i < int(m_buttons.size()); ++i) {
        const bool isVisible = entry->data().toInt() >> i & 1;
        m_pViewHistogram->SetChannelVisible(i, isVisible);
        m_buttons[size_t(i)]->setEnabled(isVisible);
        m_buttons[size_t(i)]->setChecked(isVisible);
    }
    m_pViewHistogram->Redraw();
    update();
}

void HistogramView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(plot, Look::edge);
    const XpSharedPtr<BfPixmap> image = m_pViewHistogram->GetImage();
    if (!image || !image->GetXpPixmap())
        return;
    painter.drawImage(plot, ConvertForScreen(image->GetXpPixmap()->GetPrivateHandle()));
    if (image->GetWidth() != std::lround(plot.width() * devicePixelRatioF()))
        m_resize.Request(); // the window has come to another screen
}
