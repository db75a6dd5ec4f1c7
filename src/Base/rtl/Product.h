// What the program is called, and which build of it this is.
#pragma once

#include "Base/rtl/Types.h"

constexpr const char16_t* GetProductName() { return u"Quellmark"; }  // in titles
constexpr const char16_t* GetProductShortName() { return u"Qm"; }    // in file names
constexpr uint32_t BuildNumber() { return 36692; }                   // servers and saved files refer to it
// The id of the program's file on the file servers.
constexpr uint32_t ProductFileId(uint32_t build) { return 0x1000000 + build; }
constexpr uint32_t ProductPort() { return 6112; }  // the default port of the servers
