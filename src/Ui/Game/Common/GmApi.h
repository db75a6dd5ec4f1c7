// Small things that many of the game's windows ask.
#pragma once

#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"
#include "Platform/OsInput.h"
#include "Ui/Game/Common/GmIds.h"

float GmTextDisplaySeconds(std::u16string_view text);  // how long it takes to read it
// The kind of an upgrade, by the type of item that it fits and its own ItemFlags. It isn't about maps, whatever its
// name says. May be kTextNone.
TextId GmMapTypeGetTextId(uint32_t itemType, uint32_t itemFlags);

OsKeyCode GmCommandGetKey(uint32_t command);        // the first that gives it; kKeyCount: none does
CodedString GmCommandGetKeyName(uint32_t command);  // the empty text: none does

Vec2 GmViewGetSize();  // zeros while there is no view
void GmViewSetSize(Vec2 size);

// The entries of the start menu. Their windows and keys are there only while they are available.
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
    uint32_t iconPreference;  // the window record of its shortcut
    uint32_t imageGroup;
};
const GmStartMenuEntryDesc& GmStartMenuEntryGet(GmStartMenuEntry entry);
bool GmStartMenuEntryVisible(GmStartMenuEntry entry);
bool GmStartMenuEntryEnabled(GmStartMenuEntry entry);
bool GmStartMenuEntryAvailable(GmStartMenuEntry entry);
CodedString GmStartMenuEntryText(GmStartMenuEntry entry);
bool GmStartMenuAllowsCommand(uint32_t command);  // false: there are entries for it, and none is available

// Stands where this version of the game has no window: it shows nothing, takes nothing, and needs no room.
FrameProcedure GmBlankProc;
