#include "TrimmingAndInclinationView.h"

#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "IconButton.h"
#include "PaletteSlider.h"
#include "SizeField.h"
#include "TextLabel.h"
#include "Texts.h"
#include "TrimmingPreviewView.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>

#include <cmath>

namespace {

constexpr int menuWidth = 80;
constexpr int sliderWidth = 230;
constexpr int groupGap = 16;
constexpr int largestAngle = int(10 * BfViewTrimAndInclination::largestAngle); // in tenths

} // namespace

QString TrimmingAndInclinationView::FormatAngle(double degrees)
{
    XpString number;
    number.FormatLocalized("%.1f", degrees);
    return ToQString(BfFormatString("TrimmingDialog/Degrees", number));
}

TrimmingAndInclinationView::TrimmingAndInclinationView(QWidget* parent)
    : QDialog(parent), m_comboSize(new QComboBox), m_widthTrim(new SizeField), m_heightTrim(new SizeField),
      m_showTrimRect(new QCheckBox(GetText("TrimmingDialog/Trimming"))),
      m_showGridCheck(new QCheckBox(GetText("TrimmingDialog/Grid"))), m_inclinationSlider(new PaletteSlider),
      m_inclinationValue(new NumberField), m_view(*this)
{
    setWindowTitle(GetText("TrimmingDialog/Title"));
    m_imagePreview = new TrimmingPreviewView(*m_view);
    for (const auto& [width, height] : BfViewTrimAndInclination::GetAspectRatios())
        m_comboSize->addItem(height ? QStringLiteral("%1 : %2").arg(width).arg(height)
                                    : GetText("TrimmingDialog/FreeSize"));
    m_comboSize->setMaxVisibleItems(m_comboSize->count());
    m_comboSize->setMinimumWidth(menuWidth);
    m_inclinationSlider->setRange(-largestAngle, largestAngle);
    m_inclinationSlider->SetNeutral(0);
    m_inclinationSlider->setMinimumWidth(sliderWidth);
    m_inclinationValue->setFixedWidth(m_widthTrim->width());

    auto* layout = new QVBoxLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(m_imagePreview);
    layout->addLayout(MakeFrameRow());
    layout->addLayout(MakeInclinationRow());

    connect(m_comboSize, &QComboBox::activated, this, &TrimmingAndInclinationView::ApplyAspectRatio);
    connect(m_widthTrim, &NumberField::NumberEntered, this,
            [this](double width) { m_view->SetTrimSize(int(width), true); });
    connect(m_heightTrim, &NumberField::NumberEntered, this,
            [this](double height) { m_view->SetTrimSize(int(height), false); });
    connect(m_showGridCheck, &QCheckBox::clicked, m_imagePreview, &TrimmingPreviewView::ShowGrid);
    connect(m_showTrimRect, &QCheckBox::clicked, this, [this](bool isOn) {
        if (isOn)
            ApplyAspectRatio();
        ShowTrimming(isOn);
    });
    const auto turn = [this](int tenths) { m_view->SetInclination(tenths / 10.0); };
    connect(m_inclinationSlider, &QSlider::sliderMoved, this, turn);
    connect(m_inclinationSlider, &PaletteSlider::ValueSent, this, turn);
    connect(m_inclinationValue, &NumberField::NumberEntered, this,
            [this](double degrees) { m_view->SetInclination(degrees); });
}

QLayout* TrimmingAndInclinationView::MakeFrameRow()
{
    auto* row = new QHBoxLayout;
    row->addWidget(new TextLabel(GetText("TrimmingDialog/Aspect"), TextLabel::Quiet));
    row->addWidget(m_comboSize);
    row->addSpacing(groupGap);
    row->addWidget(new TextLabel(GetText("TrimmingDialog/Width"), TextLabel::Quiet));
    row->addWidget(m_widthTrim);
    row->addWidget(new TextLabel(GetText("TrimmingDialog/Height"), TextLabel::Quiet));
    row->addWidget(m_heightTrim);
    row->addWidget(new TextLabel(GetText("Strings/Pixels"), TextLabel::Quiet));
    row->addStretch();
    row->addWidget(m_showTrimRect);
    row->addSpacing(groupGap);
    row->addWidget(m_showGridCheck);
    return row;
}

QLayout* TrimmingAndInclinationView::MakeInclinationRow()
{
    auto* minus = new IconButton("minus", GetText("Strings/ToolTips/Less"));
    auto* plus = new IconButton("plus", GetText("Strings/ToolTips/More"));
    for (const auto& [button, step] : {std::pair{minus, -0.1}, {plus, 0.1}})
        connect(button, &QToolButton::clicked, this,
                [this, step = step] { m_view->SetInclination(m_view->GetInclination() + step); });

    auto* row = new ButtonRow(this);
    row->AddLeft(new TextLabel(GetText("TrimmingDialog/Inclination"), TextLabel::Quiet));
    row->AddLeft(minus);
    row->AddLeft(m_inclinationSlider);
    row->AddLeft(plus);
    row->AddLeft(m_inclinationValue);
    connect(row->Add(GetText("Strings/Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    connect(row->Add(GetText("Strings/Ok")), &QPushButton::clicked, this, &QDialog::accept);
    return row;
}

void TrimmingAndInclinationView::initWithDocument(const XpSharedPtr<BfDocument>& document)
{
    m_view->InitializeWithDocument(document);
}

void TrimmingAndInclinationView::initWithLbDocument(BcLbDocument& document)
{
    m_view->InitializeWithLbDocument(document);
}

int TrimmingAndInclinationView::exec()
{
    m_view->ResetParameters();
    const tagTrimmingInclinationStatus& status = m_view->GetStatus();
    m_comboSize->setCurrentIndex(status.aspectRatioPos);
    m_showGridCheck->setChecked(status.EnableGrid);
    m_imagePreview->ShowGrid(status.EnableGrid);
    m_showTrimRect->setChecked(status.EnableTrimming);
    ShowTrimming(status.EnableTrimming);
    return QDialog::exec();
}

void TrimmingAndInclinationView::accept()
{
    m_view->Close(isTrim(), m_showGridCheck->isChecked(), m_comboSize->currentIndex());
    QDialog::accept();
}

bool TrimmingAndInclinationView::isTrim() const
{
    return m_showTrimRect->isChecked();
}

void TrimmingAndInclinationView::ShowTrimming(bool isOn)
{
    m_imagePreview->ShowFrame(isOn);
    for (QWidget* control : std::initializer_list<QWidget*>{m_comboSize, m_widthTrim, m_heightTrim})
        control->setEnabled(isOn);
}

void TrimmingAndInclinationView::ApplyAspectRatio()
{
    const auto ratios = BfViewTrimAndInclination::GetAspectRatios();
    if (m_view->SetAspectRatio(ratios[size_t(m_comboSize->currentIndex())].GetValue()))
        return;
    m_comboSize->setCurrentIndex(0);
    (void)m_view->SetAspectRatio(0);
}

void TrimmingAndInclinationView::UpdateUI()
{
    m_imagePreview->update();
    const XpSize size = m_view->GetTrimRect().Size();
    m_widthTrim->ShowSize(size.w);
    m_heightTrim->ShowSize(size.h);
    const double angle = m_view->GetInclination();
    m_inclinationSlider->ShowValue(int(std::lround(angle * 10)));
    m_inclinationValue->ShowText(FormatAngle(angle));
}
