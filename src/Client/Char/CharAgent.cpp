#include <cmath>

#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"

namespace {

constexpr uint32_t kRecentMs = 2500;

// Flags in the server's announcement of a character.
enum Announcement : uint32_t { kIsOwn = 0x1, kBeginsGame = 0x2 };

void OnCreated(CharAgent& character) {
    ChCliMapState& map = ChCliMap();
    character.mover.wantedFacing = AgGetAgentFacing(character.id);
    const bool isOwn = map.ownPlayer && character.owner == kOwnerPlayer + map.ownPlayer;
    if (isOwn) map.own = &character;
    if (OwnerIsPlayer(character.owner))
        return Views().AvCreatePlayerCharacter(character.id, character.owner, OwnerNumber(character.owner));
    character.npcFlags = ChCliAgentGetOwnerRecord(character.owner).flags;
    character.isMinion = ChCliIsInField() && ChCliIsMinion(character.id);
    Views().AvCreateCharacter(character.id, character.owner);
}

// The server also removes agents that are only out of sight. So the values of henchmen in towns, of minions, and of
// players on the same side are kept. (For NPCs, they are in `map.agents`; for players, the views have them.)
void OnRemoved(CharAgent& character) {
    ChCliMapState& map = ChCliMap();
    const AgentId id = character.id;
    if (character.IsOwn()) {
        map.own = nullptr;
        map.reportedLocation = kAgNowhere;
    }
    if (OwnerIsNpc(character.owner)) {
        const bool isTownHenchman = character.npcFlags & kCharHenchman && ChCliIsInTown();
        if (!isTownHenchman && !ChCliIsMinion(id)) map.agents.erase(id);
    } else if (AgGetAgentAllegiance(id) != map.ownAllegiance) {
        Views().AvResetCharacterData(id);
    }
    Views().AvDestroyCharacter(id);
    ChCli().records.erase(id);
}

void OnAnnounced(CharAgent& character, uint32_t what) {
    ChCliMapState& map = ChCliMap();
    const PlayerNumber player = OwnerIsPlayer(character.owner) ? OwnerNumber(character.owner) : 0;
    const bool isOwn = what & kIsOwn, beginsGame = what & kBeginsGame;
    const bool canBeOwn = player && AgGetAgentAllegiance(character.id) == map.ownAllegiance;
    if (!GameMsgRequire(!isOwn || canBeOwn)) return;
    if (beginsGame) {
        map.objectives.clear();  // the notices stay, unlike in OnObservingBegins
        map.reportedLocation = kAgNowhere;
        TextSetGender(CharDataUnpackField(kAppearanceBodyType, FindOrBlank(map.players, player).record.appearance));
    }
    if (isOwn) {
        map.ownPlayer = player;
        map.own = &character;
    }
    if (beginsGame) FrameBroadcast(kChCliGameCanBeShown);
    if (isOwn) FrameBroadcast(kChCliOwnCharacterSet, player);
    Views().AvSetControlledAgent(character.id);  // even if it isn't the player's
}

void CharAgentNotify(const AgNotifyRecord& notification) {
    CharAgent& character = *static_cast<CharAgent*>(notification.record);
    if (notification.code == AgNotifyCode::kRemoved) return OnRemoved(character);
    if (!AgAgentExists(character.id)) return;  // removed already, but the notification is still in the queue
    switch (notification.code) {
        case AgNotifyCode::kCreated: return OnCreated(character);
        case AgNotifyCode::kAnnounced: return OnAnnounced(character, notification.parameter);
        case AgNotifyCode::kAllegiance:
            return Views().AvQueueCharEffect(character.id, AvEffect::Allegiance{ChCliAgentGetAllegiance(character.id)});
        case AgNotifyCode::kMoveEnded: return character.mover.EndWay();
        case AgNotifyCode::kArrived: return character.mover.OnCornerReached(notification.parameter);
        default: return;
    }
}

}  // namespace

AgOwner CharAgentCreate(AgentId id, OwnerCode owner, uint32_t allegiance) {
    ChCliMapState& map = ChCliMap();
    const uint32_t number = OwnerNumber(owner);
    bool isKnown = OwnerIsNpc(owner) ? HasKeyOrHigher(map.npcs, number)
                                     : OwnerIsPlayer(owner) && HasKeyOrHigher(map.players, number);
    bool isOwn = map.ownPlayer && owner == kOwnerPlayer + map.ownPlayer;
    if (!isKnown || (isOwn && allegiance != map.ownAllegiance)) return {};
    CharAgent& character = ChCli().records.try_emplace(id, id, owner).first->second;
    character.status = FindOrBlank(map.pools, id).status;
    return {CharAgentNotify, &character};
}

CharAgent* CharAgentFind(AgentId id) { return AgAgentExists(id) ? ServiceFind(ChCli().records, id) : nullptr; }

CharAgent* CharAgentOwn() {
    CharAgent* own = ChCliMap().own;
    return own && AgAgentExists(own->id) ? own : nullptr;
}

CharAgent* CharAgentOwnAlive() {
    CharAgent* own = CharAgentOwn();
    return own && !own->IsDead() ? own : nullptr;
}

bool CharAgent::IsOwn() const { return ChCliMap().own == this; }

void CharAgent::SetStatus(uint32_t newStatus) {
    const uint32_t gained = newStatus & ~status, lost = status & ~newStatus;
    if (gained & (kStatusDead | kStatusRooted)) AgAgentStopMove(id, 0);
    if (gained & kStatusDead) mover.Turn(0);  // before `status` changes, because the dead can't turn
    status = newStatus;
    if (lost & kStatusDead) mover.ScheduleTurnToWantedFacing();
}

void CharAgent::SetImmobile(bool isNowImmobile) {
    isImmobile = isNowImmobile;
    if (isImmobile)
        mover.EndKeyTurn();
    else
        mover.ScheduleTurnToWantedFacing();
}

void CharAgent::Face(AgentId other) const {
    if (!AgAgentExists(other) || npcFlags & kCharNeverTurns) return;
    Vec2 way = AgGetAgentPlace(other) - AgGetAgentPlace(id);
    if (way != Vec2{}) AgAgentTurnTo(id, 0, std::atan2(way.y, way.x), kCharTurnRate);
}

Vec2 ChCliOwnGetFacing() { return CharAgentOwn() ? CharAgentOwn()->mover.wantedFacing : Vec2{}; }
bool ChCliOwnIsHeld() { return CharAgentOwn() && CharAgentOwn()->isImmobile; }

bool ChCliOwnRecentlySourced() {
    const CharAgent* own = CharAgentOwn();
    // Compared as signed numbers, because the server may have set its clock back.
    return own && own->attackTime && int32_t(AgGetServerTime() - own->attackTime) < int32_t(kRecentMs);
}
