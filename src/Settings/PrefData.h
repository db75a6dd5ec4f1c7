// The inside of the preferences: what loading them needs. Nothing here saves them again; each tells whether something
// has changed.
#pragma once

#include "Base/rtl/Array.h"
#include "Settings/PrefConst.h"

bool PrefApplyFlag(uint32_t flag, uint32_t value);
bool PrefApplyValue(uint32_t index, uint32_t value);
bool PrefApplyEnum(uint32_t index, uint32_t position);
bool PrefApplyString(uint32_t index, const char16_t* text);
bool PrefApplyKeyBindings(const ConstKeyBindings& bindings);
bool PrefApplyWindow(uint32_t window, const PrefWindowRecord& record);
uint32_t PrefGetEnumPosition(uint32_t index);
const PrefNeighbours& PrefGetNeighbours();

// Saving. What the player moves about is saved later than what the player chooses.
enum class PrefUrgency { kChoice, kWindow };
void PrefScheduleSave(PrefScope scope, PrefUrgency urgency);
void PrefCancelSave(PrefScope scope);

// The account's and the character's, in one small blob.
void PrefReadBlob(PrefScope scope, std::span<const uint8_t> blob);
void PrefWriteBlob(PrefScope scope, Array<uint8_t>& blob);
// Brings a blob of an earlier version up to date. False: there is no way.
bool PrefUpgradeBlob(PrefScope scope, std::span<const uint8_t> blob, Array<uint8_t>& out);
uint32_t PrefGetBlobVersion(PrefScope scope);

void PrefLoadLocal();
void PrefSaveLocal();
