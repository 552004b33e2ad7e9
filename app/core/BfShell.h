#pragma once

#include "XpString.h"

#include <functional>

// What only the shell can do for the core: show a message box or the progress of a job, and run something on
// the main thread. It installs these functions before anything else starts; tests install their own.

void BfSetMessageDialog(std::function<int(int flags, const XpString& message)> dialog);
// The functions behind BfRunFileSteps and BfRunSlowWork.
using BfFileSteps = size_t(const XpString& title, size_t count, const std::function<void(size_t)>& step);
using BfSlowWork = void(const XpString& text, const std::function<void()>& work);
void BfSetFileSteps(std::function<BfFileSteps> run);
void BfSetSlowWork(std::function<BfSlowWork> run);
// Called on any thread when a call waits for the main thread, which then calls BfRunWaitingCalls.
void BfSetMainThreadWaker(std::function<void()> wake);

// Shows a message at once and returns the bit of the pressed button (bfPromptFlags); BF_PROMPT_CANCEL
// without a shell. For the main thread; all others ask with BfAskUser.
int ShowMessageDialog(int flags, const XpString& message);

// Does something with each of many files. The main thread has others do it, with several files at once: when
// that takes longer than a moment, the user sees under this title how far it is, and may stop it. Returns how
// many were done: all without a shell.
BfFileSteps BfRunFileSteps;

// Does what takes long when a disk is slow. On the main thread, where the window would freeze meanwhile, the
// shell has another thread do it, and shows this text when it takes longer than a moment. The work may ask
// the user, and doesn't throw.
BfSlowWork BfRunSlowWork;

// The thread on which the program started.
bool BfIsMainThread();
// Any thread. The calls run in turn, also while the program quits: one that shows something asks
// BfNotificationManager::IsAsking first.
void BfCallOnMainThread(std::function<void()> call);
// Runs one waiting call, on the main thread; false when there is none.
bool BfDispatchPostedNotifyEvent();
void BfRunWaitingCalls();

// Waits until the condition holds, or for so many seconds; whether it holds. The main thread runs its
// calls meanwhile. The condition is asked with a lock held, so it only looks at atomic values. Whoever
// changes one of them calls BfWakeWaiters.
bool BfWaitUntil(const std::function<bool()>& condition, double seconds = -1);
void BfWakeWaiters();
