// The tables of preferences: one row for each, by its index. Stored preferences are identified by an id, which never
// changes, and is unique in its table.
#pragma once

#include "Settings/Pref.h"

struct PrefFlagDef {
    uint8_t id;
    bool isOn = false;  // the default
    PrefScope scope = PrefScope::kAccount;
    const char16_t* name = nullptr;  // only in PrefScope::kLocal, where preferences are stored by name
};
const PrefFlagDef& PrefFlagGetDef(uint32_t flag);

// A value that is stored as a different number than the game uses.
struct PrefMapping {
    uint32_t value;
    uint32_t stored;
};
struct PrefValueDef {
    const char16_t* name;  // only used in PrefScope::kLocal, where preferences are stored by name
    uint8_t id;
    PrefScope scope = PrefScope::kLocal;
    bool isOutOfRangeFatal = false;  // true: only a bug can set a value out of range
    uint32_t start = 0;              // the default
    uint32_t least = 0;
    uint32_t most = 0xFFFFFFFF;
    uint32_t (*check)(uint32_t value) = nullptr;
    std::span<const PrefMapping> mapping = {};
};
const PrefValueDef& PrefValueGetDef(uint32_t index);
// Returns `value` or, if it isn't allowed, the value to use instead.
uint32_t PrefValueCheck(uint32_t index, uint32_t value);
uint32_t PrefValueToStored(uint32_t index, uint32_t value);
uint32_t PrefValueFromStored(uint32_t index, uint32_t stored);

struct PrefEnumDef {
    const char16_t* name;
    std::span<const int8_t> values;  // allowed values; the index of a value is stored
    int8_t start = 0;                // the default, unless PrefDetectGraphics chooses one
};
const PrefEnumDef& PrefEnumGetDef(uint32_t index);  // all are in PrefScope::kLocal

struct PrefStringDef {
    const char16_t* name;
    PrefScope scope;
    bool isCaseSensitive = false;
};
const PrefStringDef& PrefStringGetDef(uint32_t index);

uint8_t PrefWindowGetId(uint32_t window);
PrefScope PrefWindowGetScope(uint32_t window);
PrefWindowRecord PrefWindowGetDefault(uint32_t window);
