// Internals of the preferences. The PrefAssign functions change a preference without saving it, and return whether it
// has changed.
#pragma once

#include "Base/rtl/Array.h"
#include "Settings/PrefConst.h"

bool PrefAssignFlag(uint32_t flag, uint32_t value);
bool PrefAssignValue(uint32_t index, uint32_t value);
bool PrefAssignEnum(uint32_t index, uint32_t position);
bool PrefAssignString(uint32_t index, const char16_t* text);
bool PrefAssignKeyBindings(const CommandsByKey& bindings);
bool PrefAssignWindow(uint32_t window, const PrefWindowRecord& record);
uint32_t PrefGetEnumPosition(uint32_t index);  // the index in PrefEnumDef::values
const PrefCallbacks& PrefGetCallbacks();

// Saving. Windows that the player moves are saved later than other changes.
enum class PrefUrgency { kChoice, kWindow };
void PrefScheduleSave(PrefScope scope, PrefUrgency urgency);
void PrefCancelSave(PrefScope scope);

// Reads and writes the preferences of the account or the character, as one small blob.
void PrefReadBlob(PrefScope scope, std::span<const uint8_t> blob);
void PrefWriteBlob(PrefScope scope, Array<uint8_t>& blob);
// Converts a blob of an earlier version. Returns false if that isn't possible.
bool PrefUpgradeBlob(PrefScope scope, std::span<const uint8_t> blob, Array<uint8_t>& out);
uint32_t PrefGetLatestBlobVersion(PrefScope scope);

void PrefLoadLocal();
void PrefSaveLocal();
