// The program's name and version, and everything that a publisher changes: the publisher's name and keys, the servers,
// the websites and the addresses. Only the store's key is elsewhere, in Net/Client/VlmStoreKey.cpp. The domains below
// are reserved for examples, so the game never contacts a stranger's computer.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

constexpr const char16_t* GetProductName() { return u"Quellmark"; }  // in titles
constexpr const char16_t* GetProductShortName() { return u"Qm"; }    // in file names

// The publisher's name, in texts and in the name of the error log: without "%", "&" and "/". It is a macro because it
// stands in the middle of literals.
#define PUBLISHER "Tovrenic"

// Raise this number for each new version. Servers and saved files refer to it.
constexpr uint32_t BuildNumber() { return 36692; }
// The id of the program's file on the file servers.
constexpr uint32_t ProductFileId(uint32_t build) { return 0x1000000 + build; }

// The publisher's public keys. Replace both definitions with those that QmSign prints. Then the game accepts only new
// versions that are signed with the secret half of kPublisherKey, and logs in only to servers that have the secret half
// of kServerKey. Without these keys, it accepts no new version, and doesn't log in. The tests and ./play replace
// kServerKey with the key of the sample's servers.
constexpr std::array<uint8_t, 32> kPublisherKey = {};
constexpr std::array<uint8_t, 64> kServerKey = {};

// The domain of the login server "Auth1", the file servers "File1" to "File12", and the mail server "Mail1".
constexpr char kServerDomain[] = "quellmark.example";
constexpr uint32_t ProductPort() { return 6112; }  // the default port of these servers

// Crash reports go to this address, through the mail server above.
constexpr char kCrashReportMail[] = "crashes@quellmark.example";
// Their sender. Its domain has to exist, because many mail servers refuse others.
constexpr char kCrashReportSender[] = "report@quellmark.example";

// "Test connection" asks this web server for /index.html, which shows the address from which it was called.
constexpr char16_t kConnectionTestHost[] = u"address.quellmark.example";

// The websites. `kPages` in Platform/OsUrl.cpp lists the pages that the game opens on them.
constexpr char kGameSite[] = "https://www.quellmark.example";
constexpr char kWikiSite[] = "https://wiki.quellmark.example";
constexpr char kAccountSite[] = "https://account.quellmark.example";
constexpr char kStoreSite[] = "https://store.quellmark.example";
constexpr char kPublisherSite[] = "https://secure.tovrenic.example";
constexpr char kHelpSite[] = "https://help.tovrenic.example";
constexpr char kNextGameSite[] = "https://next.tovrenic.example";
