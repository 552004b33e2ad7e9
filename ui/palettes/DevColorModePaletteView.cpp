#include "DevColorModePaletteView.h"

#include "BfViewDevelopment.h"
#include "Texts.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QHBoxLayout>

DevColorModePaletteView::DevColorModePaletteView() : m_popupColorMode(new QComboBox(this))
{
    QHBoxLayout* line = AddLine();
    line->addWidget(m_popupColorMode, 1);
    line->addSpacing(Look::iconButtonSize);
    connect(m_popupColorMode, &QComboBox::activated, this, [this](int index) {
        const int mode = m_popupColorMode->itemData(index).toInt();
        Submit([mode](BfViewDevelopment& view) { view.SetColorMode(mode); });
    });
}

void DevColorModePaletteView::ShowSettings(BfViewDevelopment& view)
{
    if (m_popupColorMode->view()->isVisible())
        return; // the user is about to choose
    m_popupColorMode->clear();
    for (int i = 0; i < view.GetColorModeCount(); ++i) {
        const int mode = view.GetColorModeAt(unsigned(i));
        m_popupColorMode->addItem(GetText("ColorMode", mode), mode);
    }
    m_popupColorMode->setCurrentIndex(m_popupColorMode->findData(view.GetColorMode()));
}
