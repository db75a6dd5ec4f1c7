// Profiles: text files with settings and tables, which people may edit. Sections hold keys, and each key a list of
// values:
//
//     [Window]
//     place = 10, 20, 640, 480   ; left, top, width, height
//     title = "Save, then quit"  ; quotes keep commas, semicolons and line ends
//
// Names are case-insensitive in their ASCII letters.
#pragma once

#include "Base/rtl/Handle.h"

struct HProfileRec : HandleRec {};
using HProfile = HProfileRec*;

HProfile ProfileCreate();
// Adds the values of a file. They replace values that the profile has already. The file is read when the profile is
// used next.
bool ProfileAddFile(HProfile profile, const char16_t* fileName);
bool ProfileSaveFile(HProfile profile, const char16_t* fileName);

// These return the value at `index` in the key's list, or `fallback` if it is missing, empty or unreadable.
const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* fallback, uint32_t index = 0);
int32_t ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, int32_t fallback,
                      uint32_t index = 0);
uint32_t ProfileGetUInt(HProfile profile, const char16_t* section, const char16_t* key, uint32_t fallback,
                        uint32_t index = 0);
float ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, float fallback,
                      uint32_t index = 0);

void ProfileSetString(HProfile profile, const char16_t* section, const char16_t* key, const char16_t* value,
                      uint32_t index = 0);
void ProfileSetUInt(HProfile profile, const char16_t* section, const char16_t* key, uint32_t value, uint32_t index = 0);

// Enumerate names in the order in which they first occurred. The Next functions return null at the end.
struct HProfSectionEnumRec : HandleRec {};
using HProfSectionEnum = HProfSectionEnumRec*;
HProfSectionEnum ProfileSectionEnumCreate(HProfile profile);
const char16_t* ProfileSectionEnumNext(HProfSectionEnum sections);

struct HProfKeyEnumRec : HandleRec {};
using HProfKeyEnum = HProfKeyEnumRec*;
HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* section);
const char16_t* ProfileKeyEnumNext(HProfKeyEnum keys);
