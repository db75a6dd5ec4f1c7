// The screen that creates a character, page by page. Until the character is finished, the game server represents it by
// an agent with items. The looks are chosen here, and sent to the server with the name. The scene of UiPregame.h shows
// the character.
#pragma once

#include "Engine/Frame/FrTypes.h"
#include "Net/Client/GcCharacter.h"

struct CharCreateParam {
    bool isForArena;
    HFrame pregame;
};
FrameProcedure CharCreateProc;  // creation parameter: a CharCreateParam*

struct CharCreated {
    GcCharacterInfo character;
    uint32_t map;
};
enum CharCreateNotify : uint32_t {
    kCharCreatePlayFailed = 6,  // the character exists, but can't be played now
    kCharCreateCancelled = 7,
    kCharCreateDone = 8,  // data: CharCreated*
};
