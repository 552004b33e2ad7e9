#include "DevVersionPaletteView.h"

#include "BfDocument.h"
#include "FirstClickOnly.h"
#include "IBmWindowController.h"
#include "IconButton.h"
#include "Texts.h"
#include "VersionStackView.h"

#include <QHBoxLayout>
#include <QPushButton>

namespace {

constexpr int buttonDistance = 4;
constexpr int bottomMargin = 5;

} // namespace

DevVersionPaletteView::DevVersionPaletteView()
    : m_versionList(new VersionStackView),
      m_btnCreate(new IconButton("version-new", GetText("Strings/ToolTips/VersionNew"))),
      m_btnCurrent(new QPushButton(GetText("Strings/PaletteFixedString/SetToCurrentVersion"))),
      m_btnDelete(new IconButton("version-delete", GetText("Strings/ToolTips/VersionDelete")))
{
    layout()->setContentsMargins(0, 0, 0, bottomMargin);
    Add(m_versionList);
    QHBoxLayout* buttons = AddLine(buttonDistance);
    buttons->setContentsMargins(Look::paletteMargin, 0, Look::paletteMargin + Look::scrollBarWidth, 0);
    buttons->addWidget(m_btnCreate);
    buttons->addSpacing(buttonDistance);
    buttons->addWidget(m_btnCurrent);
    buttons->addStretch();
    buttons->addWidget(m_btnDelete);

    connect(m_versionList, &VersionStackView::VersionChosen, this, &DevVersionPaletteView::EditVersion);
    const auto submitOnClick = [this](QAbstractButton* button,
                                      void (BfViewDevelopment::*change)(xpint32 id)) {
        connect(button, &QAbstractButton::clicked, this, [this, change] {
            Submit([&](BfViewDevelopment& view) { (view.*change)(m_versionList->GetSelectedId()); });
        });
    };
    submitOnClick(m_btnCreate, &BfViewDevelopment::AddVersion);
    submitOnClick(m_btnCurrent, &BfViewDevelopment::ChangeCurrentVersion);
    submitOnClick(m_btnDelete, &BfViewDevelopment::DeleteVersion);
    new FirstClickOnly(m_btnDelete);
    _initialize(m_view.Get());
}

void DevVersionPaletteView::EditVersion(xpint32 id)
{
    Submit([id](BfViewDevelopment& view) {
        const XpSharedPtr<BfDocument> document = view.GetDocument();
        if (document && document->GetVersionStack()->GetEditedId() == id)
            BfPostEvent(document, BF_NOTIFY_VERSION_STACK_CHANGED); // no step, but the palettes show it anew
        else
            view.EditVersion(id);
    });
}

void DevVersionPaletteView::ShowSettings(BfViewDevelopment& view)
{
    const XpSharedPtr<BfDocument> document = view.GetOpenDocument();
    m_versionList->Show(document);

    const xpint32 id = m_versionList->GetSelectedId();
    const bool isAsShot = id == BfVersionStack::AsShotVersionId();
    const BfVersionStack* versions = document && id >= 0 ? document->GetVersionStack() : nullptr;
    const auto enable = [this](QWidget* button, bool isEnabled) {
        if (!isEnabled && window()->focusWidget() == button)
            m_versionList->setFocus(); // else the next button would get the focus, and delete the version
        button->setEnabled(isEnabled);
    };
    enable(m_btnCreate,
           versions && versions->IsSupported() && versions->GetCount() < BfVersionStack::mostVersions);
    enable(m_btnCurrent, versions && id != versions->GetCurrentId());
    enable(m_btnDelete, versions && !isAsShot);
    IBmWindowController* const window = BmGetWindowController();
    if (window && document) // without one they are disabled anyway
        window->_enablePalettesByAsShot(isAsShot);
}
