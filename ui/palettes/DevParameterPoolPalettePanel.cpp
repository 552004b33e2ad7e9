#include "DevParameterPoolPalettePanel.h"

#include "BfDocument.h"
#include "DevParameterPoolSaveWindow.h"
#include "IBmApplication.h"
#include "Look.h"
#include "ParametersViewController.h"
#include "Texts.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr QSize windowSize{340, 260};

bool IsDeleteKey(const QKeyEvent& event)
{
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::KeypadModifier;
    return (event.key() == Qt::Key_Delete && modifiers == Qt::NoModifier) ||
           (event.key() == Qt::Key_Backspace && modifiers == Qt::ControlModifier);
}

} // namespace

DevParameterPoolPalettePanel::DevParameterPoolPalettePanel(QWidget* window)
    : PaletteBasePanel(window), m_tableParameters(new QListWidget)
{
    setWindowTitle(GetText("ParameterPool/Title"));
    m_tableParameters->setAccessibleName(windowTitle());
    resize(windowSize);
    m_tableParameters->installEventFilter(this);
    if (window)
        window->installEventFilter(this);
    connect(m_tableParameters, &QListWidget::itemSelectionChanged, this,
            &DevParameterPoolPalettePanel::_updateControls);

    auto* buttons = new QVBoxLayout;
    const auto addButton = [&](const char* text, void (DevParameterPoolPalettePanel::*receive)()) {
        auto* button = new QPushButton(GetText(text));
        button->setMinimumWidth(Look::dialogButtonWidth);
        connect(button, &QPushButton::clicked, this, receive);
        buttons->addWidget(button);
        return button;
    };
    m_buttonApply = addButton("ParameterPool/Apply", &DevParameterPoolPalettePanel::receiveApply);
    m_buttonView = addButton("ParameterPool/View", &DevParameterPoolPalettePanel::receiveView);
    m_buttonDelete = addButton("ParameterPool/Delete", &DevParameterPoolPalettePanel::receiveDelete);
    buttons->addStretch();
    m_buttonSave = addButton("ParameterPool/Save", &DevParameterPoolPalettePanel::receiveSave);

    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_tableParameters, 1);
    layout->addLayout(buttons);
    ShowPool({});
}

void DevParameterPoolPalettePanel::ShowPool(const QString& selected)
{
    m_tableParameters->clear();
    for (int i = 0; i < m_pViewDevelopment->GetParameterPoolCount(); ++i) {
        const QString name = ToQString(m_pViewDevelopment->GetParameterPoolItem(i)->GetName());
        m_tableParameters->addItem(name);
        if (name == selected)
            m_tableParameters->setCurrentRow(i);
    }
    _updateControls();
}

void DevParameterPoolPalettePanel::_updateControls()
{
    const XpSharedPtr<BfDocument> document = m_pViewDevelopment->GetOpenDocument();
    const bool isRaw = document && document->GetFileKind() == BF_FILE_KIND_RAW;
    const bool isLocked =
        isRaw && document->GetVersionStack()->GetEditedId() == BfVersionStack::AsShotVersionId();
    const bool isSelected = !m_tableParameters->selectedItems().isEmpty();
    m_buttonApply->setEnabled(isSelected && isRaw && !isLocked);
    m_buttonView->setEnabled(isSelected);
    m_buttonDelete->setEnabled(isSelected);
    m_buttonSave->setEnabled(isRaw);
}

bool DevParameterPoolPalettePanel::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate) { // settings may have been stored or deleted meanwhile
        const QList<QListWidgetItem*> selected = m_tableParameters->selectedItems();
        ShowPool(selected.isEmpty() ? QString() : selected.constFirst()->text());
        return false;
    }
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    if (object != m_tableParameters || !isKey || !IsDeleteKey(*static_cast<QKeyEvent*>(event)))
        return PaletteBasePanel::eventFilter(object, event);
    event->accept(); // or the main window would take the key for its pictures
    if (event->type() == QEvent::KeyPress)
        m_buttonDelete->click();
    return true;
}

void DevParameterPoolPalettePanel::receiveApply()
{
    m_pViewDevelopment->ApplyParameterPoolItem(unsigned(m_tableParameters->currentRow()));
    BmCheckCommandUI();
}

void DevParameterPoolPalettePanel::receiveView()
{
    ParametersViewController viewer(this);
    viewer.setDataSet(*m_pViewDevelopment->GetParameterPoolItem(m_tableParameters->currentRow()));
    viewer.exec();
    m_tableParameters->setFocus(); // else Return would open it again
}

void DevParameterPoolPalettePanel::receiveDelete()
{
    m_tableParameters->setFocus(); // the button is about to be disabled, and the next one would get the focus
    m_pViewDevelopment->DeleteParameterPoolItem(unsigned(m_tableParameters->currentRow()));
    ShowPool({});
}

void DevParameterPoolPalettePanel::receiveSave()
{
    DevParameterPoolSaveWindow window(this);
    if (window.exec() != QDialog::Accepted)
        return;
    m_tableParameters->setFocus();
    m_pViewDevelopment->SaveParametersToFile(window.GetPath());
    ShowPool(window.GetName());
}
