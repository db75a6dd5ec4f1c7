// The characters of the account, as the login server keeps them.
#pragma once

#include "Net/Client/GcLogin.h"

constexpr uint32_t kGcCharacterDeleted = 3600;  // only the client uses this mark; its value has no meaning

struct GcCharacterInfo {
    uint32_t status;  // 0, or kGcCharacterDeleted
    uint32_t summarySize;
    GcId id;
    GcText<20> name;
    std::array<uint8_t, 64> summary;
    uint32_t pending;  // what must be done before the character can be played; 107: it needs a new name
};
static_assert(sizeof(GcCharacterInfo) == 132);

// Both return false if there is no such character, and then fill `info` with zeros.
bool GcGetCharacterInfo(uint32_t index, GcCharacterInfo& info);
bool GcFindCharacter(const char16_t* name, GcCharacterInfo& info);  // null: the current one

// Makes a character the current one. Until GcGameServerTicket gets the name, the account only has the character's id.
void GcSelectCharacter(const char16_t* name);
void GcDeleteCharacter(const char16_t* name);
void GcRenameCharacter(const char16_t* oldName, const char16_t* newName);
void GcPaidRenameCharacter(const char16_t* oldName, const char16_t* newName);
// Stores a character's summary, which has at most 64 bytes. GcFindCharacter gives it at once. If the player isn't
// logged in, the server gets it after the next login. A new character only joins the account's list when the server has
// stored its first summary, which is lost without a login.
void GcUpdateCharacterData(const char16_t* name, const GcId& id, std::span<const uint8_t> summary);
void GcCharacterScreenQuery();  // nothing calls this; the answer is a GcValueResult

// Answers from the login server. The comment on each record names the GcPosted event that carries it.
struct GcSelectResult {  // kCharacterSelected
    uint32_t result;
    GcText<20> name;
    GcId id;
    SocketAddress address;
    int32_t region;
};
struct GcDeleteResult {  // kCharacterDeleted
    uint32_t result;
    GcText<20> name;
};
struct GcRenameResult {  // kCharacterRenamed, kCharacterPaidRename
    uint32_t result;
    GcText<20> newName;
    GcText<20> oldName;
};
struct GcCharacterDataResult {  // kCharacterData
    uint32_t result;
    uint32_t size;
    GcText<20> name;
    std::array<uint8_t, 64> summary;
};
struct GcValueResult {  // kCharacterScreenValue
    uint32_t result;
    uint32_t value;
};
