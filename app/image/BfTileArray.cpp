#include "BfTileArray.h"

#include "BfPixmap.h"

std::vector<BfTile> BfTileArray::GetTiles() const
{
    const std::lock_guard guard(m_lock);
    return m_tiles;
}

void BfTileArray::SetTiles(std::vector<BfTile> tiles)
{
    const std::lock_guard guard(m_lock);
    m_tiles.swap(tiles);
}

bool BfTileArray::IsEmpty() const
{
    const std::lock_guard guard(m_lock);
    return m_tiles.empty();
}

template <class Change>
void BfTileArray::ChangeAll(Change change)
{
    const std::lock_guard guard(m_lock);
    std::ranges::for_each(m_tiles, change);
}

void BfTileArray::InvalidateAll()
{
    ChangeAll(&BfTile::Invalidate);
}

void BfTileArray::ValidateAll()
{
    ChangeAll(&BfTile::Validate);
}

bool BfTileArray::AreAllValid() const
{
    const std::lock_guard guard(m_lock);
    return std::ranges::all_of(m_tiles, &BfTile::IsValid);
}

void BfTileArray::RotateTiles(xpint32 width, xpint32 height, int quarterTurns)
{
    ChangeAll([=](BfTile& tile) {
        XpRect rect = tile.GetRect();
        rect.RotateQuadrant(quarterTurns, width, height);
        tile.SetRect(rect);
    });
}

XpResult BuildTileGrid(const XpSharedPtr<BfPixmap>& owner, const XpSize& tileSize, BfTileArray& tiles,
                       xpint32 margin)
{
    if (!owner)
        return XpErrNoObject;
    const xpint32 width = owner->GetWidth();
    const xpint32 height = owner->GetHeight();
    const XpRect inner(margin, margin, width - margin, height - margin);
    std::vector<BfTile> grid;
    for (xpint32 top = 0; top < height; top += tileSize.h) {
        for (xpint32 left = 0; left < width; left += tileSize.w) {
            XpRect rect;
            rect.IntersectRect({{left, top}, tileSize}, inner);
            grid.emplace_back(rect);
        }
    }
    tiles.SetTiles(std::move(grid));
    return XpOK;
}

void CopyTileGrid(const BfTileArray& from, BfTileArray& to)
{
    std::vector<BfTile> tiles = from.GetTiles();
    std::ranges::for_each(tiles, &BfTile::Invalidate);
    to.SetTiles(std::move(tiles));
}
