#pragma once

// How many times the calling thread still gets memory; below 0 for always.
extern thread_local int allocationsLeft;
