#include "AboutBox.h"

#include "BfStringsManager.h"
#include "BfVersion.h"
#include "ButtonRow.h"
#include "IconLabel.h"
#include "Icons.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QPushButton>

namespace {

constexpr int iconSize = 64;

} // namespace

AboutBox::AboutBox(QWidget* parent) : QDialog(parent)
{
    setWindowTitle(GetText("Menu/Help/About"));
    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setSpacing(16);
    auto* top = new QHBoxLayout;
    top->setSpacing(16);
    top->addWidget(new IconLabel(Icons::Get("luvara"), iconSize), 0, Qt::AlignTop);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(4);
    texts->addWidget(new TextLabel(GetText("Strings/ApplicationName"), TextLabel::Title));
    texts->addWidget(
        new TextLabel(ToQString(BfFormatString("Strings/About/Version", bfVersion)), TextLabel::Quiet));
    texts->addWidget(new TextLabel(GetText("Strings/About/Text")));
    top->addLayout(texts);
    layout->addLayout(top);
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("Strings/Ok")), &QPushButton::clicked, this, &QDialog::accept);
    layout->addLayout(buttons);
}
