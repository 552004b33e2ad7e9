#pragma once

#include "XpSharedPtr.h"
#include "XpTypes.h"

#include <QListWidget>

class BfDocument;

// The list of the versions of a raw file: how each looks, when it was changed last, which one is as shot and
// which one is current. A star marks those with changes that are not saved.
class VersionStackView : public QListWidget
{
    Q_OBJECT

public:
    explicit VersionStackView(QWidget* parent = nullptr);

    // Lists the document's versions, and selects the edited one without a signal. Empty without a document.
    void Show(const XpSharedPtr<BfDocument>& document);
    xpint32 GetSelectedId() const; // -1 for none

    QSize sizeHint() const override;

signals:
    // The user has clicked a version, perhaps the selected one, or gone to another one by key.
    void VersionChosen(xpint32 id);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent*) override {} // a drag would select other versions
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
};
