// What the stand-in login and game servers share: who may enter which map, and who is there.
#pragma once

#include "sample/servers/Accounts.h"

// What the login server gives a client for the game server.
struct Ticket {
    Id16 account;
    std::u16string accountName;
    uint32_t value;
    uint32_t map;  // 0: to create a character
};

class Player {
public:
    virtual void Hear(uint32_t speaker, std::u16string_view text) = 0;

    uint32_t number = 0;
    uint32_t map = 0;

protected:
    ~Player() = default;
};

struct World {
    explicit World(HProfile itsSettings)
        : settings(itsSettings), accounts(ProfileGetString(itsSettings, u"Accounts", u"file", u"")) {}

    HProfile settings;
    Accounts accounts;
    std::map<uint32_t, Ticket> tickets;  // by key
    std::vector<Player*> players;
};
