// Settings that outlive the game's own files, above all the record of its installation. A key is a path such as
// "Software/Quellmark"; '\' counts as '/'. What everybody shares can be read but not written: it belongs to the system.
#pragma once

#include "Host/HostRegistry.h"

struct OsRegKey {
    HostHive hive;
    const char16_t* path;
};

bool OsRegCreateKey(const OsRegKey& key);  // or finds it
bool OsRegHasKey(const OsRegKey& key);
HostError OsRegDeleteKey(const OsRegKey& key);  // with its values; not while there are keys below it

// An empty text, or false: no such value, or not of this kind. A text that doesn't fit is none.
void OsRegGetString(const OsRegKey& key, const char16_t* name, size_t size, char16_t* out);
bool OsRegGetDword(const OsRegKey& key, const char16_t* name, uint32_t& out);
bool OsRegSetString(const OsRegKey& key, const char16_t* name, const char16_t* text);  // makes the key
bool OsRegSetDword(const OsRegKey& key, const char16_t* name, uint32_t value);
HostError OsRegDeleteValue(const OsRegKey& key, const char16_t* name);

// Of another program, below "Software": what everybody shares first, then the user's.
void OsRegGetSoftwareString(const char16_t* name, const char16_t* valueName, char16_t* out, size_t size);
