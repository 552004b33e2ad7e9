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
// the mouse and the arrow keys. It owns the browser's model, and updates the filter and information bars.
//
// It only prepares the pictures that are on the screen, so a large folder scrolls like a small one. Files
// that are dragged from here have this view as their source, and are the selected ones.
//
// Pictures may change their places by themselves. A click right after that still means the picture that the
// user has seen there: the *aim* of the click.
class ThumbnailView : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    // The area must take the view as its viewport. Its scroll bars say which part of the grid is seen.
    explicit ThumbnailView(QAbstractScrollArea& area);

    CBcThumbnailBrowser* browserController() const { return m_browser.Get(); }

    // Both bars must live as long as the view.
    void setLightboxBar(LightboxInforBar* bar) { m_lightBoxInfoBar = bar; }
    void setFilterBar(FilterBarView* bar) { m_filterBar = bar; }

    // Shows the pictures as a grid, or else as a strip.
    void setFullScreen(bool isFullScreen);
    // When the strip has just become the grid again, this first returns to where the grid was.
    void scrollToCurrentItem();
    QRect ShowCurrentItem(); // returns its place in the view, or the whole view if there is none
    void ShowAll();          // turns off all filters
    // 256 to 259 are the arrows up, down, left and right; 8 more with Shift. Other keys do nothing here.
    void receiveKeyDown(int code);
    void CopySelectedFiles() const; // to the clipboard

    // For screen readers: the pictures on the screen, numbered from 0. The item is null behind the last one.
    int GetCountOnScreen() const { return int(m_cells.size()); }
    XpSharedPtr<BcThumbnailItem> GetItemOnScreen(int index) const;
    QRect GetPlaceOnScreen(int index) const; // in the view

    // Whether the last click did nothing, because its picture had just disappeared.
    bool HasMissed() const { return m_hasMissed; }

    // Called when the scroll bars have moved the contents, by so many pixels.
    void ScrollContents(int dx, int dy);

signals:
    // What the browser shows may have changed.
    void Refreshed(const BcFolderStatus& folder);
    // A drag of files from here has ended, with or without a drop.
    void DragEnded();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    using Item = XpSharedPtr<BcThumbnailItem>;
    using Place = std::pair<QRect, Item>; // a picture, and where it lies in the view
    enum class Gesture
    {
        None,
        OnImage,     // a click, which becomes a drag when the pointer moves on
        Drag,        // is about to begin
        BesideImage, // perhaps on a caption; becomes a band when the pointer moves on
        Band,        // a rubber band, which selects what it touches
        Swipe,       // of a finger, which scrolls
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

    // Weak, because a list that was replaced takes long to free, and another thread has to do that.
    XpWeakPtr<const BcThumbnailItems> m_items;
    XpWeakPtr<BcThumbnailItem> m_current; // at the last refresh
    CBcThumbnailBrowserInfo m_info;
    std::vector<ThumbnailCell> m_cells;            // on the screen
    xpint32 m_firstCell = 0;                       // the index of the first one in the list
    bool m_isScrollWanted = false;                 // whether the next refresh scrolls to the current picture
    std::optional<int> m_gridPlace;                // where the grid was when the strip took its place
    bool m_isLoaded = false;                       // the folder, at the last refresh
    unsigned m_arrangement = 0;                    // BcBrowserState::arrangement at the last refresh
    std::deque<std::vector<Place>> m_formerPlaces; // places before each change that is too new to be noticed
    XpWeakPtr<BcThumbnailItem> m_toldItem;         // the current picture, as screen readers know it
    std::atomic<bool> m_isFolderNew = false;
    bool m_isOpening = false;   // the folder loads, and the user hasn't moved in it yet
    bool m_wasSelected = false; // whether any picture was selected when the commands were updated last
    bool m_wasRawSelected = false;

    RestingHand m_hand{RestingHand::Still, [this] { KeepStill(); }};
    bool m_isWaiting = false; // whether the browser keeps still until m_hand rests
    Gesture m_gesture = Gesture::None;
    bool m_isDoubleClick = false;
    bool m_isBegunAnew = false;   // whether the last click was a second one, but counted as a first one
    Qt::KeyboardModifiers m_keys; // Shift and Ctrl, which extend the selection
    bool m_isRemoval = false;     // whether the release deselects m_pressed, if no drag has begun
    BcThumbnailItems m_selected;  // what was selected before the band
    Place m_aim;                  // the picture that was clicked last, and where the user saw it
    QElapsedTimer m_sinceAim;     // restarted by Aim and ForgetAim
    bool m_hasMissed = false;
    QPoint m_move;    // how far the aim had moved by itself before the click
    XpPoint m_start;  // where the gesture began, in the grid
    Item m_pressed;   // the picture at m_start when the gesture began
    QPoint m_pointer; // in the view, while there is a band
    XpRect m_band;
    QTimer m_edgeTimer;

    QueuedRefresh m_refresh{this, [this] { Refresh(); }};
    QueuedRefresh m_pictureMade{this, [this] { UpdateCells(); }};
    ThumbnailPictures m_pictures{*this, [this] { m_pictureMade.Request(); }};
    ViewPeer<CBcThumbnailBrowser> m_browser{*this};
    ThumbnailSelection m_selection{*m_browser};
};
