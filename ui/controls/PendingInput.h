#pragma once

// What the user is in the middle of: a number that he types, a slider that he holds. The control has the
// focus until then. Whatever saves, closes, prints, undoes or turns to another picture takes it first, so
// that what is seen counts.
class PendingInput
{
public:
    virtual bool IsPending() const = 0;
    virtual void Take() = 0; // as if the user had pressed Return, or let go

protected:
    ~PendingInput() = default;
};

// Whether there will be a change to save. The number of a menu button is none: it zooms.
bool HasPendingChange();
void TakePendingInput();
