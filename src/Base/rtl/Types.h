// The few types that every module shares.
#pragma once

#include <cstddef>
#include <cstdint>

// User data: a number or a pointer that a module keeps for its caller.
using UserWord = uintptr_t;
