#pragma once

#include "XpSharedPtr.h"
#include "XpTypes.h"

#include <QListWidget>

class BfDocument;

// The list of the versions of a raw file: how each looks, when it was made, which one is as shot and which
// one is current. A star marks those that have steps in the history.
class VersionStackView : public QListWidget
{
    Q_OBJECT

public:
    explicit VersionStackView(QWidget* parent = nullptr);

    // Selects the version that is edited; tells nobody. Without a document the list is empty.
    void Show(const XpSharedPtr<BfDocument>& document);
    xpint32 GetSelectedId() const; // -1 for none

signals:
    // By mouse or key; perhaps the one that was selected already.
    void VersionChosen(xpint32 id);

protected:
    QSize sizeHint() const override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
};
