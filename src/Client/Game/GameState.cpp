#include "Client/Game/GameState.h"

#include "Client/Account/AcctCli.h"
#include "Client/Agent/Agent.h"
#include "Client/Char/ChCli.h"
#include "Client/Chat/Chat.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Trade/TrdCli.h"

void GameStateRegisterServices() {
    // Agents, and what is known about them.
    AgRegister();
    ChCliRegister();
    GdCliRegister();

    // Where the player is, and what the player owns.
    MsCliRegister();
    ItCliRegister();
    TrdCliRegister();

    // Playing with others.
    GuCliRegister();
    PyCliRegister();
    AcctCliRegister();
    CommCliRegister();
}
