#include "EmptyView.h"

#include "IconLabel.h"
#include "Icons.h"
#include "TextLabel.h"

#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr int iconSize = 32;
constexpr int margin = 16;
constexpr int lineDistance = 2; // lines have some free space of their own
constexpr int distance = 10;    // from the texts to the icon and the button, in addition to lineDistance

TextLabel* AddText(QVBoxLayout* layout, TextLabel::Kind kind)
{
    auto* label = new TextLabel({}, kind);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    layout->addWidget(label);
    return label;
}

} // namespace

EmptyView::EmptyView(QWidget* parent) : QWidget(parent), m_icon(new IconLabel({}, iconSize))
{
    setPalette(Look::GetCanvasPalette());
    setAutoFillBackground(true);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->setSpacing(lineDistance);
    layout->addStretch();
    layout->addWidget(m_icon, 0, Qt::AlignHCenter);
    layout->addSpacing(distance);
    m_sentence = AddText(layout, TextLabel::Title);
    m_advice = AddText(layout, TextLabel::Quiet);
    m_button = new QPushButton;
    layout->addSpacing(distance);
    layout->addWidget(m_button, 0, Qt::AlignHCenter);
    layout->addStretch();
    connect(m_button, &QPushButton::clicked, this, [this] {
        parentWidget()->setFocus(); // or another widget would get it when the button hides
        emit ButtonClicked();
    });
}

void EmptyView::Show(const char* icon, const QString& sentence, const QString& advice, const QString& button)
{
    m_icon->SetIcon(Icons::Get(icon, Look::disabledText));
    m_sentence->setText(sentence);
    m_advice->setText(advice);
    m_button->setText(button);
    m_icon->setVisible(*icon);
    m_advice->setVisible(!advice.isEmpty());
    m_button->setVisible(!button.isEmpty());
}
