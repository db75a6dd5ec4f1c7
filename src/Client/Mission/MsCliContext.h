// The state of the mission client, and what its files ask of each other.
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
    uint32_t Shown() const { return m_limit ? m_limit - std::min(Elapsed(), m_limit) : Elapsed(); }
    void RunFrom(uint32_t elapsed) {
        m_time = TimeGetMs() - elapsed;
        m_isRunning = true;
    }
    void StopAt(uint32_t elapsed) {
        m_time = elapsed;
        m_isRunning = false;
    }

private:
    uint32_t m_limit;     // 0: it counts up
    uint32_t m_time = 0;  // when it stood at 0 or, while it is stopped, where it stands
    bool m_isRunning = false;
};

// When something was last asked for or answered.
class MsStamp {
public:
    void Touch() { m_time = TimeGetMs(); }
    bool IsYoungerThan(uint32_t ms) const { return m_time && TimeGetMs() - *m_time < ms; }

private:
    std::optional<uint32_t> m_time;
};

struct MsConnection {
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
    std::optional<MsConnection> deferred;  // a transfer that came while it waited
    bool hasAnswer = false;                // of the game server's connection
    bool hasEntered = false;
    bool isCreating = false;
    bool hasJoined = false;
    bool keepsRecord = false;  // its timer runs
};

struct MsPlace {
    uint32_t map = kMapNone;
    InstanceType instanceType = kInstanceNone;
    int32_t district = kNoDistrict;
    int32_t language = kNoDistrictLanguage;
    bool isObserving = false;
    uint32_t stateFlags = 0;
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
    std::u16string pieces;  // of the next text
};

struct MsMember {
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
    std::map<uint32_t, MsMember> members;                   // by index
    std::vector<uint32_t> order;                            // their indexes as they came
    std::map<uint32_t, std::optional<MsStopwatch>> scores;  // by index
};

struct MsMatches {
    std::vector<MsMatch> listed, coming;
    MsStamp asked;
};

struct MsFeats {
    std::map<uint32_t, MsFeat> entries;
    bool isComplete = false;
    MsStamp completed;
};

struct MsTournaments {
    struct List {
        MsStamp fetched;
        uint32_t version = 0;
        std::vector<MsTournamentRow> rows;
    };
    struct Entry {
        MsTournament tournament;
        std::map<uint32_t, List> lists;
    };
    using Table = std::map<uint32_t, Entry>;
    struct Date {  // of the own party
        uint32_t tournament, list, state;
        std::u16string name;
    };

    Table& Receiving() { return coming ? *coming : shown; }

    Table shown;
    std::optional<Table> coming;  // while the server sends all anew
    std::vector<Date> schedule;
    std::vector<MsTournamentRow> comingRows;
    bool isReminding = false;
};

struct MsManifests {
    struct Fetch {
        uint32_t kind, map, version;
    };
    std::vector<uint8_t> phases[2];
    std::optional<uint32_t> phase;  // that the next bytes belong to
    std::optional<Fetch> fetch;
    std::deque<uint32_t> wanted;  // maps
    std::vector<uint32_t> skillImagesFound;
};

// All that goes when the player leaves a map.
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

// Each topic joins the channel with its own messages.
void MsCliTravelJoin();
void MsCliMapJoin();
void MsCliDisplayJoin();
void MsCliSidesJoin();
void MsCliListsJoin();
void MsCliTournJoin();
void MsCliManJoin();

void MsCliConnect(const MsConnection& connection, bool notifies);
void MsCliSendReady();

std::optional<std::pair<MsConnection, GcId>> MsCliReadReconnectRecord();  // and whose it is
void MsCliWriteReconnectRecord();
void MsCliStartReconnectRecord();
void MsCliStopReconnectRecord();  // the file stays as it is

void MsCliManBegin();  // of a game
void MsCliManSendNext();
void MsCliManStop();
