#pragma once

// The processors that this program may use, at least 1.
unsigned XpGetProcessorCount();
