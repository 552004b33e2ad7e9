#pragma once

#include "BfSingleInstance.h"
#include "XpSharedPtr.h"
#include "XpString.h"

class BcLbDocument;

// What the grid tells the large preview. Any thread may call the methods, which return at once.
class BcLbViewController : public BfSingleInstance<BcLbViewController>
{
public:
    virtual ~BcLbViewController() = default;

    // Shows a file; none for an empty path.
    virtual void SetCurrentFile(const XpString& path) = 0;
    virtual XpSharedPtr<BcLbDocument> GetDocument() const = 0; // empty when there is none

    // The program is about to write the user's stars into the current file: its picture stays the same.
    virtual void ExpectOwnWrite() = 0;
    // The current file has just been turned.
    virtual void RotateLeft() = 0;
    virtual void RotateRight() = 0;
};

inline BcLbViewController* BfGetLightboxViewController() // null when there is none
{
    return BcLbViewController::GetInstance();
}
