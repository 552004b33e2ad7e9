#include "TrimmingRows.h"

#include "DialogForm.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QPushButton>

namespace {

constexpr int statusGap = 16;

} // namespace

TrimmingRows::TrimmingRows(DialogForm* form, const XpSize& imageSize,
                           std::function<void(TrimmingAndInclinationView&)> bind, QWidget* dialog)
    : QObject(dialog), m_imageSize(imageSize), m_bind(std::move(bind)), m_window(dialog),
      m_trimStatus(new TextLabel), m_inclinationStatus(new TextLabel), m_rect({}, imageSize)
{
    auto* inclination = new TextLabel(GetText("TrimmingDialog/Inclination"), TextLabel::Quiet);
    inclination->setContentsMargins(statusGap, 0, 0, 0);
    form->AddRow(GetText("TrimmingDialog/Trimming"), {m_trimStatus, inclination, m_inclinationStatus});
    auto* button = new QPushButton(GetText("TrimmingDialog/Open"));
    button->setEnabled(std::min(imageSize.w, imageSize.h) >= BfViewTrimAndInclination::smallestSide);
    connect(button, &QPushButton::clicked, this, &TrimmingRows::OpenDialog);
    form->AddRow({}, {button});
    ShowStatus();
}

TrimmingRows::~TrimmingRows()
{
    BfViewTrimAndInclination::ClearTrimmingStatus();
}

void TrimmingRows::OpenDialog()
{
    if (!m_dialog) {
        m_dialog = new TrimmingAndInclinationView(m_window);
        m_bind(*m_dialog);
    }
    if (m_dialog->exec() != QDialog::Accepted)
        return;
    const BfViewTrimAndInclination& chosen = m_dialog->getCropAndInclination();
    m_window->setFocus(); // so that Return doesn't open the trimming dialog again
    m_isTrimming = m_dialog->isTrim();
    m_rect = m_isTrimming ? chosen.GetTrimRect() : XpRect({}, m_imageSize);
    m_angle = chosen.GetInclination();
    ShowStatus();
    emit Changed();
}

void TrimmingRows::ShowStatus()
{
    const QString off = GetText("TrimmingDialog/OFF");
    m_trimStatus->setText(m_isTrimming ? GetText("TrimmingDialog/ON") : off);
    m_inclinationStatus->setText(m_angle == 0 ? off : TrimmingAndInclinationView::FormatAngle(m_angle));
}
