#include "EmptyView.h"

#include "IconLabel.h"
#include "Icons.h"
#include "TextLabel.h"

#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr int iconSize = 32;
constexpr int margin = 16;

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
    layout->setSpacing(4);
    layout->addStretch();
    layout->addWidget(m_icon, 0, Qt::AlignHCenter);
    layout->addSpacing(8);
    m_sentence = AddText(layout, TextLabel::Strong);
    m_advice = AddText(layout, TextLabel::Quiet);
    m_button = new QPushButton;
    layout->addSpacing(8);
    layout->addWidget(m_button, 0, Qt::AlignHCenter);
    layout->addStretch();
    connect(m_button, &QPushButton::clicked, this, &EmptyView::ButtonClicked);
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
