#include "ThumbnailSelection.h"

#include "BfThumbnailLayout.h"

#include <algorithm>

void ThumbnailSelection::Choose(const Item& item)
{
    if (item->m_bCurrent)
        m_browser.DeselectAllButCurrent();
    else
        m_browser.SetSelection({item}); // not by its index, where another one may be by now
}

void ThumbnailSelection::Toggle(const Item& item)
{
    if (!m_browser.GetCurrentItem())
        Choose(item);
    else if (!item->m_bSelected)
        m_browser.AddToSelection(item);
    else if (!item->m_bCurrent)
        m_browser.RemoveFromSelection(item);
}

void ThumbnailSelection::ExtendTo(const Item& item)
{
    const xpint32 from = m_browser.GetCurrentIndex();
    const xpint32 to = item->m_displayIndex;
    if (from < 0 || to < 0)
        return;
    m_browser.DeselectAllButCurrent();
    m_isUpward = to < from;
    Grow(from, m_isUpward ? -1 : 1, std::abs(to - from));
}

void ThumbnailSelection::SelectBand(const BcThumbnailItems& touched, const BcThumbnailItems& before,
                                    bool isAdding, bool isUpward)
{
    m_isUpward = isAdding && isUpward;
    BcThumbnailItems selected = isAdding || touched.empty() ? before : BcThumbnailItems();
    if (m_isUpward)
        selected.insert(selected.end(), touched.rbegin(), touched.rend());
    else
        selected.insert(selected.end(), touched.begin(), touched.end());
    m_browser.SetSelection(std::move(selected), isAdding ? m_browser.GetCurrentItem() : nullptr);
}

ThumbnailSelection::Item ThumbnailSelection::PressKey(int code, xpint32 columnCount)
{
    enum Key
    {
        Up = 256,
        Down,
        Left,
        Right,
        ShiftUp = 264,
        ShiftDown,
        ShiftLeft,
        ShiftRight,
    };
    const bool isStrip = BfGetThumbnailLayout().isStrip;
    const xpint32 rowStep = isStrip ? 1 : columnCount;
    switch (code) {
    case Up:
        return Move(-rowStep);
    case Down:
        return Move(rowStep);
    case Left:
        return Move(-1);
    case Right:
        return Move(1);
    case ShiftUp:
    case ShiftDown:
        if (isStrip) // with Shift, up leads to the right
            Extend(code == ShiftUp ? 1 : -1);
        else
            ExtendByRow(code == ShiftUp ? -1 : 1, columnCount);
        break;
    case ShiftLeft:
        Extend(-1);
        break;
    case ShiftRight:
        Extend(1);
        break;
    default:
        return {};
    }
    return m_browser.GetLastSelectedItem();
}

ThumbnailSelection::Item ThumbnailSelection::Move(xpint32 step)
{
    const xpint32 current = m_browser.GetCurrentIndex();
    // When another program has just removed the selected pictures, the next one is already in their place.
    const bool isNextHere = step > 0 && m_browser.GetSelectedItems().empty();
    const xpint32 target = current + step - isNextHere;
    if (current >= 0 && target >= 0 && target < m_browser.GetItemCount()) {
        m_browser.SetCurrentItem(target);
        return m_browser.GetCurrentItem();
    }
    if (BfGetThumbnailLayout().isStrip)
        m_browser.DeselectAllButCurrent();
    return {};
}

void ThumbnailSelection::Grow(xpint32 from, xpint32 step, xpint32 count)
{
    for (xpint32 i = 1; from >= 0 && i <= count; ++i)
        m_browser.AddToSelection(m_browser.GetItem(from + i * step));
}

void ThumbnailSelection::Extend(xpint32 step)
{
    const BcThumbnailItems selected = m_browser.GetSelectedItems();
    if (selected.empty())
        return;
    if (selected.size() == 1)
        m_isUpward = step < 0;
    const Item& last = selected.back();
    if (m_isUpward == (step < 0))
        Grow(last->m_displayIndex, step, 1);
    else
        m_browser.RemoveFromSelection(last->m_bCurrent ? selected[selected.size() - 2] : last);
}

void ThumbnailSelection::ExtendByRow(xpint32 step, xpint32 columnCount)
{
    const BcThumbnailItems selected = m_browser.GetSelectedItems();
    if (selected.empty())
        return;
    const xpint32 last = selected.back()->m_displayIndex;
    if (selected.size() == 1 || (step < 0 && last < m_browser.GetCurrentIndex()))
        m_isUpward = step < 0;
    if (m_isUpward == (step < 0)) {
        const xpint32 end = last + step * columnCount;
        if (end >= 0 && end < m_browser.GetItemCount())
            Grow(last, step, columnCount);
        return;
    }
    for (xpint32 i = 0; i < columnCount; ++i)
        if (const Item item = m_browser.GetItem(last + i * step); item && !item->m_bCurrent)
            m_browser.RemoveFromSelection(item);
}
