// Small helpers that many of the game's windows need.
#pragma once

#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"
#include "Platform/OsInput.h"
#include "Ui/Game/Common/GmIds.h"

float GmTextDisplaySeconds(std::u16string_view text);  // how long it takes to read the text
// Returns the name for a kind of upgrade. `itemType` is the type of item that the upgrade fits, and `itemFlags` are the
// upgrade's own ItemFlags. Despite its name, the function has nothing to do with maps. May return kTextNone.
TextId GmMapTypeGetTextId(uint32_t itemType, uint32_t itemFlags);

OsKeyCode GmCommandGetKey(uint32_t command);        // the first key that gives the command; kKeyCount: no key does
CodedString GmCommandGetKeyName(uint32_t command);  // an empty text if no key gives the command

Vec2 GmViewGetSize();  // zeros while there is no game view
void GmViewSetSize(Vec2 size);

// The entries of the start menu. Each entry has a window and a key, which work only while the entry is available.
enum GmStartMenuEntry : uint32_t {
    kGmEntryAllBags,
    kGmEntryAttributes,
    kGmEntryDeckBuilder,
    kGmEntryLogOut,
    kGmEntryFriends,
    kGmEntryGuild,
    kGmEntryHelp,
    kGmEntryInventory,
    kGmEntryWorldMap,
    kGmEntryMapWindow,
    kGmEntryObserve,
    kGmEntryLeaveObserving,
    kGmEntryOptions,
    kGmEntryParty,
    kGmEntryPartySearch,
    kGmEntryQuestLog,
    kGmEntryScoreChart,
    kGmEntryNone,
};
struct GmStartMenuEntryDesc {
    uint32_t conditions;
    KeyCommand command;
    TextId text;
    uint32_t iconPreference;  // the index for PrefGetWindow, which says where the entry's shortcut is on the screen
    uint32_t imageGroup;
};
const GmStartMenuEntryDesc& GmStartMenuEntryGet(GmStartMenuEntry entry);
bool GmStartMenuEntryVisible(GmStartMenuEntry entry);
bool GmStartMenuEntryEnabled(GmStartMenuEntry entry);
bool GmStartMenuEntryAvailable(GmStartMenuEntry entry);
CodedString GmStartMenuEntryText(GmStartMenuEntry entry);
// Returns false if the start menu has entries for the command, but none of these is available.
bool GmStartMenuAllowsCommand(uint32_t command);

// A placeholder for windows that this version of the game doesn't have. The placeholder shows nothing, ignores the
// mouse, and has no size.
FrameProcedure GmBlankProc;
