#include "BmEditPanelView.h"

#include "BfDocSummary.h"
#include "BmWidgetView.h"
#include "DevColorModePaletteView.h"
#include "DevColorPaletteView.h"
#include "DevContrastPaletteView.h"
#include "DevDisplayControlPaletteView.h"
#include "DevDistortionCorrectionPaletteView.h"
#include "DevExposurePaletteView.h"
#include "DevHiColorPaletteView.h"
#include "DevKVDPaletteView.h"
#include "DevNRPaletteView.h"
#include "DevShadingPaletteView.h"
#include "DevSharpnessPaletteView.h"
#include "DevToneCurvePaletteView.h"
#include "DevWhiteBalancePaletteView.h"
#include "Texts.h"

#include <QVBoxLayout>

namespace {

template <class Palette>
DevPaletteView* Make()
{
    return new Palette;
}

struct Place
{
    const char* title;
    DevPaletteView* (*make)();
    bool isForRawOnly = true;
};

// From top to bottom.
constexpr Place places[] = {
    {"Strings/PaletteTitle/Exposure", Make<DevExposurePaletteView>},
    {"Strings/PaletteTitle/WhiteBalance", Make<DevWhiteBalancePaletteView>},
    {"Strings/PaletteTitle/Lookset", Make<DevColorModePaletteView>},
    {"Strings/PaletteTitle/Contrast", Make<DevContrastPaletteView>},
    {"Strings/PaletteTitle/KVD", Make<DevKVDPaletteView>},
    {"Strings/PaletteTitle/HighColor", Make<DevHiColorPaletteView>},
    {"Strings/PaletteTitle/ColorTaste", Make<DevColorPaletteView>},
    {"Strings/PaletteTitle/Shading", Make<DevShadingPaletteView>, false},
    {"Strings/PaletteTitle/Sharpness", Make<DevSharpnessPaletteView>},
    {"Strings/PaletteTitle/NR", Make<DevNRPaletteView>},
    {"Strings/PaletteTitle/DistortionCorrection", Make<DevDistortionCorrectionPaletteView>},
    {"Strings/PaletteTitle/ToneCurve", Make<DevToneCurvePaletteView>, false},
    {"Strings/PaletteTitle/DisplayControl", Make<DevDisplayControlPaletteView>, false},
};

} // namespace

BmEditPanelView::BmEditPanelView() : m_doctype(BF_FILE_KIND_RAW)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    for (const Place& place : places) {
        DevPaletteView* palette = place.make();
        palette->_initialize(m_pViewDevelopment.Get());
        auto* frame = new BmWidgetView(GetText(place.title), palette);
        layout->addWidget(frame);
        m_frames.push_back({frame, place.isForRawOnly});
    }
    // Each frame has a line at its top; this one ends the last.
    auto* line = new QWidget;
    line->setFixedHeight(1);
    line->setAutoFillBackground(true);
    line->setBackgroundRole(QPalette::Dark);
    layout->addWidget(line);
    layout->addStretch();
}

BmEditPanelView::~BmEditPanelView()
{
    // The palettes must go before their model, which is a member.
    for (const Frame& frame : m_frames)
        delete frame.view;
}

std::vector<BmWidgetView*> BmEditPanelView::GetFrames() const
{
    std::vector<BmWidgetView*> frames;
    for (const Frame& frame : m_frames)
        frames.push_back(frame.view);
    return frames;
}

void BmEditPanelView::_reinitialize(int fileKind)
{
    m_doctype = fileKind;
    UpdateFrames();
    for (const Frame& frame : m_frames)
        frame.view->getView()->_initialize(m_pViewDevelopment.Get());
}

void BmEditPanelView::_enable(bool isEnabled)
{
    m_isEnabled = isEnabled;
    UpdateFrames();
}

void BmEditPanelView::_enableByAsShot(bool isAsShot)
{
    m_isAsShot = isAsShot;
    UpdateFrames();
}

void BmEditPanelView::_setHiddenPalettes(bool isHidden)
{
    m_hidesFloating = isHidden;
    UpdateFrames();
}

void BmEditPanelView::_updatePalettes()
{
    m_refresh.Request();
}

void BmEditPanelView::_resetPalettes()
{
    for (const Frame& frame : m_frames)
        frame.view->resetPalette();
}

void BmEditPanelView::showEvent(QShowEvent* event)
{
    UpdateFrames();
    QWidget::showEvent(event);
}

void BmEditPanelView::hideEvent(QHideEvent* event)
{
    UpdateFrames();
    QWidget::hideEvent(event);
}

void BmEditPanelView::ShowPalettes()
{
    for (const Frame& frame : m_frames)
        frame.view->getView()->_updateControls();
}

void BmEditPanelView::UpdateFrames()
{
    const bool isPixels = m_doctype == BF_FILE_KIND_JPEG || m_doctype == BF_FILE_KIND_TIFF;
    for (const auto& [view, isForRawOnly] : m_frames) {
        const bool isUsed = m_doctype == BF_FILE_KIND_RAW || (isPixels && !isForRawOnly);
        view->setVisible(isUsed);
        view->_enableControls(m_isEnabled && !m_isAsShot);
        view->setHiddenIfFloating(!isUsed || m_isAsShot || m_hidesFloating || !isVisible());
    }
}
