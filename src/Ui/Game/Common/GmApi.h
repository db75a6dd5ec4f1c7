// Small helpers that many of the game's windows need.
#pragma once

#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"
#include "Platform/OsInput.h"
#include "Ui/Game/Common/GmIds.h"

float GmTextDisplaySeconds(std::u16string_view text);  // how long it takes to read the text
// Returns the name for a kind of upgrade, given the type of item that it fits and its own ItemFlags. Has nothing to do
// with maps, despite its name. May return kTextNone.
TextId GmMapTypeGetTextId(uint32_t itemType, uint32_t itemFlags);

OsKeyCode GmCommandGetKey(uint32_t command);        // the first key that gives the command; kKeyCount: none
CodedString GmCommandGetKeyName(uint32_t command);  // the empty text: no key

Vec2 GmViewGetSize();  // zeros while there is no view
void GmViewStoreSize(Vec2 size);

// The entries of the start menu. An entry's window and key work only while the entry is available.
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
    uint32_t conditions;  // when the entry is visible and enabled; only for GmStartMenuEntries.cpp
    KeyCommand command;
    TextId text;
    uint32_t iconPreference;  // the index for PrefGetWindow; says where the entry's shortcut is on the screen
    uint32_t iconIndex;       // the icon's place in the file with all icons of the menu
};
const GmStartMenuEntryDesc& GmStartMenuEntryGet(GmStartMenuEntry entry);
bool GmStartMenuEntryVisible(GmStartMenuEntry entry);
bool GmStartMenuEntryEnabled(GmStartMenuEntry entry);
bool GmStartMenuEntryAvailable(GmStartMenuEntry entry);  // visible and enabled; the party search also needs a party
CodedString GmStartMenuEntryText(GmStartMenuEntry entry);
// False: the start menu has entries for the command, but none of them is available.
bool GmCommandIsAvailable(uint32_t command);

// A placeholder for windows that this version of the game doesn't have. It shows nothing, ignores the mouse, and has no
// size.
FrameProcedure GmBlankProc;
