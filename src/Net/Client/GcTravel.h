// The way into a map: the login server issues a ticket for a game server, and the ticket opens the connection.
// GcGetGameConn (GameMsg.h) returns that connection.
#pragma once

#include "Net/Client/GcLogin.h"

// The region in which the player meets others: 0 to 6, or one of these.
constexpr int32_t kGcAnyRegion = -2;
constexpr int32_t kGcCurrentRegion = -3;  // only in requests
int32_t GcGetCurrentRegion();
void GcSetCurrentRegion(int32_t region);

struct GcTicketRequest {
    int32_t kind;  // what the ticket is for; MsCliRequestKindForMap gives the kind for a map
    uint32_t mapId = 0;
    uint32_t district = 0;
    int32_t region = kGcCurrentRegion;
    const char16_t* character = u"";  // empty: the current character, as after the end of a game
    GcId characterId = {};
    GcId target = {};       // only for tickets that lead to another player
    uint32_t language = 0;  // of the district
};
void GcGameServerTicket(const GcTicketRequest& request);
// Requests a ticket without a map: to create a character, or to return to where the server wants the player.
void GcGameServerTicketAgain();

// The comment on each record names the GcPosted event that carries it.
struct GcTicket {  // kTicket
    uint32_t result;
    uint32_t connectionValue;  // the game server wants to see this number and `key`
    uint32_t mapId;
    uint32_t district;
    int32_t region;
    uint32_t language;
    GcId characterId;
    GcId target;
    SocketAddress address;
    uint32_t key;
};
static_assert(sizeof(GcTicket) == 84);

struct GcGameConnection {  // kGameConnected, and the request for it
    uint32_t result;
    uint32_t connectionValue;
    uint32_t mapId;
    SocketAddress address;
    uint32_t key;
    uint32_t guildValue;   // see GuCliGetHallValue
    uint32_t isReturning;  // see MsCliRequestReturn
};
static_assert(sizeof(GcGameConnection) == 48);
// Connects to a game server, after leaving the current one. The port in the address is ignored, as all servers use the
// same one.
void GcGameConnectRequest(const GcGameConnection& connection);
void GcGameDisconnect();

struct GcLatency {  // in ms; 0: not known yet
    uint32_t newest;
    uint32_t average;
};
GcLatency GcGetLatency();

// Asks how many players are in a map's districts. `kind` is that of a ticket to this map.
void GcDistrictCounts(uint32_t kind, uint32_t mapId, int32_t region);
struct GcDistrictCountsResult {  // kDistrictCounts
    uint32_t result;
    uint32_t kind;
    uint32_t mapId;
    int32_t region;
    uint32_t total;
    std::array<uint32_t, 11> counts;
};
