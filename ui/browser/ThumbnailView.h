#pragma once

#include "CBcThumbnailBrowser.h"
#include "CBcThumbnailBrowserInfo.h"
#include "MainThread.h"
#include "RestingHand.h"
#include "ThumbnailCell.h"
#include "ThumbnailPictures.h"
#include "ThumbnailSelection.h"
#include "ViewPeer.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

#include <deque>
#include <optional>

class FilterBarView;
class LightboxInforBar;
class QAbstractScrollArea;

// The pictures of the browsed folder, as a grid or as a strip of one row, and what the user does to them with
// the mouse and the arrow keys. It owns the model of the browser, and keeps both bars up to date.
//
// It looks only at the pictures that are on the screen, so a large folder scrolls like a small one. Files
// that are dragged from here have this view as their source, and are the selected ones.
class ThumbnailView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    // Lies in the area, whose scroll bars say what is seen of the grid.
    explicit ThumbnailView(QAbstractScrollArea& area);

    CBcThumbnailBrowser* browserController() const { return m_browser.Get(); }

    // Both live as long as the view.
    void setLightboxBar(LightboxInforBar* bar) { m_lightBoxInfoBar = bar; }
    void setFilterBar(FilterBarView* bar) { m_filterBar = bar; }

    // The grid, or else the strip.
    void setFullScreen(bool isFullScreen);
    void scrollToCurrentItem();
    QRect ShowCurrentItem(); // and tells where it is seen; all of the view if there is none
    void ShowAll();          // without a filter
    // 256 to 259 are the arrows up, down, left and right; 8 more with Shift. Other keys do nothing here.
    void receiveKeyDown(int code);
    void CopySelectedFiles() const; // to the clipboard

    // What is seen, for screen readers. Null where there is nothing any more.
    int GetCountOnScreen() const { return int(m_cells.size()); }
    XpSharedPtr<BcThumbnailItem> GetItemOnScreen(int index) const;
    QRect GetPlaceOnScreen(int index) const; // in the view

    // The picture that was clicked had just gone.
    bool HasMissed() const { return m_hasMissed; }

    // The scroll bars were moved by so much.
    void ScrollContents(int dx, int dy);

signals:
    // What the browser shows may have changed.
    void Refreshed(const BcFolderStatus& folder);
    // Files were dragged from here, and let go somewhere.
    void DragEnded();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    using Item = XpSharedPtr<BcThumbnailItem>;
    using Place = std::pair<QRect, Item>; // in the view
    enum class Gesture
    {
        None,
        OnImage,     // a click, which becomes a drag when the pointer moves on
        Drag,        // is about to begin
        BesideImage, // perhaps on its caption; becomes a band
        Band,
        Swipe, // of a finger, which scrolls
    };

    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override { m_refresh.Request(); }

    void Refresh();
    void UpdateLayout(xpint32 itemCount);
    void UpdateCells();
    QRect GetPlaceOnScreen(const Item& item) const; // empty when it isn't there
    void UpdateCommands();
    void TellScreenReaders(const XpSharedPtr<BcThumbnailItem>& current);
    QPoint GetOffset() const;
    XpRect GetVisibleArea() const;
    void GoTo(const Item& item);
    void ShowItem(const Item& item);

    void KeepStill();
    std::vector<Place> GetPlaces() const;
    void ForgetAim();
    void ForgetPlaces();
    void Aim(const QPoint& point);
    std::optional<QPoint> FindMove();
    XpPoint ToGrid(const QPoint& point) const;
    bool IsFar(const XpPoint& point) const;
    Item FindItem(const XpPoint& point) const;
    void SelectPressed();
    void MoveBand();
    void ScrollAtEdge();
    void ScrollBy(int dx, int dy);
    void UpdateBand(const XpRect& band);
    void EndBand();
    void DragFiles(uint32_t time);

    QAbstractScrollArea& m_area;
    LightboxInforBar* m_lightBoxInfoBar = nullptr;
    FilterBarView* m_filterBar = nullptr;

    // A list that was replaced takes long to free, so another thread has to do that.
    XpWeakPtr<const BcThumbnailItems> m_items;
    XpWeakPtr<BcThumbnailItem> m_current; // at the last refresh
    CBcThumbnailBrowserInfo m_info;
    std::vector<ThumbnailCell> m_cells;            // on the screen
    xpint32 m_firstCell = 0;                       // which of the list is the first of them
    bool m_isScrollWanted = false;                 // to the current picture, at the next refresh
    unsigned m_arrangement = 0;                    // of the pictures, as it was shown last
    std::deque<std::vector<Place>> m_formerPlaces; // before each change that the user can't have seen yet
    XpWeakPtr<BcThumbnailItem> m_toldItem;         // the current picture, as screen readers know it
    std::atomic<bool> m_isFolderNew = false;
    bool m_isOpening = false;   // the folder loads, and the user hasn't moved in it yet
    bool m_wasSelected = false; // any picture, when the commands were asked last
    bool m_wasRawSelected = false;

    RestingHand m_hand{RestingHand::Still, [this] { KeepStill(); }};
    bool m_isWaiting = false; // until it rests
    Gesture m_gesture = Gesture::None;
    bool m_isDoubleClick = false;
    bool m_isBegunAnew = false;   // by what would have been a second click, but for a key before it
    Qt::KeyboardModifiers m_keys; // Shift and Ctrl, which extend the selection
    bool m_isRemoval = false;     // of a selected one, unless Ctrl is held to drag a copy of it
    BcThumbnailItems m_selected;  // before the band
    Place m_aim;                  // what he has clicked, and where he saw it
    QElapsedTimer m_sinceAim;     // or since he has gone on
    bool m_hasMissed = false;
    QPoint m_move;    // of that picture, which he hadn't seen when the gesture began
    XpPoint m_start;  // of the gesture, in the grid
    Item m_pressed;   // the picture that was there then
    QPoint m_pointer; // in the view, while there is a band
    XpRect m_band;
    QTimer m_edgeTimer;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_pictureMade{this, [this] { UpdateCells(); }};
    ThumbnailPictures m_pictures{*this, [this] { m_pictureMade.Request(); }};
    ViewPeer<CBcThumbnailBrowser> m_browser{*this};
    ThumbnailSelection m_selection{*m_browser};
};
