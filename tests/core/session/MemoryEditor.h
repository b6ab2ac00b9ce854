#pragma once

#include "diagnostics/MemoryEditor.h" // the program's test of itself uses it too
