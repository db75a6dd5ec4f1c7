// The state of the mission client, and the functions that its files share.
#pragma once

#include <deque>
#include <map>
#include <unordered_set>

#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliManCache.h"
#include "Client/Mission/MsMsg.h"
#include "Client/Service.h"

class MsStopwatch {
public:
    explicit MsStopwatch(uint32_t limit) : m_limit(limit) {}

    bool IsRunning() const { return m_isRunning; }
    uint32_t Elapsed() const { return m_isRunning ? TimeGetMs() - m_time : m_time; }
    uint32_t RemainingOrElapsed() const { return m_limit ? m_limit - std::min(Elapsed(), m_limit) : Elapsed(); }
    void RunFrom(uint32_t elapsed) {
        m_time = TimeGetMs() - elapsed;
        m_isRunning = true;
    }
    void StopAt(uint32_t elapsed) {
        m_time = elapsed;
        m_isRunning = false;
    }

private:
    uint32_t m_limit;     // in ms; 0: counts up
    uint32_t m_time = 0;  // running: the TimeGetMs at which the watch was at 0; stopped: the elapsed ms
    bool m_isRunning = false;
};

// Remembers when something was last requested or received.
class MsStamp {
public:
    void SetToNow() { m_time = TimeGetMs(); }
    bool IsYoungerThan(uint32_t ms) const { return m_time && TimeGetMs() - *m_time < ms; }

private:
    std::optional<uint32_t> m_time;
};

// How to reach a game server. The reconnect record contains this, so its layout can't change.
struct MsConnection {
    // The old server or the login server gives `value` and `key`, and the new one wants to see both.
    uint32_t value = 0;
    uint32_t map = 0;
    uint32_t isField = 0;
    SocketAddress address = {};
    uint32_t key = 0;
    uint32_t isReturning = 0;
};

struct MsTicketRequest {
    enum Shape { kNone, kWithoutMap, kToSomebody, kToMap } shape = kNone;
    GcTicketRequest ticket = {};
    bool isReturning = false;
};

struct MsTravel {
    bool waitsForTicket = false, hasCancelledTicket = false;
    bool waitsForConnection = false, hasCancelledConnection = false;
    bool isWayBack = false;                // the player returns after a crash or a lost connection
    std::optional<MsConnection> deferred;  // a transfer that arrived while the client was connecting
    bool hasAnswer = false;                // the connection was accepted, or has ended since
    bool hasEntered = false;               // the server has named the map, or said that there is none
    bool isCreatingCharacter = false;      // a character is created instead of entering a map
    bool hasJoined = false;                // the player is in a game, which LeaveGame ends
    bool keepsRecord = false;              // the timer that rewrites the reconnect record is running
};

struct MsPlace {
    uint32_t map = kMapNone;
    InstanceType instanceType = kInstanceNone;
    int32_t district = kNoDistrict;
    int32_t language = kNoDistrictLanguage;
    bool isObserving = false;
    uint32_t permissions = 0;
    uint32_t serverValue = 0;
};

struct MsDisplay {
    struct Clock {
        MsStopwatch watch;
        bool hasPanel, hidesTime;
        std::u16string caption;
    };
    struct Bar {
        MsProgressBar values;  // without its texts
        std::u16string name, description;
    };
    std::optional<Clock> clock;
    std::map<uint32_t, Bar> bars;
    std::u16string textPieces;  // the pieces of the next text that have arrived
};

// A side of a match: a player, or a guild's party.
struct MsSide {
    enum Flags : uint32_t { kIsPlayer = 1, kIsGuild = 2, kShowsCape = 4 };
    struct Details {
        uint32_t rank, rating;
        std::u16string name, tag;
        MsCape cape;
    };
    uint32_t key, flags, team, region;
    std::u16string name;
    std::optional<Details> player, guild;
};
struct MsSides {
    std::map<uint32_t, MsSide> byIndex;
    std::vector<uint32_t> order;                            // the sides' indexes, in the order of arrival
    std::map<uint32_t, std::optional<MsStopwatch>> scores;  // by index
};

struct MsMatches {
    std::vector<MsMatch> listed, arriving;
    MsStamp asked;
};

struct MsFeats {
    std::map<uint32_t, MsFeat> entries;
    bool hasArrived = false;
    MsStamp arrivedAt;
};

struct MsTournaments {
    struct List {
        MsStamp fetched;  // or requested
        uint32_t version = 0;
        std::vector<MsTournamentRow> rows;
    };
    struct Entry {
        MsTournament tournament;
        std::map<uint32_t, List> lists;  // by the number that Participation::list has, too
    };
    using Table = std::map<uint32_t, Entry>;
    struct Participation {  // a tournament in which the player's party takes part
        uint32_t tournament, list, state;
        std::u16string name;
    };

    Table& TableToUpdate() { return arriving ? *arriving : shown; }

    Table shown;
    std::optional<Table> arriving;  // while the server sends the whole table again
    std::vector<Participation> participations;
    std::vector<MsTournamentRow> arrivingRows;
    bool isReminderShown = false;
};

struct MsManifests {
    struct Fetch {
        uint32_t kind, map, version;
    };
    std::vector<uint8_t> phases[2];  // the received bytes of a manifest's two halves: composites, and other files
    std::optional<uint32_t> receivingPhase;  // the index in `phases`
    std::optional<Fetch> fetch;              // the running download
    std::deque<uint32_t> wanted;             // maps whose manifests are still to be requested
    std::vector<uint32_t> skillImagesFound;  // among the files that are being downloaded
};

// Everything that is reset when the player leaves a map.
struct MsVisit {
    MsTravel travel;
    MsPlace place;
    GcText<20> characterName;
    MsDisplay display;
    MsSides sides;
    MsMatches matches;
    std::map<MsFeatBoard, MsFeats> feats;
    MsTournaments tournaments;
    MsManifests manifests;
};

struct MsCliContext {
    ~MsCliContext();

    MsVisit visit;
    GcId characterKey = {};
    GcText<64> accountName;
    uint32_t playerNumber = 0;
    uint32_t lastMap = kMapNone;
    MsTicketRequest request;
    MsConnection connection;
    uint32_t winsInARow = 0;
    MsManCache manifestCache;
    std::unordered_set<uint32_t> skillImages;
};
using MsCliState = ServiceState<MsCliContext, kPropMission>;
inline MsVisit& MsCliVisit() { return MsCliState::Get().visit; }

// Each of these registers the messages of one file.
void MsCliTravelRegister();
void MsCliMapRegister();
void MsCliDisplayRegister();
void MsCliSidesRegister();
void MsCliListsRegister();
void MsCliTournRegister();
void MsCliManRegister();

void MsCliConnect(const MsConnection& connection, bool isNewJourney = true);  // see MsConnecting
void MsCliSendReady();

// Reads the reconnect record: the connection, and the character that it is for.
std::optional<std::pair<MsConnection, GcId>> MsCliReadReconnectRecord();
void MsCliWriteReconnectRecord();
void MsCliStartReconnectRecord();        // writes the record now, and again every minute
void MsCliStopWritingReconnectRecord();  // the file stays

void MsCliManCollectAllSkillImageIds();  // called when a game begins
void MsCliManSendNext();
void MsCliManCancel();  // the map whose files were being downloaded doesn't count as up to date
void MsCliManStop();
