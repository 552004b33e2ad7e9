#pragma once

// Input that the user hasn't finished: a number that is being typed, or a slider that is held. Its control
// has the focus. Whatever saves, closes, prints, undoes or turns to another picture calls TakePendingInput
// first, so that what is seen counts.
class PendingInput
{
public:
    virtual bool IsPending() const = 0;
    virtual void Take() = 0; // as if the user had pressed Return, or let go

protected:
    ~PendingInput() = default;
};

// Whether taking the pending input would change the picture. A number that is typed into a menu button
// doesn't: it zooms.
bool HasPendingChange();
void TakePendingInput();
