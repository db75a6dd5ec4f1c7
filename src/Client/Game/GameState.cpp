#include "Client/Game/GameState.h"

#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCli.h"
#include "Client/Chat/Chat.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Trade/TrdCli.h"
#include "Engine/Agent/Agent.h"

void GameStateRegister() {
    // Services for agents, and for what is known about them.
    AgRegister();
    ChCliRegister();
    GdCliRegister();

    // Services for where the player is, and for what the player owns.
    MsCliRegister();
    ItCliRegister();
    TrdCliRegister();

    // Services for playing with others.
    GuCliRegister();
    PyCliRegister();
    AcctCliRegister();
    CommCliRegister();
}
