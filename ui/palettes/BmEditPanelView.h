#pragma once

#include "BfViewDevelopment.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QWidget>

#include <vector>

class BmWidgetView;

// The column of palettes that develop the current document, each in a frame. All share one model. Raw files
// have all of them, JPEG and TIFF files a few.
//
// A floating palette is seen while the column is, unless it is not for this kind of file, the version as shot
// is edited, or the user has hidden all floating palettes.
class BmEditPanelView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    BmEditPanelView();
    ~BmEditPanelView() override;

    std::vector<BmWidgetView*> GetFrames() const; // from top to bottom

    void _reinitialize(int fileKind); // BF_FILE_KIND_
    void _enable(bool isEnabled);
    void _enableByAsShot(bool isAsShot);
    void _updatePalettes(); // a moment later, once for several calls
    void _setHiddenPalettes(bool isHidden);
    void _resetPalettes();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    struct Frame
    {
        BmWidgetView* view;
        bool isForRawOnly;
    };

    void UpdateUI() override { m_refresh.Request(); }
    void ShowPalettes();
    void UpdateFrames();

    std::vector<Frame> m_frames;
    int m_doctype;
    bool m_isEnabled = true;
    bool m_isAsShot = false;
    bool m_hidesFloating = false;

    QueuedRefresh m_refresh{this, [this] { ShowPalettes(); }};
    ViewPeer<BfViewDevelopment> m_pViewDevelopment{*this};
};
