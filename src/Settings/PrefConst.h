// What there is to remember: one row for each preference, by its index. In what is stored, an id names it; ids never
// change, and no two preferences of a table have the same one.
#pragma once

#include "Settings/Pref.h"

struct PrefFlagDef {
    uint8_t id;
    bool isOn = false;  // until the player changes it
    PrefScope scope = PrefScope::kAccount;
    const char16_t* name = nullptr;  // where it is stored by name
};
const PrefFlagDef& PrefFlagGetDef(uint32_t flag);

// Some values are stored as other numbers.
struct PrefMapping {
    uint32_t value;
    uint32_t stored;
};
struct PrefValueDef {
    const char16_t* name;
    uint8_t id;
    PrefScope scope = PrefScope::kLocal;
    bool isStrict = false;  // only a mistake of ours sets it out of its range
    uint32_t start = 0;
    uint32_t least = 0;
    uint32_t most = 0xFFFFFFFF;
    uint32_t (*check)(uint32_t value) = nullptr;
    std::span<const PrefMapping> mapping = {};
};
const PrefValueDef& PrefValueGetDef(uint32_t index);
uint32_t PrefValueCheck(uint32_t index, uint32_t value);  // the value that it becomes
uint32_t PrefValueToStored(uint32_t index, uint32_t value);
uint32_t PrefValueFromStored(uint32_t index, uint32_t stored);

struct PrefEnumDef {
    const char16_t* name;
    std::span<const int8_t> values;  // its place in this list is stored
    int8_t start = 0;                // but for what suits the graphics adapter
};
const PrefEnumDef& PrefEnumGetDef(uint32_t index);  // all are local

struct PrefStringDef {
    const char16_t* name;
    PrefScope scope;
    bool isCaseSensitive = false;
};
const PrefStringDef& PrefStringGetDef(uint32_t index);

uint8_t PrefWindowGetId(uint32_t window);
PrefScope PrefWindowGetScope(uint32_t window);
PrefWindowRecord PrefWindowGetDefault(uint32_t window);
