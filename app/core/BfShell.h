#pragma once

#include "XpString.h"

#include <functional>

// What only the shell (ui/shell), which knows Qt, can do for the code in app/: show a message box or the
// progress of a job, and run something on the main thread. It installs these functions before anything else
// starts; tests install their own.

void BfSetMessageDialog(std::function<int(int flags, const XpString& message)> dialog);
// The functions behind BfRunFileSteps and BfRunSlowWork.
using BfFileSteps = size_t(const XpString& title, size_t count, const std::function<void(size_t)>& step);
using BfSlowWork = void(const XpString& text, const std::function<void()>& work);
void BfSetFileSteps(std::function<BfFileSteps> run);
void BfSetSlowWork(std::function<BfSlowWork> run);
// `wake` is called on any thread when a call is waiting. It has the main thread call BfRunWaitingCalls.
void BfSetMainThreadWaker(std::function<void()> wake);

// Shows a message at once and returns the bit of the pressed button (bfPromptFlags); BF_PROMPT_CANCEL
// without a shell. For the main thread; all others ask with BfAskUser.
int ShowMessageDialog(int flags, const XpString& message);

// Calls `step` with each number below `count`, for instance to do something with each of many files. When the
// main thread asks for this, other threads do several steps at once, and after a moment a window with this
// title shows how far they are and lets the user stop them. Returns how many steps were done.
BfFileSteps BfRunFileSteps;

// Does work that takes long when a disk is slow, and returns when it is done. When the main thread asks for
// this, another thread does the work, so that the window doesn't freeze, and the text is shown if it takes
// longer than a moment. The work may ask the user, but must not throw.
BfSlowWork BfRunSlowWork;

// Whether the caller runs on the thread on which the program started.
bool BfIsMainThread();
// Has the main thread run the call later. Any thread may ask for this. The calls begin in the order in which
// they came (while one waits, the next ones run), also while the program quits: one that shows something asks
// BfNotificationManager::IsAsking first.
void BfCallOnMainThread(std::function<void()> call);
// Runs one waiting call; false when there is none. Only the main thread may call this.
bool BfDispatchPostedNotifyEvent();
void BfRunWaitingCalls();

// Waits until the condition holds, or for so many seconds (-1: as long as it takes), and returns whether it
// holds. The main thread runs its waiting calls meanwhile. The condition is checked with a lock held, so it
// must only read atomic values. Whoever changes one of them calls BfWakeWaiters.
bool BfWaitUntil(const std::function<bool()>& condition, double seconds = -1);
void BfWakeWaiters();
