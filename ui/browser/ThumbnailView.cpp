#include "ThumbnailView.h"

#include "BfOperationSettings.h"
#include "BfThumbnailLayout.h"
#include "FileDrag.h"
#include "FilterBarView.h"
#include "IBmApplication.h"
#include "LightboxInforBar.h"
#include "Look.h"
#include "Texts.h"
#include "ThumbnailAccess.h"
#include "ToQRect.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QShortcut>
#include <QUrl>

#include <algorithm>

namespace {

constexpr int dragDistance = 5;
// Clicks that come sooner after a change of the list mean the pictures that were there before.
constexpr std::chrono::milliseconds reactionTime(200);
constexpr double dragOpacity = 0.5;
// A band scrolls the grid when the pointer is less than edgeWidth from the edge, or outside.
constexpr int edgeWidth = 16;
constexpr int fastestStep = 60;
constexpr std::chrono::milliseconds timeBetweenSteps(20);

void SetLength(QScrollBar* bar, int content, int view)
{
    bar->setPageStep(view);
    bar->setRange(0, std::max(0, content - view));
}

// Scrolls no further than is needed to show what lies between `from` and `to`; if that is longer than the
// view, its middle.
void ScrollTo(QScrollBar* bar, int from, int to)
{
    const int view = bar->pageStep();
    if (to - from > view)
        bar->setValue((from + to - view) / 2);
    else
        bar->setValue(std::clamp(bar->value(), to - view, from));
}

QMimeData* ListFiles(const BcThumbnailItems& items)
{
    QList<QUrl> files;
    for (const XpSharedPtr<BcThumbnailItem>& item : items)
        files << ToFileUrl(item->GetPath());
    auto* const list = new QMimeData; // whoever gets it owns it
    list->setUrls(files);
    return list;
}

} // namespace

ThumbnailView::ThumbnailView(QAbstractScrollArea& area) : QWidget(&area), m_area(area)
{
    ThumbnailAccess::Install();
    setPalette(Look::GetCanvasPalette());
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    for (const QScrollBar* const bar : {area.horizontalScrollBar(), area.verticalScrollBar()})
        connect(bar, &QScrollBar::actionTriggered, this, [this] {
            m_isOpening = false;
            ForgetPlaces();
        });
    connect(&m_edgeTimer, &QTimer::timeout, this, &ThumbnailView::ScrollAtEdge);
}

bool ThumbnailView::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    if ((*notification)->GetCode() == BF_NOTIFY_BROWSER_PROPERTIES_LOAD_STARTED)
        m_isFolderNew = true;
    m_refresh.Request();
    return false;
}

// What is shown

void ThumbnailView::Refresh()
{
    BcBrowserState state;
    if (!m_browser->TryGetState(&state)) {
        QTimer::singleShot(1, this, [this] { Refresh(); });
        return;
    }
    const bool isListNew = m_items.lock() != state.displayedItems;
    if (isListNew) {
        m_formerPlaces.push_back(GetPlaces());
        QTimer::singleShot(reactionTime, this, [this] { m_formerPlaces.pop_front(); });
    }
    if (m_isFolderNew.exchange(false)) {
        m_isOpening = true;
        m_gridPlace.reset();
        ForgetPlaces();
        m_browser->KeepStill(false);
        if (m_filterBar) {
            m_filterBar->resetControls();
            m_filterBar->setDrawModelLensName(true);
        }
    }
    const auto getSeenPart = [&] { // how much of the current picture is in sight
        const QRect place = GetPlaceOnScreen(m_current.lock()) & rect();
        return place.width() * place.height();
    };
    const int formerPart = getSeenPart();
    const bool wasCurrentSeen = !GetPlaceOnScreen(state.currentItem).isEmpty();
    const bool wasLoaded = std::exchange(m_isLoaded, state.folder.state == BC_FOLDER_LOADED);
    const bool isLonger = state.folder.displayed > m_info.GetItemCount();
    // There the user sees what comes, such as the newest pictures of a camera.
    const bool isAtBeginning = GetOffset().isNull();
    // Pictures that were skipped at first while loading come in between later. The grid then scrolls along,
    // so that those in sight stay where they are.
    const bool isFilledUp = state.isCatchingUp && isLonger && !isAtBeginning;
    const int middle = GetCountOnScreen() / 2;
    const Item seen = isFilledUp ? GetItemOnScreen(middle) : nullptr;
    const XpPoint formerOrigin = m_info.GetOrigin(m_firstCell + middle);
    m_items = state.displayedItems;
    m_current = state.currentItem;
    if (state.folder.displayed != m_info.GetItemCount())
        UpdateLayout(state.folder.displayed);
    const auto place = std::ranges::find(*state.displayedItems, seen);
    if (place != state.displayedItems->end()) {
        const XpPoint origin = m_info.GetOrigin(xpint32(place - state.displayedItems->begin()));
        ScrollBy(origin.x - formerOrigin.x, origin.y - formerOrigin.y);
    }
    state.displayedItems.reset();
    UpdateCells();
    // A folder that is read again begins where the user was; others begin with their first picture.
    const bool isPlaceKept = m_isOpening && state.currentItem && state.currentItem->m_displayIndex > 0;
    m_isOpening &= state.folder.state == BC_FOLDER_LOADING;
    const bool isArrangedAnew = std::exchange(m_arrangement, state.arrangement) != state.arrangement;
    // Whether less of the current picture is in sight than before: new ones have pushed it away, or another
    // one has become current because the former has gone or was renamed. The strip always stays with it.
    const bool areNewOnesSeen =
        wasLoaded && wasCurrentSeen && isLonger && isAtBeginning && !BfGetThumbnailLayout().isStrip;
    const bool isPushedAway = isListNew && !areNewOnesSeen && getSeenPart() < formerPart;
    const bool isScrolled =
        std::exchange(m_isScrollWanted, false) || isPlaceKept || isArrangedAnew || isPushedAway;
    if (const Item current = isScrolled ? m_browser->GetCurrentItem() : nullptr)
        ShowItem(current); // not state.currentItem: the browser may have another list already
    if (m_lightBoxInfoBar)
        m_lightBoxInfoBar->setCurrentThumbnailItem(state.currentItem);
    if (m_filterBar)
        m_filterBar->ShowCount(state.folder);
    if (m_wasSelected != state.isAnySelected || m_wasRawSelected != m_browser->IsRawSelected())
        UpdateCommands();
    TellScreenReaders(state.currentItem);
    emit Refreshed(state.folder);
}

void ThumbnailView::TellScreenReaders(const Item& current)
{
    if (!QAccessible::isActive() || m_toldItem.lock() == current)
        return;
    m_toldItem = current;
    for (int i = 0; i < GetCountOnScreen(); ++i) {
        if (m_cells[size_t(i)].GetItem() != current)
            continue;
        QAccessibleEvent event(this, QAccessible::Focus);
        event.setChild(i);
        QAccessible::updateAccessibility(&event);
    }
}

ThumbnailView::Item ThumbnailView::GetItemOnScreen(int index) const
{
    return index >= 0 && index < GetCountOnScreen() ? m_cells[size_t(index)].GetItem() : nullptr;
}

QRect ThumbnailView::GetPlaceOnScreen(int index) const
{
    return ToQRect(m_info.GetCell(m_firstCell + index)).translated(-GetOffset());
}

QRect ThumbnailView::GetPlaceOnScreen(const Item& item) const
{
    const auto cell = std::ranges::find(m_cells, item, &ThumbnailCell::GetItem);
    return cell != m_cells.end() ? GetPlaceOnScreen(int(cell - m_cells.begin())) : QRect();
}

void ThumbnailView::UpdateCommands()
{
    m_wasSelected = m_browser->GetLastSelectedItem() != nullptr;
    m_wasRawSelected = m_browser->IsRawSelected();
    BmCheckCommandUI();
}

void ThumbnailView::UpdateLayout(xpint32 itemCount)
{
    const CBcThumbnailBrowserInfo former = m_info;
    m_info.Update({width(), height()}, itemCount);
    if (m_info.GetColumnCount() != former.GetColumnCount() || itemCount < former.GetItemCount())
        update();
    SetLength(m_area.horizontalScrollBar(), m_info.GetSize().w, width());
    SetLength(m_area.verticalScrollBar(), m_info.GetSize().h, height());
}

void ThumbnailView::UpdateCells()
{
    const QPoint offset = GetOffset();
    const CBcThumbnailBrowserInfo::Range range = m_info.GetRange(GetVisibleArea());
    BcThumbnailItems items;
    if (const XpSharedPtr<const BcThumbnailItems> all = m_items.lock())
        items.assign(all->begin() + range.first, all->begin() + std::max(range.first, range.last + 1));
    else if (range.first <= range.last)
        return; // there is another list, and a refresh on its way
    m_firstCell = range.first;

    std::vector<ThumbnailCell> former;
    former.swap(m_cells);
    for (xpint32 index = range.first; const Item& item : items) {
        const auto known = std::ranges::find(former, item, &ThumbnailCell::GetItem);
        ThumbnailCell& cell =
            m_cells.emplace_back(known != former.end() ? std::move(*known) : ThumbnailCell(item));
        if (cell.Update(m_info.GetOrigin(index), m_pictures, devicePixelRatioF()))
            update(ToQRect(m_info.GetCell(index)).translated(-offset));
        ++index;
    }
    m_pictures.MakeMissing();
    m_browser->SetVisibleRange(range.first, range.last); // last, for this wakes threads that lock the items
}

QPoint ThumbnailView::GetOffset() const
{
    return {m_area.horizontalScrollBar()->value(), m_area.verticalScrollBar()->value()};
}

XpRect ThumbnailView::GetVisibleArea() const
{
    const QPoint offset = GetOffset();
    return {XpPoint{offset.x(), offset.y()}, XpSize{width(), height()}};
}

void ThumbnailView::ScrollContents(int dx, int dy)
{
    scroll(dx, dy);
    if (m_gesture == Gesture::Band)
        MoveBand();
    else
        UpdateCells();
}

void ThumbnailView::resizeEvent(QResizeEvent*)
{
    const Item current = m_browser->GetCurrentItem();
    const bool isKeptInSight = BfGetThumbnailLayout().isStrip && !GetPlaceOnScreen(current).isEmpty();
    QScrollBar* const bar = m_area.verticalScrollBar();
    const double place = bar->maximum() > 0 ? double(bar->value()) / bar->maximum() : 0;
    UpdateLayout(m_info.GetItemCount());
    bar->setValue(qRound(place * bar->maximum()));
    if (isKeptInSight)
        ShowItem(current);
    UpdateCells();
}

void ThumbnailView::setFullScreen(bool isFullScreen)
{
    ForgetPlaces();
    if (BfGetThumbnailLayout().isStrip == isFullScreen) {
        if (!isFullScreen)
            m_gridPlace = m_area.verticalScrollBar()->value();
        BfSetThumbnailLayout(!isFullScreen);
        UpdateLayout(m_info.GetItemCount());
        UpdateCells();
        update();
    }
    m_isScrollWanted = true; // when the view has its new size
    m_refresh.Request();
}

void ThumbnailView::scrollToCurrentItem()
{
    if (m_gridPlace && !BfGetThumbnailLayout().isStrip)
        m_area.verticalScrollBar()->setValue(*std::exchange(m_gridPlace, {}));
    GoTo(m_browser->GetCurrentItem());
}

QRect ThumbnailView::ShowCurrentItem()
{
    scrollToCurrentItem();
    const QRect place = GetPlaceOnScreen(m_browser->GetCurrentItem());
    return place.isEmpty() ? rect() : place;
}

// Scrolls to a picture after a key or a command. The next click then counts as the first of a double click.
// If the grid has scrolled, that click means what lies there now.
void ThumbnailView::GoTo(const Item& item)
{
    ForgetAim();
    const QPoint before = GetOffset();
    if (item)
        ShowItem(item);
    if (GetOffset() != before)
        ForgetPlaces();
}

void ThumbnailView::ShowItem(const Item& item)
{
    if (m_gesture == Gesture::Band)
        return; // the band would touch other pictures after scrolling
    const xpint32 index = item->m_displayIndex;
    if (index < 0 || index >= m_info.GetItemCount())
        return;
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const auto [x, y] = m_info.GetOrigin(index);
    const QRect place(x, y, layout.imageWidth, layout.imageHeight);
    if (ToQRect(GetVisibleArea()).contains(place))
        return;
    ScrollTo(m_area.horizontalScrollBar(), x - layout.columnGap, x + layout.imageWidth + layout.columnGap);
    ScrollTo(m_area.verticalScrollBar(), y - layout.rowGap, y + layout.imageHeight + layout.rowGap);
}

void ThumbnailView::ShowAll()
{
    if (m_filterBar)
        m_filterBar->ShowAll();
}

void ThumbnailView::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.setFont(Look::GetCaptionFont());
    painter.translate(-GetOffset());
    // Rectangle by rectangle, because Qt is slow where it clips to any other shape.
    for (const QRect& rect : event->region().translated(GetOffset())) {
        painter.setClipRect(rect);
        painter.fillRect(rect, Look::canvas);
        for (xpint32 index = m_firstCell; const ThumbnailCell& cell : m_cells)
            if (rect.intersects(ToQRect(m_info.GetCell(index++))))
                cell.Paint(painter);
        if (!m_band.IsRectEmpty()) {
            painter.setPen(Look::text);
            painter.drawRect(ToQRect(m_band).adjusted(0, 0, -1, -1));
        }
    }
}

// Mouse

// Holds back changes of the list until the hand rests: pictures that arrive would move others away from under
// the pointer.
void ThumbnailView::KeepStill()
{
    if (m_isOpening)
        return;
    m_browser->KeepStill(true);
    if (!std::exchange(m_isWaiting, true))
        m_hand.Await([this] {
            m_isWaiting = false;
            m_browser->KeepStill(false);
        });
}

std::vector<ThumbnailView::Place> ThumbnailView::GetPlaces() const
{
    std::vector<Place> places;
    for (int i = 0; i < GetCountOnScreen(); ++i)
        places.emplace_back(GetPlaceOnScreen(i), GetItemOnScreen(i));
    return places;
}

// Called when the user has gone on since the last click: has scrolled, used a key or a command, or chosen
// another folder.
void ThumbnailView::ForgetAim()
{
    m_aim = {};
    m_sinceAim.start();
}

// Called when the user has scrolled or chosen another folder: clicks mean what is there from now on.
void ThumbnailView::ForgetPlaces()
{
    ForgetAim();
    for (std::vector<Place>& places : m_formerPlaces)
        places.clear();
}

// Sets the aim: the picture that the user has seen at this point.
void ThumbnailView::Aim(const QPoint& point)
{
    const auto former =
        std::ranges::find_if(m_formerPlaces, [](const std::vector<Place>& each) { return !each.empty(); });
    const std::vector<Place> places = former != m_formerPlaces.end() ? *former : GetPlaces();
    const auto seen =
        std::ranges::find_if(places, [&](const Place& each) { return each.first.contains(point); });
    m_aim = seen != places.end() ? *seen : Place();
    m_sinceAim.start();
}

// Returns how far the aim has moved on the screen since the user saw it, and scrolls to it if it is out of
// sight. Returns nothing when the picture isn't in the list any more.
std::optional<QPoint> ThumbnailView::FindMove()
{
    const auto& [seen, item] = m_aim;
    if (!item)
        return QPoint();
    if (GetPlaceOnScreen(item).isEmpty())
        ShowItem(item);
    const QRect place = GetPlaceOnScreen(item);
    return place.isEmpty() ? std::nullopt : std::optional(place.topLeft() - seen.topLeft());
}

XpPoint ThumbnailView::ToGrid(const QPoint& point) const
{
    const QPoint place = point + GetOffset() + m_move;
    return {place.x(), place.y()};
}

// Whether the pointer is too far from where the gesture began for a click.
bool ThumbnailView::IsFar(const XpPoint& point) const
{
    return std::abs(point.x - m_start.x) > dragDistance || std::abs(point.y - m_start.y) > dragDistance;
}

// Returns the picture that the user sees at a point of the grid. Its caption, down to the stars and labels,
// belongs to it. The browser isn't asked, because it may have another list already.
ThumbnailView::Item ThumbnailView::FindItem(const XpPoint& point) const
{
    const Item item = GetItemOnScreen(m_info.FindIndex(point) - m_firstCell);
    return item && point.y <= item->m_rateButtons.front().GetRect().bottom ? item : nullptr;
}

void ThumbnailView::mousePressEvent(QMouseEvent* event)
{
    const bool isLeft = event->button() == Qt::LeftButton;
    if (!isLeft && event->button() != Qt::RightButton)
        return event->ignore();
    m_isOpening = false;
    m_gesture = Gesture::None;
    // The second click of a double click means the same picture as the first. But if the user has scrolled or
    // used a key in between, it counts as a new first click, and the next one as the second, though the
    // toolkit reports that as a single click. A first click that has closed a menu may not come here, but the
    // second still makes a double click.
    const bool isFirstSeen = !m_sinceAim.hasExpired(QApplication::doubleClickInterval());
    const bool isSecond = event->type() == QEvent::MouseButtonDblClick ||
                          (m_isBegunAnew && isFirstSeen && !IsFar(ToGrid(event->position().toPoint())));
    m_isDoubleClick = isSecond && (m_aim.second || !isFirstSeen);
    m_isBegunAnew = isSecond && !m_isDoubleClick;
    if (!m_isDoubleClick || !isFirstSeen)
        Aim(event->position().toPoint());
    const std::optional<QPoint> move = FindMove();
    m_hasMissed = !move;
    if (m_hasMissed)
        return;
    m_move = *move;
    m_start = ToGrid(event->position().toPoint());
    m_keys = event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
    m_pressed = FindItem(m_start);
    m_isRemoval = m_pressed && m_keys & Qt::ControlModifier && isLeft && m_pressed->m_bSelected;
    if (m_pressed && (!isLeft || m_pressed->HitTest(m_start))) {
        SelectPressed();
        if (isLeft)
            m_gesture = Gesture::OnImage;
    } else {
        if (isLeft && m_pressed && m_pressed->ClickButtonAt(m_start))
            m_pressed.reset(); // a click on a star or label doesn't select its picture
        if (!(m_keys & Qt::ControlModifier))
            m_browser->DeselectAllButCurrent();
        m_selected = m_browser->GetSelectedItems();
        if (isLeft)
            m_gesture = Gesture::BesideImage;
    }
    UpdateCells();
    UpdateCommands();
}

void ThumbnailView::SelectPressed()
{
    if (m_keys & Qt::ControlModifier) {
        if (!m_isRemoval)
            m_selection.Toggle(m_pressed);
    } else if (m_keys & Qt::ShiftModifier) {
        m_selection.ExtendTo(m_pressed);
    } else if (!m_pressed->m_bSelected) {
        m_selection.Choose(m_pressed);
    }
}

void ThumbnailView::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() == Qt::NoButton)
        return; // a dialog may have taken the release
    m_pointer = event->position().toPoint();
    const XpPoint point = ToGrid(m_pointer);
    if (m_gesture == Gesture::Band)
        return MoveBand();
    if (m_gesture == Gesture::Swipe) // the picture stays under the finger
        return ScrollBy(m_start.x - point.x, m_start.y - point.y);
    if (!IsFar(point))
        return;
    if (m_gesture == Gesture::BesideImage) {
        m_gesture = Gesture::Band;
        m_edgeTimer.start(timeBetweenSteps);
        MoveBand();
    } else if (m_gesture == Gesture::OnImage &&
               event->deviceType() == QInputDevice::DeviceType::TouchScreen) {
        m_gesture = Gesture::Swipe;
    } else if (m_gesture == Gesture::OnImage) {
        m_gesture = Gesture::Drag;
        // If the program was busy, the release of the button may already be waiting behind this move. A drag
        // that began at once would never hear of it, and hold the pictures until the next click.
        auto* const escape = new QShortcut(Qt::Key_Escape, this, [this] { m_gesture = Gesture::None; });
        QTimer::singleShot(0, this, [this, escape, time = uint32_t(event->timestamp())] {
            delete escape;
            if (m_gesture == Gesture::Drag)
                DragFiles(time);
        });
    }
}

// Scrolls while a band is drawn: the further outside the pointer is, the faster.
void ThumbnailView::ScrollAtEdge()
{
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return EndBand(); // the dialog or the menu gets the release
    const auto findStep = [](int pointer, int length) {
        const int step = pointer - std::clamp(pointer, edgeWidth, std::max(edgeWidth, length - edgeWidth));
        return std::clamp(step, -fastestStep, fastestStep);
    };
    ScrollBy(findStep(m_pointer.x(), width()), findStep(m_pointer.y(), height()));
}

void ThumbnailView::ScrollBy(int dx, int dy)
{
    QScrollBar* const across = m_area.horizontalScrollBar();
    QScrollBar* const down = m_area.verticalScrollBar();
    across->setValue(across->value() + dx);
    down->setValue(down->value() + dy);
}

void ThumbnailView::MoveBand()
{
    const XpPoint point = ToGrid(m_pointer);
    UpdateBand({std::min(m_start.x, point.x), std::min(m_start.y, point.y), std::max(m_start.x, point.x),
                std::max(m_start.y, point.y)});
    const bool isUpward = m_info.FindIndex(point) <= m_browser->GetCurrentIndex() &&
                          (point.x < m_start.x || point.y < m_start.y);
    const XpSharedPtr<const BcThumbnailItems> items = m_browser->GetDisplayedItems();
    const auto [first, last] = m_info.GetRange(m_band);
    BcThumbnailItems touched;
    for (xpint32 i = first; i <= last && size_t(i) < items->size(); ++i) {
        const Item& item = (*items)[size_t(i)];
        item->SetCellOrigin(m_info.GetOrigin(i));
        if (XpRect common; common.IntersectRect(m_band, item->GetImageRect()))
            touched.push_back(item);
    }
    m_selection.SelectBand(touched, m_selected, m_keys & Qt::ControlModifier, isUpward);
    UpdateCells();
}

void ThumbnailView::UpdateBand(const XpRect& band)
{
    for (const XpRect& each : {std::exchange(m_band, band), band}) {
        const QRect frame = ToQRect(each).translated(-GetOffset());
        // Where the scale of the screen is no whole number, the lines of the band reach into the pixels
        // beside them.
        update(QRegion(frame.adjusted(-1, -1, 1, 1)) - frame.adjusted(2, 2, -2, -2));
    }
}

void ThumbnailView::EndBand()
{
    m_gesture = Gesture::None;
    m_edgeTimer.stop();
    UpdateBand({});
    m_selected.clear();
}

void ThumbnailView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    const Gesture gesture = m_gesture;
    EndBand();
    if (gesture == Gesture::BesideImage && m_pressed)
        SelectPressed(); // not sooner: the click could still become a band
    const bool isOnPicture = m_pressed && (gesture == Gesture::OnImage || gesture == Gesture::BesideImage);
    const bool isClick = isOnPicture && !m_keys;
    if (isClick)
        m_selection.Choose(m_pressed);
    else if (isOnPicture && m_isRemoval)
        m_selection.Toggle(m_pressed);
    UpdateCells();
    UpdateCommands();
    if (isClick && m_isDoubleClick && gesture == Gesture::OnImage && BmGetApplication())
        BmGetApplication()->changeViewMode(BF_VIEW_MODE_EDIT, true);
}

// Drags the files of all selected pictures. The one under the pointer is seen meanwhile.
void ThumbnailView::DragFiles(uint32_t time)
{
    m_gesture = Gesture::None; // the release of the button goes to the target
    if (!m_pressed->m_bSelected || QApplication::activeModalWidget())
        return; // a key has chosen another picture meanwhile, or a dialog has come
    const auto cell = std::ranges::find(m_cells, m_pressed, &ThumbnailCell::GetItem);
    if (cell == m_cells.end() || cell->GetPicture().isNull())
        return;
    const XpRect rect = m_pressed->GetImageRect();
    QPixmap pixmap(cell->GetPicture().size());
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setOpacity(dragOpacity);
    painter.drawImage(0, 0, cell->GetPicture());
    painter.end();
    pixmap.setDevicePixelRatio(devicePixelRatioF());

    auto* const drag = new FileDrag(this, time);
    drag->setMimeData(ListFiles(m_browser->GetSelectedItems()));
    drag->setPixmap(pixmap);
    drag->setHotSpot({m_start.x - rect.left, m_start.y - rect.top});
    // Only copies, or another program would move the pictures away.
    drag->exec(Qt::CopyAction);
    emit DragEnded();
}

void ThumbnailView::CopySelectedFiles() const
{
    const BcThumbnailItems items = m_browser->GetSelectedItems();
    if (items.empty())
        return;
    QMimeData* const list = ListFiles(items);
    // Some file managers only paste a list that says whether to copy or to move, each in a format of its own.
    QByteArray files = "copy";
    for (const QUrl& file : list->urls())
        files += '\n' + file.toEncoded();
    for (const char* const type : {"x-special/gnome-copied-files", "x-special/mate-copied-files"})
        list->setData(type, files);
    QApplication::clipboard()->setMimeData(list);
}

// Keys

void ThumbnailView::receiveKeyDown(int code)
{
    if (QApplication::activeModalWidget())
        return;
    m_isOpening = false;
    GoTo(m_selection.PressKey(code, m_info.GetColumnCount()));
    UpdateCells();
    UpdateCommands();
}
