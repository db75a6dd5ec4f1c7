// The making of a character, page by page. The game server holds it meanwhile as an agent with items; its looks are
// chosen here, and go there with its name. The screens before the game show it in their scene.
#pragma once

#include "Engine/Frame/FrTypes.h"
#include "Net/Client/GcCharacter.h"

struct CharCreateParam {
    bool isForArena;
    HFrame pregame;
};
FrameProcedure CharCreateProc;  // create parameter: a CharCreateParam*

struct CharCreated {
    GcCharacterInfo character;
    uint32_t map;
};
enum CharCreateNotify : uint32_t {
    kCharCreateFailed = 6,  // it exists, but can't be played now
    kCharCreateCancelled = 7,
    kCharCreateDone = 8,  // data: CharCreated*
};
