#pragma once

#include "BfTile.h"
#include "XpResult.h"
#include "XpSharedPtr.h"

#include <mutex>
#include <vector>

class BfPixmap;

// The tiles of a pixmap; none until a grid is built. Any thread may call it: the engine marks
// tiles while windows ask for them.
class BfTileArray
{
public:
    BfTileArray() = default;
    BfTileArray(const BfTileArray&) = delete;
    BfTileArray& operator=(const BfTileArray&) = delete;

    std::vector<BfTile> GetTiles() const;
    void SetTiles(std::vector<BfTile> tiles);
    bool IsEmpty() const;

    void InvalidateAll();
    void ValidateAll();
    bool AreAllValid() const; // also true when there are none

    // Turns the tiles with their pixmap, which is `width` by `height` before the turn: 1 is a quarter turn
    // counter-clockwise.
    void RotateTiles(xpint32 width, xpint32 height, int quarterTurns);

private:
    template <class Change>
    void ChangeAll(Change change);

    mutable std::mutex m_lock;
    std::vector<BfTile> m_tiles;
};

// Covers the pixmap with invalid tiles, except for a frame of `margin` pixels: a tile that lies wholly in the
// frame is there, but empty. XpErrNoObject without a pixmap; then the tiles stay as they are.
XpResult BuildTileGrid(const XpSharedPtr<BfPixmap>& owner, const XpSize& tileSize, BfTileArray& tiles,
                       xpint32 margin);
// Gives `to` the same tiles, all invalid.
void CopyTileGrid(const BfTileArray& from, BfTileArray& to);
