// The few types that every module shares.
#pragma once

#include <cstddef>
#include <cstdint>

// A word that someone keeps for its owner: wide enough for a number or for a pointer.
using UserWord = uintptr_t;
