// Settings that are kept apart from the game's own files, above all the record of its installation. A key is a path
// such as "Software/Quellmark"; '\' counts as '/'. Settings for all users can be read but not written, as they belong
// to the system.
#pragma once

#include "Host/HostRegistry.h"

struct OsRegKey {
    HostHive hive;
    const char16_t* path;
};

bool OsRegCreateKey(const OsRegKey& key);  // returns true even if the key already exists
bool OsRegHasKey(const OsRegKey& key);
HostError OsRegDeleteKey(const OsRegKey& key);  // also deletes the key's values; fails if there are keys below the key

// Without a value of this name and type, `out` is empty or 0, and OsRegGetDword returns false. A text that doesn't fit
// counts as missing.
void OsRegGetString(const OsRegKey& key, const char16_t* name, size_t size, char16_t* out);
bool OsRegGetDword(const OsRegKey& key, const char16_t* name, uint32_t& out);
bool OsRegSetString(const OsRegKey& key, const char16_t* name, const char16_t* text);  // makes the key if necessary
bool OsRegSetDword(const OsRegKey& key, const char16_t* name, uint32_t value);
HostError OsRegDeleteValue(const OsRegKey& key, const char16_t* name);

// Gets a setting of a different program, whose key is `name` below "Software". If there is such a key for all users, it
// is used instead of the user's own.
void OsRegGetSoftwareString(const char16_t* name, const char16_t* valueName, char16_t* out, size_t size);
